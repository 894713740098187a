#include "geometry/QORPredicates.h"

#include "Math/QORTolerance.h"

// Of two squared lengths.
static bool AreTooShort(double uu, double vv) {
  const double least = QORGetDefaultTolerance().GetDeterminant();
  return uu <= least || vv <= least || vv * least > uu || uu * least > vv;
}

QORMathDirectionf GetOrthogonalDirection(const QORMathDirectionf& direction) {
  return direction.x == 0 ? QORMathDirectionf(0, -direction.z, direction.y)
                          : QORMathDirectionf(-direction.y, direction.x, 0);
}

int IsOrthogonalVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance, float& dot) {
  const double uu = u.SquareNorm(), vv = v.SquareNorm();
  if (AreTooShort(uu, vv)) return -1;
  dot = u * v;
  return double{dot} * dot < double{tolerance} * tolerance * uu * vv;
}

int IsSameDirectionVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance) {
  const double uu = u.SquareNorm(), vv = v.SquareNorm();
  if (AreTooShort(uu, vv)) return -1;
  return u * v > 0 &&
         (QORMathVector(u) ^ QORMathVector(v)).SquareNorm() < double{tolerance} * tolerance * uu * vv;
}

int IsLeft(const QORMathPoint2Df& from, const QORMathPoint2Df& to, const QORMathPoint2Df& point) {
  const float side = (to - from) ^ (point - from);
  return (side > 0) - (side < 0);
}

bool IsInsidePolygon2D(const QORMathPoint2Df& point, const float* polygon, int count) {
  if (count < 3) return false;
  int winding = 0;
  for (int i = 0; i < count; ++i) {
    const QORMathPoint2Df from(polygon + 2 * i), to(polygon + 2 * ((i + 1) % count));
    const int side = IsLeft(from, to, point);
    if (from.y <= point.y)
      winding += to.y > point.y && side > 0;
    else
      winding -= to.y <= point.y && side < 0;
  }
  return winding != 0;
}
