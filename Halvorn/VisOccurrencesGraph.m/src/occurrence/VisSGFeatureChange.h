#pragma once

#include "occurrence/VisSGOccurrenceHook.h"

// Tells the observers of a rep of a change that needs no details.
inline void VisSGNotifyChange(QORRep& rep, VisSGFeatureType kind) {
  VisSGOccurrenceUpdateData change;
  change.kind = kind;
  VisSGOccurrenceHook::FeatureModified(rep, change);
}
