#pragma once

#include "Math/QORMathPoint.h"

// Shortens the segment to where A x + B y + C z + D <= 0 for all planes. False, with the ends as they were,
// when nothing remains.
QOR_EXPORT bool IntersectLineFrustum(const float* a, const float* b, const float* c, const float* d,
                                     int count, QORMathPointf& from, QORMathPointf& to);

// Whether the line origin + t direction passes through the triangle, its rim included. It does so at
// a + u (b - a) + v (c - a).
QOR_EXPORT bool QORVisIntersectLineTriangle(const double* origin, const double* direction, const double* a,
                                            const double* b, const double* c, float* t, float* u, float* v);

// For a ray in the plane of the triangle: whether it crosses two edges, and where.
QOR_EXPORT bool QORVisIntersectRayTriangle(const QORMathPointf& origin, const QORMathVectorf& direction,
                                           const QORMathPointf& a, const QORMathPointf& b,
                                           const QORMathPointf& c, float* t1, float* t2);
