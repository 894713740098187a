#pragma once

#include "occurrence/VisSGObserver.h"

// Base of the observers that keep a node for each occurrence of a rep, in the rep's hook. A render that knows
// one leaves to it what it represents.
class VisSGOccurrenceObserver : public VisSGObserver {
 public:
  ObserverType GetObserverType() const override { return ObserverType::OccurrenceGraphObserver; }
};
