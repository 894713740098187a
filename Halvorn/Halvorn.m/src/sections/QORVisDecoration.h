#pragma once

#include <string>
#include <string_view>

#include "sections/QORVisMeasurableGP.h"

// An exact shape and the bytes that stand for it in the decoration of a primitive. This is a stored format:
// a header with version and kind, then big-endian numbers.
struct QORVisDecoration {
  QORVisMeasurableType type = QORVisMeasurableUnknown;
  QORMathPoint point{};  // origin, centre, apex or first point
  QORMathVector axis{};  // or normal, or the second point of a line
  double size = 0;       // radius, major radius or angle
  double minorRadius = 0;
  // As read: the version, and whether it held all values of the kind.
  int version = 0;
  bool isWhole = false;

  // Empty for a version that doesn't exist.
  std::string Write(int asVersion) const;
  // Version and kind only.
  bool ReadHeader(std::string_view bytes);
  // After the header. False when the bytes are too few, a value isn't finite, or the version doesn't exist.
  bool ReadValues(std::string_view bytes);
};
