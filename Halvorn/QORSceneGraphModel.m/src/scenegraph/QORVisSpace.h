#pragma once

#include "Math/QORMathPoint.h"

// The frame of a camera, a light or a probe.
struct QOR_EXPORT QORVisSpace {
  using FComponents = unsigned;
  enum : FComponents { fPosition = 1, fDirection = 2, fUpDirection = 4, fAll = 7 };

  // Turns one of the two directions until they are perpendicular; the one that `kept` names stays. Null
  // directions become x and z first.
  static void Orthogonalize(FComponents kept, QORMathDirectionf& direction, QORMathDirectionf& up);
};
