#pragma once

#include "Math/QORMathPoint.h"

// 2 for vectors at right angles, 1 for parallel and opposite ones, both within the angle in radians; else 0,
// also when one of them has no length.
QOR_EXPORT int Special_angle(const QORMathVectorf& u, const QORMathVectorf& v, const double& angle);

// Angle from u to v about the reference, from 0 to below 2 pi.
QOR_EXPORT double Value_angle(const QORMathVectorf& u, const QORMathVectorf& v,
                              const QORMathVectorf& reference);
