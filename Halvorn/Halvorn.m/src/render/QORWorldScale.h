#pragma once

#include "geometry/QOR4x4Matrix.h"

// A viewpoint may stretch the world along its axes. That scale lies below all other matrices.

inline constexpr QORMathVector QORNoWorldScale(1, 1, 1);

QOR_EXPORT QOR4x4Matrix QORMakeWorldScaling(const QORMathVector& scale);
// The matrix that takes the scale out of a frame, whose origin stays where it is. `toRoot` holds the scale.
QOR_EXPORT QOR4x4Matrix QORCancelWorldScale(QOR4x4Matrix toRoot, const QORMathVector& scale);
