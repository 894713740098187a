/*
 * Compares numbers, points, directions and vectors within tolerances, and tells exactly, without
 * one, on which side of a line or polygon a 2D point lies. Tests for the same direction build on
 * the colinear ones and add the sign of the dot product. Those for vectors scale the tolerance by
 * both lengths instead of normalizing, and the polygon tests count edges by IsLeft.
 */
#include "geometry/QORPredicates.h"

#include "Math/QORTolerance.h"

// Of two squared lengths.
static bool AreTooShort(double uu, double vv) {
  const double least = QORGetDefaultTolerance().GetDeterminant();
  // Ratios are compared as products, so nothing is divided. If least were 1e-6, squares of 1 and
  // 4e6 would fail, as 4e6 * 1e-6 = 4 > 1.
  return uu <= least || vv <= least || vv * least > uu || uu * least > vv;
}

int IsZerof(float x) {
  // A difference of exactly epsilon counts as zero here and as greater in IsGreaterf.
  return std::abs(x) <= QORGetDefaultTolerance().GetEpsilon();
}

int IsGreaterf(float a, float b) {
  return a - b >= QORGetDefaultTolerance().GetEpsilon();
}

int IsLesserf(float a, float b) {
  return IsGreaterf(b, a);
}

int IsIdenticalPoint(const QORMathPointf& p, const QORMathPointf& q, const float& tolerance) {
  // Strictly less: with a tolerance of 0 not even equal points are identical.
  return p.SquareDistanceTo(q) < tolerance * tolerance;
}

QORMathDirectionf GetOrthogonalDirection(const QORMathDirectionf& direction) {
  // (0, 0, 1) would become all zeros in the second form; the first makes it (0, -1, 0).
  return direction.x == 0 ? QORMathDirectionf(0, -direction.z, direction.y)
                          : QORMathDirectionf(-direction.y, direction.x, 0);
}

int AreDirectionsColinears(const QORMathDirectionf& a, const QORMathDirectionf& b, float tolerance) {
  // Near 1 the cosine hardly changes: a tolerance of 0.005 lets through about 0.1 radians, where a
  // sine would allow 0.005.
  return std::abs(std::abs(a * b) - 1) < tolerance;
}

int AreDirectionsOrthogonal(const QORMathDirectionf& a, const QORMathDirectionf& b, float tolerance) {
  return std::abs(a * b) < tolerance;
}

int IsColinearDirection(const QORMathDirectionf& a, const QORMathDirectionf& b, const float& tolerance) {
  QORMathVectorf product;
  return IsColinearDirection(a, b, tolerance, product);
}

int IsColinearDirection(const QORMathDirectionf& a, const QORMathDirectionf& b, const float& tolerance,
                        QORMathVectorf& cross) {
  cross = a ^ b;
  return cross.SquareNorm() < tolerance * tolerance;
}

int IsOrthogonalDirection(const QORMathDirectionf& a, const QORMathDirectionf& b, const float& tolerance) {
  // A negative tolerance acts like a positive one, as it does where tolerances are squared.
  return AreDirectionsOrthogonal(a, b, std::abs(tolerance));
}

int IsOrthogonalDirection(const QORMathDirectionf& a, const QORMathDirectionf& b, const float& tolerance,
                          float& dot) {
  dot = a * b;
  return IsOrthogonalDirection(a, b, tolerance);
}

int IsSameDirection(const QORMathDirectionf& a, const QORMathDirectionf& b, const float& tolerance) {
  QORMathVectorf product;
  return IsSameDirection(a, b, tolerance, product);
}

int IsSameDirection(const QORMathDirectionf& a, const QORMathDirectionf& b, const float& tolerance,
                    QORMathVectorf& cross) {
  // The product is written before either condition is tested, so it is there even when the answer
  // is 0.
  return IsColinearDirection(a, b, tolerance, cross) && a * b > 0;
}

int IsColinearVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance) {
  QORMathVectorf product;
  return IsColinearVector(u, v, tolerance, product);
}

int IsColinearVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance,
                     QORMathVectorf& cross) {
  const double uu = u.SquareNorm(), vv = v.SquareNorm();
  // -1 is true as a condition, so callers have to compare with 1.
  if (AreTooShort(uu, vv)) return -1;
  const QORMathVector product = QORMathVector(u) ^ QORMathVector(v);
  cross = QORMathVectorf(product);
  // The squared product is the squared sine times uu * vv. For (1, 0, 0) and (10, 1, 0) it is 1,
  // below 0.01 * 101 at a tolerance of 0.1: colinear.
  return product.SquareNorm() < double{tolerance} * tolerance * uu * vv;
}

int IsOrthogonalVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance) {
  float product;
  return IsOrthogonalVector(u, v, tolerance, product);
}

int IsOrthogonalVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance, float& dot) {
  const double uu = u.SquareNorm(), vv = v.SquareNorm();
  if (AreTooShort(uu, vv)) return -1;
  dot = u * v;
  return double{dot} * dot < double{tolerance} * tolerance * uu * vv;
}

int IsSameDirectionVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance) {
  QORMathVectorf product;
  return IsSameDirectionVector(u, v, tolerance, product);
}

int IsSameDirectionVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance,
                          QORMathVectorf& cross) {
  const int colinear = IsColinearVector(u, v, tolerance, cross);
  // Only a clear yes goes on to the sign; 0 and -1 pass through.
  return colinear == 1 ? u * v > 0 : colinear;
}

int IsLeft(const QORMathPoint2Df& from, const QORMathPoint2Df& to, const QORMathPoint2Df& point) {
  const float side = (to - from) ^ (point - from);
  return (side > 0) - (side < 0);
}

int IsLeft(const QORMathPoint2D& from, const QORMathPoint2D& to, const QORMathPoint2D& point) {
  const double side = (to - from) ^ (point - from);
  return (side > 0) - (side < 0);
}

// Edges that go up past the point's height with the point on their left add one, those that go
// down with it on their right take one away. One end of the height range is left out, so a corner
// at that height isn't counted twice and level edges count nothing. In the square (0, 0), (2, 0),
// (2, 2), (0, 2), the point (1, 1) gets 1 from the right edge alone. On the border it depends on
// the edge: (0, 1) gets 1, (2, 1) gets 0.
template <class Point, class Number>
static int CountTurns(const Point& point, const Number* polygon, int count) {
  if (count < 3) return 0;
  int winding = 0;
  for (int i = 0; i < count; ++i) {
    // The remainder leads from the last point back to the first, which needn't be repeated.
    const Point from(polygon + 2 * i), to(polygon + 2 * ((i + 1) % count));
    const int side = IsLeft(from, to, point);
    if (from.y <= point.y)
      winding += to.y > point.y && side > 0;
    else
      winding -= to.y <= point.y && side < 0;
  }
  return winding;
}

int GetWindingNumber2D(const QORMathPoint2D& point, const double* polygon, int count) {
  return CountTurns(point, polygon, count);
}

bool IsInsidePolygon2D(const QORMathPoint2Df& point, const float* polygon, int count) {
  // Either sense of turning counts as inside, and so does a part wound around twice.
  return CountTurns(point, polygon, count) != 0;
}
