#pragma once

#include "Math/QORMathPoint.h"

// The tolerance is a distance for a normal of length 1.
QOR_EXPORT int IsPointOnPlane(const QORMathPointf& point, const QORMathPointf& onPlane,
                              const QORMathVectorf& normal, float tolerance);

// 0 and the point where a line meets a plane; 1 when it lies in the plane, 2 when it runs beside it.
QOR_EXPORT int QORInterPlnLn(const QORMathPoint& origin, const QORMathDirection& direction,
                             const QORMathPoint& onPlane, const QORMathDirection& normal,
                             QORMathPoint& crossing);

// Two lines of one plane cross at p1 + t d1. For parallel ones the crossing is the origin and t is left
// alone.
QOR_EXPORT void IntersectLines(QORMathPointf p1, QORMathVectorf d1, QORMathPointf p2, QORMathVectorf d2,
                               QORMathPointf& crossing, float& t, int& parallel, int& colinear);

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
