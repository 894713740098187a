/*
 * Computes distances, feet and crossings for points, lines, planes, triangles and convex polygons.
 * The functions keep no state and mostly stand alone: float input is often widened to double for
 * the products and narrowed for the result. CutByPlane serves IntersectPolygones, and one template
 * does the work of both line and triangle tests. Limits for parallel or flat cases come largely
 * from the default tolerance, and what the outputs hold in those cases differs from function to
 * function.
 */
#include "geometry/QORIntersections.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Math/QORTolerance.h"
#include "geometry/QORPredicates.h"

float QORDistPtLn(const QORMathPointf& point, const QORMathPointf& origin, const QORMathDirectionf& direction,
                  QORMathPointf& foot) {
  // Not by the difference of two squares: far along the line nothing of it would be left.
  const QORMathVector along = QORMathDirection(direction),
                      offset = QORMathPoint(point) - QORMathPoint(origin);
  // There is no division by a squared length, so the direction must have length 1. For the x axis
  // and the point (3, 4, 0) the foot is (3, 0, 0) and the distance 4.
  const QORMathVector toFoot = along * (offset * along);
  foot = QORMathPointf(QORMathPoint(origin) + toFoot);
  return static_cast<float>((offset - toFoot).Norm());
}

float QORDistLnLn(const QORMathPointf& p1, const QORMathDirectionf& d1, const QORMathPointf& p2,
                  const QORMathDirectionf& d2, QORMathPointf& closest1, QORMathPointf& closest2) {
  const QORMathPoint start1(p1), start2(p2);
  const QORMathVector u = QORMathDirection(d1), v = QORMathDirection(d2), between = start2 - start1;
  // With unit directions, 1 - cosine² is the squared sine of the angle between the lines. It
  // divides both solutions below, hence the separate treatment of parallel lines.
  const double cosine = u * v, sine2 = 1 - cosine * cosine, onU = between * u, onV = between * v;
  const bool parallel = sine2 <= QORGetDefaultTolerance().GetEpsilon();
  // The x axis and a line along y through (2, 3, 5) give onU = 2 and onV = 3, so the points are
  // (2, 0, 0) and (2, 0, 5). For parallel lines this is the foot of p2 on the first line.
  const QORMathPoint on1 = start1 + u * (parallel ? onU : (onU - onV * cosine) / sine2);
  const QORMathPoint on2 = start2 + v * (parallel ? 0 : (onU * cosine - onV) / sine2);
  closest1 = QORMathPointf(on1);
  closest2 = QORMathPointf(on2);
  return static_cast<float>(on1.DistanceTo(on2));
}

bool QORIsProjectionInSegment(const QORMathPointf& from, const QORMathPointf& to,
                              const QORMathPointf& point) {
  const QORMathVectorf segment = to - from;
  const float along = segment * (point - from);
  // Comparing with the squared length spares a division. For a segment of length 0 both sides are
  // 0, and any point passes.
  return along >= 0 && along <= segment * segment;
}

void CalculateParametricPlane(QORMathPointf p0, QORMathPointf p1, QORMathPointf p2, QORMathVectorf& normal,
                              float& offset) {
  // Points in one line give a zero normal and a zero offset. The offset grows with the length of
  // the normal, so the two belong together and can't be scaled singly.
  normal = (p1 - p0) ^ (p2 - p0);
  offset = normal * QORMathVectorf(p0);
}

int WhichSideOfPlane(QORMathPointf point, QORMathVectorf normal, float offset) {
  const float height = normal * QORMathVectorf(point) - offset;
  // There is no tolerance, so rounding can put a point of the plane on either side. The length of
  // the normal has no influence, as only the sign is used.
  return (height > 0) - (height < 0);
}

int IsPointOnPlane(const QORMathPointf& point, const QORMathPointf& onPlane, const QORMathVectorf& normal,
                   float tolerance) {
  // The comparison is strict: a tolerance of 0 refuses even a point exactly in the plane. A normal
  // of length 2 halves the distance allowed.
  return std::abs(normal * (point - onPlane)) < tolerance;
}

int QORInterPlnLn(const QORMathPoint& origin, const QORMathDirection& direction, const QORMathPoint& onPlane,
                  const QORMathDirection& normal, QORMathPoint& crossing) {
  // The slope is the cosine between line and normal, the height the distance to the plane along
  // the normal. With slope 0.8 and height 4 the crossing lies 4 / 0.8 = 5 along the line.
  const double slope = direction * normal, height = (onPlane - origin) * normal;
  // The crossing is left untouched for the answers 1 and 2.
  if (slope * slope <= QORGetDefaultTolerance().GetDeterminant())
    return std::abs(height) <= QORGetDefaultTolerance().GetAlignment() ? 1 : 2;
  crossing = origin + direction * (height / slope);
  return 0;
}

