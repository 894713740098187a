#pragma once

#include "graph/QORGraphicAttributeSet.h"

// Sets what GetThickness answers, be it a fixed thickness, which SetThickness doesn't take.
inline void QORTakeThickness(QORGraphicAttributeSet& attributes, unsigned thickness) {
  constexpr unsigned Last = QORGraphicAttributeSet::LastThickness;
  thickness > Last ? attributes.SetFixedThickness(thickness - Last) : attributes.SetThickness(thickness);
}
