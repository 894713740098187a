#pragma once

#include <algorithm>

#include "Math/QORMathPoint.h"

// The distance of a point from a line, and its foot on it.
QOR_EXPORT float QORDistPtLn(const QORMathPointf& point, const QORMathPointf& origin,
                             const QORMathDirectionf& direction, QORMathPointf& foot);
// The distance of two lines, and where they come closest: parallel ones at p2.
QOR_EXPORT float QORDistLnLn(const QORMathPointf& p1, const QORMathDirectionf& d1, const QORMathPointf& p2,
                             const QORMathDirectionf& d2, QORMathPointf& closest1, QORMathPointf& closest2);
// Whether the foot of the point on the line through the ends lies between them, or on one.
QOR_EXPORT bool QORIsProjectionInSegment(const QORMathPointf& from, const QORMathPointf& to,
                                         const QORMathPointf& point);

// The plane normal * x = offset through three points; the normal is as long as twice their area.
QOR_EXPORT void CalculateParametricPlane(QORMathPointf p0, QORMathPointf p1, QORMathPointf p2,
                                         QORMathVectorf& normal, float& offset);
// 1 where the normal points, -1 behind the plane, 0 exactly on it.
QOR_EXPORT int WhichSideOfPlane(QORMathPointf point, QORMathVectorf normal, float offset);
// The tolerance is a distance for a normal of length 1.
QOR_EXPORT int IsPointOnPlane(const QORMathPointf& point, const QORMathPointf& onPlane,
                              const QORMathVectorf& normal, float tolerance);

// 0 and the point where a line meets a plane; 1 when it lies in the plane, 2 when it runs beside it.
QOR_EXPORT int QORInterPlnLn(const QORMathPoint& origin, const QORMathDirection& direction,
                             const QORMathPoint& onPlane, const QORMathDirection& normal,
                             QORMathPoint& crossing);
QOR_EXPORT int QORInterPlnLn(const QORMathPointf& origin, const QORMathDirectionf& direction,
                             const QORMathPointf& onPlane, const QORMathDirectionf& normal,
                             QORMathPointf& crossing);
// The crossing is origin + t direction, also for a parallel line: t is 0 for one in the plane, else -1.
QOR_EXPORT void IntersectLineAndPlane(QORMathPointf origin, QORMathVectorf direction, QORMathVectorf normal,
                                      float offset, QORMathPointf& crossing, float& t, int& parallel,
                                      int& inPlane);

// 1 and the segment that two flat convex polygons share; 0 also for polygons in one plane. The first three
// points of each give its plane.
QOR_EXPORT int IntersectPolygones(const QORMathPointf* polygon1, const QORMathPointf* polygon2, int count1,
                                  int count2, QORMathPointf& from, QORMathPointf& to);

// Two lines of one plane cross at p1 + t d1. For parallel ones the crossing is the origin and t is left
// alone.
QOR_EXPORT void IntersectLines(QORMathPointf p1, QORMathVectorf d1, QORMathPointf p2, QORMathVectorf d2,
                               QORMathPointf& crossing, float& t, int& parallel, int& colinear);

// Narrows a part of the way from one coordinate to another, where 0 is its begin and 1 its end, to what lies
// between the limits; false when nothing does.
inline bool QORClipToInterval(double from, double to, double low, double high, double& first, double& last) {
  if (from == to) return from >= low && from <= high;
  const double atLow = (low - from) / (to - from), atHigh = (high - from) / (to - from);
  first = std::max(first, std::min(atLow, atHigh));
  last = std::min(last, std::max(atLow, atHigh));
  return first <= last;
}

// Shortens the segment to where A x + B y + C z + D <= 0 for all planes. False, with the ends as they were,
// when nothing remains.
QOR_EXPORT bool IntersectLineFrustum(const float* a, const float* b, const float* c, const float* d,
                                     int count, QORMathPointf& from, QORMathPointf& to);

// Whether the line origin + t direction passes through the triangle, its rim included. It does so at
// a + u (b - a) + v (c - a).
QOR_EXPORT bool QORVisIntersectLineTriangle(const double* origin, const double* direction, const double* a,
                                            const double* b, const double* c, float* t, float* u, float* v);
QOR_EXPORT bool QORVisIntersectLineTrianglef(const QORMathPointf& origin, const QORMathVectorf& direction,
                                             const QORMathPointf& a, const QORMathPointf& b,
                                             const QORMathPointf& c, float* t, float* u, float* v);
inline constexpr auto& QORVisIntersectRayTriangleBarycentric = QORVisIntersectLineTrianglef;

// For a ray in the plane of the triangle: whether it crosses two edges, and where.
QOR_EXPORT bool QORVisIntersectRayTriangle(const QORMathPointf& origin, const QORMathVectorf& direction,
                                           const QORMathPointf& a, const QORMathPointf& b,
                                           const QORMathPointf& c, float* t1, float* t2);
