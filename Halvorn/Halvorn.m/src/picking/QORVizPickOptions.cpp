/*
 * Holds picking options that start from the settings and can be replaced by defaults or explicit
 * values.
 */
#include "picking/QORVizPickOptions.h"

#include "picking/QOREPickingAlgo.h"
#include "settings/QORVisualizationSettings.h"

QORVizPickOptions::QORVizPickOptions()
    : _windowSize{QORGetPickingWindowSize() & MaxWindowSize},
      _accurateWindowSize{QORGetAccuratePickingWindowSize() & MaxWindowSize},
      _accurateMode{QORGetAccuratePickingMode() & 1u} {}

QORVizPickOptions::~QORVizPickOptions() = default;

void QORVizPickOptions::Choice::Set(unsigned newValue, int asDefault) {
  // An explicit value bars later defaults: after Set(5, 0), Set(8, 1) leaves 5, while Set(8, 0)
  // still replaces it.
  if (isDefault || !asDefault) *this = {newValue, (asDefault & 1) != 0};
}

void QORVizPickOptions::SetPickWindowSize(unsigned size, int isDefault) {
  // Too large a size is ignored, not cut down.
  if (size <= MaxWindowSize) _windowSize.Set(size, isDefault);
}

void QORVizPickOptions::SetAccuratePickWindowSize(unsigned size, int isDefault) {
  if (size <= MaxWindowSize) _accurateWindowSize.Set(size, isDefault);
}

void QORVizPickOptions::SetPickingAlgo(QOREPickingAlgo* algorithm) {
  // Resetting to the pointer already held would free the algorithm in use.
  if (algorithm && algorithm != _algorithm.get()) _algorithm.reset(algorithm);
}
