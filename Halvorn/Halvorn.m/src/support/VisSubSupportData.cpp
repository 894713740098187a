/*
 * Stores the rectangle of a partial support and converts pixels of the whole picture into it.
 */
#include "support/VisSubSupportData.h"

#include <algorithm>

void VisSubSupportData::GetSubSupportPosition(float& x, float& y) const {
  x = _x;
  y = _y;
}

void VisSubSupportData::GetSubSupportSize(float& width, float& height) const {
  width = _width;
  height = _height;
}

void VisSubSupportData::GetSubSupportPositionAndSize(float& x, float& y, float& width, float& height) const {
  GetSubSupportPosition(x, y);
  GetSubSupportSize(width, height);
}

void VisSubSupportData::SetSubSupportPositionAndSize(const float& x, const float& y, const float& width,
                                                     const float& height) {
  _x = x;
  _y = y;
  _width = width;
  _height = height;
}

void VisSubSupportData::ConvertGlobalToLocal(int globalX, int globalY, int& localX, int& localY) const {
  // The result runs from 0 up to and including the width. With x = 100 and a width of 50, a
  // globalX of 130 gives 30, 90 gives 0 and 200 gives 50. Fractions of the position are cut off
  // before subtracting.
  localX = std::max(0, std::min(globalX - static_cast<int>(_x), static_cast<int>(_width)));
  localY = std::max(0, std::min(globalY - static_cast<int>(_y), static_cast<int>(_height)));
}
