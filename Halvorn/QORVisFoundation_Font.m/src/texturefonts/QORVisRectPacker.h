#pragma once

#include <vector>

#include "System/QORExport.h"

// Finds places for rectangles in a larger one. What is left of a place that was taken is cut in two.
class QOR_EXPORT QORVisRectPacker {
 public:
  // Makes room for so many free places.
  void Reserve(unsigned count) { _free.reserve(count); }
  void Reset(int width, int height);
  // Fills x, y, width and height; false when there is no place that is large enough.
  bool Pack(int width, int height, int* place);

 private:
  struct Rectangle {
    int x, y, width, height;
  };

  std::vector<Rectangle> _free;
};
