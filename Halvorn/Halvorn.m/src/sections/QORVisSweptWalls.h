#pragma once

#include <vector>

#include "Math/QORMathPoint.h"

// Walls that stand on a polyline and run along one direction: sections[i] stands between joints[i] and
// joints[i + 1]. The first and the last go on without end, unless the polyline is closed.
struct QORVisSweptWalls {
  QORMathDirection direction;
  std::vector<QORMathPoint> joints;
  std::vector<int> sections;
};
