#pragma once

#include "occurrence/VisSGOccurrenceHook.h"

// Tells the observers of a rep of a change that needs no further details.
inline void VisSGNotifyChange(QORRep& rep, VisSGFeatureType kind, uint32_t parameter = 0) {
  VisSGOccurrenceUpdateData change;
  change.kind = kind;
  change.parameter = parameter;
  VisSGOccurrenceHook::FeatureModified(rep, change);
}
