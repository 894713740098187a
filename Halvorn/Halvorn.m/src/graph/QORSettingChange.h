#pragma once

#include <cstdint>

#include "System/QORExport.h"

class QORRep;

// Settings are read whenever they are needed. These few go into something that is kept, and that must end
// when one of them changes.
enum class QORSettingUse : uint8_t {
  RecordedLook,  // of frames that an engine has recorded
  Accuracy,      // of the triangles of shapes without a sag of their own
  SymbolLength   // of symbols that have none of their own
};

// Whoever keeps frames compares this number with that of the time when he recorded them.
QOR_EXPORT uint32_t QORGetRecordedLookNumber();

// What the rep keeps depends on these settings: `follow` is called when one of them changes, and edits the
// rep. It is called once, so whoever still depends on them then has to follow again.
QOR_EXPORT void QORFollowSetting(QORSettingUse use, QORRep& rep, void (*follow)(QORRep& rep));

// The settings call this once the new value holds.
void QORTellSettingChange(QORSettingUse use);
