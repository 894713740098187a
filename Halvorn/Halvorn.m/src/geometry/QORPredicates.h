#pragma once

#include "Math/QORMathPoint.h"

// Some direction at right angles to this one.
QOR_EXPORT QORMathDirectionf GetOrthogonalDirection(const QORMathDirectionf& direction);

// 1 when the vectors are at right angles within the tolerance, a cosine. -1, without the scalar product, when
// one of them is too short to tell, or too short beside the other.
QOR_EXPORT int IsOrthogonalVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance,
                                  float& dot);
// The same for vectors that point the same way; the tolerance is a sine.
QOR_EXPORT int IsSameDirectionVector(const QORMathVectorf& u, const QORMathVectorf& v,
                                     const float& tolerance);

// 1 when the point lies to the left of the line from `from` to `to`, -1 to the right, 0 on it.
QOR_EXPORT int IsLeft(const QORMathPoint2Df& from, const QORMathPoint2Df& to, const QORMathPoint2Df& point);
// Whether the polygon of n points, two floats each, winds around the point.
QOR_EXPORT bool IsInsidePolygon2D(const QORMathPoint2Df& point, const float* polygon, int count);
