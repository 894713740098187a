#pragma once

#include "primitives/QORGPTypes.h"

// How much of a text lies left of its position, and how much below it.
inline float QORGetTextLeft(QORAnchorPoint anchor, int width) {
  return static_cast<float>(width * (anchor % 3)) / 2;
}
inline float QORGetTextBelow(QORAnchorPoint anchor, int height, int descent) {
  return static_cast<float>(anchor <= BOTTOMRIGHT ? 0 : anchor <= BASERIGHT ? descent : height);
}