int QORInterPlnLn(const QORMathPointf& origin, const QORMathDirectionf& direction,
                  const QORMathPointf& onPlane, const QORMathDirectionf& normal, QORMathPointf& crossing) {
  const float slope = direction * normal, height = (onPlane - origin) * normal;
  // Parallel is judged by IsZerof on the slope itself here, not on its square as in the double
  // variant, so the two can differ for lines that are nearly parallel.
  if (IsZerof(slope)) return IsZerof(height) ? 1 : 2;
  crossing = origin + direction * (height / slope);
  return 0;
}

void IntersectLineAndPlane(QORMathPointf origin, QORMathVectorf direction, QORMathVectorf normal,
                           float offset, QORMathPointf& crossing, float& t, int& parallel, int& inPlane) {
  const float slope = normal * direction, height = offset - normal * QORMathVectorf(origin);
  parallel = IsZerof(slope);
  inPlane = parallel && IsZerof(height);
  // -1 can also be the true value for a line that does cross, so test parallel before using t. It
  // counts in lengths of the direction, which needn't be 1.
  t = inPlane ? 0 : parallel ? -1 : height / slope;
  crossing = origin + direction * t;
}

// The two points in which the rim of a convex polygon meets the plane through three points. False when it
// stays on one side, only touches it with a corner, or lies in it.
static bool CutByPlane(const QORMathPointf* polygon, int count, const QORMathPointf* plane,
                       QORMathPoint ends[2]) {
  const QORMathPoint origin(plane[0]);
  // Not brought to length 1: the heights below are scaled alike, and their signs and ratio stay
  // the same.
  const QORMathVector normal = (QORMathPoint(plane[1]) - origin) ^ (QORMathPoint(plane[2]) - origin);
  int found = 0;
  for (int i = 0; i < count && found < 2; ++i) {
    const QORMathPoint from(polygon[i]), to(polygon[(i + 1) % count]);
    const double atFrom = (from - origin) * normal, atTo = (to - origin) * normal;
    // Goes on only for an edge whose ends lie on different sides or with one in the plane. Equal
    // heights would divide zero by zero; the corners of an edge within the plane come from its
    // neighbours instead.
    if (!((atFrom <= 0 && atTo >= 0) || (atFrom >= 0 && atTo <= 0)) || atFrom == atTo) continue;
    // Heights of -1 and 3 cut at -1 / -4 = 0.25 of the edge. A corner in the plane is taken as it
    // is, so that it equals exactly what the next edge yields for it, which the comparison below
    // relies on.
    ends[found] = atTo == 0 ? to : from + (to - from) * (atFrom / (atFrom - atTo));
    // A corner in the plane comes with both its edges.
    if (found == 0 || ends[1] != ends[0]) ++found;
  }
  return found == 2;
}

int IntersectPolygones(const QORMathPointf* polygon1, const QORMathPointf* polygon2, int count1, int count2,
                       QORMathPointf& from, QORMathPointf& to) {
  QORMathPoint cut1[2], cut2[2];
  if (count1 < 3 || count2 < 3 || !CutByPlane(polygon1, count1, polygon2, cut1) ||
      !CutByPlane(polygon2, count2, polygon1, cut2))
    return 0;
  // Both cuts lie on the line that the two planes share. The first one measures it from 0 to 1,
  // and its ends differ, so the division is sound.
  const QORMathVector line = cut1[1] - cut1[0];
  const auto along = [&](const QORMathPoint& p) {
    return std::clamp((p - cut1[0]) * line / line.SquareNorm(), 0.0, 1.0);
  };
  const auto [first, last] = std::minmax({along(cut2[0]), along(cut2[1])});
  // Cuts of 0 to 4 and 3 to 9 give 0.75 and 1, hence the part from 3 to 4. Cuts that miss each
  // other are clamped to the same end and leave no length. The limit is a fraction of the first
  // cut, not a distance.
  if (!(last - first > QORGetDefaultTolerance().GetEpsilon())) return 0;
  from = QORMathPointf(cut1[0] + line * first);
  to = QORMathPointf(cut1[0] + line * last);
  return 1;
}

void IntersectLines(QORMathPointf p1, QORMathVectorf d1, QORMathPointf p2, QORMathVectorf d2,
                    QORMathPointf& crossing, float& t, int& parallel, int& colinear) {
  const QORMathVector u(d1), v(d2), between(p2 - p1), normal = u ^ v;
  const double zero = QORGetDefaultTolerance().GetEpsilon();
  // The directions aren't brought to length 1, so this limit applies to the sine times both
  // lengths.
  parallel = normal.Norm() <= zero;
  colinear = parallel && (between ^ u).Norm() <= zero;
  // Crossing both sides of p1 + t u = p2 + s v with v removes s. With u = (2, 0, 0), v = (0, 1, 0)
  // and between = (3, -1, 0), t is 3 * 2 / 4 = 1.5.
  if (!parallel) t = static_cast<float>((between ^ v) * normal / normal.SquareNorm());
  crossing = parallel ? QORMathPointf() : p1 + d1 * t;
}

