#pragma once

#include <cstdint>

#include "System/QORExport.h"

class QORRep;
enum class QORChange : uint8_t;

// Settings are read whenever they are needed. These few go into something that is kept, and that must end
// when one of them changes.
enum class QORSettingUse : uint8_t {
  RecordedLook,  // of frames that an engine has recorded
  Accuracy,      // of the triangles of shapes without a sag of their own
  SymbolLength   // in the draw information of symbols
};

// Whoever keeps frames compares this number with that of the time when he recorded them.
QOR_EXPORT uint32_t QORGetRecordedLookNumber();

// What the rep has just worked out and keeps depends on these settings: when one of them changes, the rep is
// told of the change, as QORTellChange does, and has to follow again.
QOR_EXPORT void QORFollowSetting(QORSettingUse use, QORRep& rep, QORChange change);

// The settings call this once the new value holds.
void QORTellSettingChange(QORSettingUse use);
