#pragma once

#include "Math/QORMathPoint.h"

// Some direction at right angles to this one.
QOR_EXPORT QORMathDirectionf GetOrthogonalDirection(const QORMathDirectionf& direction);

// Whether the polygon of n points, two floats each, winds around the point.
QOR_EXPORT bool IsInsidePolygon2D(const QORMathPoint2Df& point, const float* polygon, int count);