bool IntersectLineFrustum(const float* a, const float* b, const float* c, const float* d, int count,
                          QORMathPointf& from, QORMathPointf& to) {
  // Works on copies, each plane cutting what the ones before have left, so that the caller's ends
  // survive a false answer.
  QORMathPointf p = from, q = to;
  for (int i = 0; i < count; ++i) {
    const QORMathVectorf normal(a[i], b[i], c[i]);
    const float atP = normal * QORMathVectorf(p) + d[i], atQ = normal * QORMathVectorf(q) + d[i];
    if (atP > 0 && atQ > 0) return false;
    // Only the end outside moves, onto the plane. With 3 at p and -1 at q it goes 3 / 4 of the way
    // towards q.
    if (atP > 0 || atQ > 0) (atP > 0 ? p : q) = p + (q - p) * (atP / (atP - atQ));
  }
  from = p;
  to = q;
  return true;
}

// Solves for t, u and v together by triple products, without needing the plane of the triangle. t
// may be negative, as this is a line and no ray. A miss can leave u and v written, but not t.
template <class Point, class Vector>
static bool IntersectLineTriangle(const Point& origin, const Vector& direction, const Point& a,
                                  const Point& b, const Point& c, double leastDeterminant, float* t, float* u,
                                  float* v) {
  const Vector ab = b - a, ac = c - a, p = direction ^ ac, toOrigin = origin - a, q = toOrigin ^ ab;
  // Zero when the line is parallel to the triangle or the triangle has no area. Its sign tells the
  // side the line comes from; the absolute value below accepts both.
  const auto determinant = ab * p;
  if (!(std::abs(determinant) >= leastDeterminant)) return false;
  *u = static_cast<float>(toOrigin * p / determinant);
  *v = static_cast<float>(direction * q / determinant);
  if (!(*u >= 0 && *v >= 0 && *u + *v <= 1)) return false;
  *t = static_cast<float>(ac * q / determinant);
  return true;
}

bool QORVisIntersectLineTriangle(const double* origin, const double* direction, const double* a,
                                 const double* b, const double* c, float* t, float* u, float* v) {
  // The determinant grows with both sides and the direction: perpendicular sides of 0.01 hit
  // squarely by a unit direction give 1e-4 and pass, sides of 1e-4 give 1e-8 and are refused.
  constexpr double LeastDeterminant = 1e-7;
  return IntersectLineTriangle(QORMathPoint(origin), QORMathVector(direction), QORMathPoint(a),
                               QORMathPoint(b), QORMathPoint(c), LeastDeterminant, t, u, v);
}

bool QORVisIntersectLineTrianglef(const QORMathPointf& origin, const QORMathVectorf& direction,
                                  const QORMathPointf& a, const QORMathPointf& b, const QORMathPointf& c,
                                  float* t, float* u, float* v) {
  return IntersectLineTriangle(origin, direction, a, b, c, QORGetDefaultTolerance().GetEpsilon(), t, u, v);
}

// From (-1, 1) along x, the triangle (0, 0), (4, 0), (0, 4) is crossed at 1 and at 4. The two
// values come in the order of the edges tested, not sorted.
bool QORVisIntersectRayTriangle(const QORMathPointf& origin, const QORMathVectorf& direction,
                                const QORMathPointf& a, const QORMathPointf& b, const QORMathPointf& c,
                                float* t1, float* t2) {
  int crossings = 0;
  for (const auto& [from, to] : {std::pair(a, b), std::pair(a, c), std::pair(b, c)}) {
    const QORMathVector ray(direction), edge(to - from), toEdge(from - origin), normal = ray ^ edge;
    const double onRay = (toEdge ^ edge) * normal / normal.SquareNorm();
    const double onEdge = (toEdge ^ ray) * normal / normal.SquareNorm();
    // An edge parallel to the ray has a zero normal and yields 0 / 0, which fails these
    // comparisons and is dropped. An origin right on an edge doesn't count as a crossing of it.
    if (!(onRay > 0 && onEdge >= 0 && onEdge <= 1)) continue;
    // A ray through a corner crosses two edges there.
    if (crossings == 2 && static_cast<float>(onRay) == *t1) continue;
    *(crossings++ == 0 ? t1 : t2) = static_cast<float>(onRay);
  }
  // A ray that starts inside and leaves through one edge gives false, though t1 has been written.
  return crossings >= 2;
}
