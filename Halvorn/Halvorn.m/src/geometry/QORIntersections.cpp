#include "geometry/QORIntersections.h"

#include <cmath>
#include <utility>

#include "Math/QORTolerance.h"

int IsPointOnPlane(const QORMathPointf& point, const QORMathPointf& onPlane, const QORMathVectorf& normal,
                   float tolerance) {
  return std::abs(normal * (point - onPlane)) < tolerance;
}

int QORInterPlnLn(const QORMathPoint& origin, const QORMathDirection& direction, const QORMathPoint& onPlane,
                  const QORMathDirection& normal, QORMathPoint& crossing) {
  const double slope = direction * normal, height = (onPlane - origin) * normal;
  if (slope * slope <= QORGetDefaultTolerance().GetDeterminant())
    return std::abs(height) <= QORGetDefaultTolerance().GetAlignment() ? 1 : 2;
  crossing = origin + direction * (height / slope);
  return 0;
}

void IntersectLines(QORMathPointf p1, QORMathVectorf d1, QORMathPointf p2, QORMathVectorf d2,
                    QORMathPointf& crossing, float& t, int& parallel, int& colinear) {
  const QORMathVector u(d1), v(d2), between(p2 - p1), normal = u ^ v;
  const double zero = QORGetDefaultTolerance().GetEpsilon();
  parallel = normal.Norm() <= zero;
  colinear = parallel && (between ^ u).Norm() <= zero;
  if (!parallel) t = static_cast<float>((between ^ v) * normal / normal.SquareNorm());
  crossing = parallel ? QORMathPointf() : p1 + d1 * t;
}

bool IntersectLineFrustum(const float* a, const float* b, const float* c, const float* d, int count,
                          QORMathPointf& from, QORMathPointf& to) {
  QORMathPointf p = from, q = to;
  for (int i = 0; i < count; ++i) {
    const QORMathVectorf normal(a[i], b[i], c[i]);
    const float atP = normal * QORMathVectorf(p) + d[i], atQ = normal * QORMathVectorf(q) + d[i];
    if (atP > 0 && atQ > 0) return false;
    if (atP > 0 || atQ > 0) (atP > 0 ? p : q) = p + (q - p) * (atP / (atP - atQ));
  }
  from = p;
  to = q;
  return true;
}

bool QORVisIntersectLineTriangle(const double* origin, const double* direction, const double* a,
                                 const double* b, const double* c, float* t, float* u, float* v) {
  const QORMathPoint corner(a);
  const QORMathVector along(direction), ab = QORMathPoint(b) - corner, ac = QORMathPoint(c) - corner;
  const QORMathVector p = along ^ ac, toOrigin = QORMathPoint(origin) - corner, q = toOrigin ^ ab;
  const double determinant = ab * p;
  if (!(std::abs(determinant) >= 1e-7)) return false;
  *u = static_cast<float>(toOrigin * p / determinant);
  *v = static_cast<float>(along * q / determinant);
  if (!(*u >= 0 && *v >= 0 && *u + *v <= 1)) return false;
  *t = static_cast<float>(ac * q / determinant);
  return true;
}

bool QORVisIntersectRayTriangle(const QORMathPointf& origin, const QORMathVectorf& direction,
                                const QORMathPointf& a, const QORMathPointf& b, const QORMathPointf& c,
                                float* t1, float* t2) {
  int crossings = 0;
  for (const auto& [from, to] : {std::pair(a, b), std::pair(a, c), std::pair(b, c)}) {
    const QORMathVector ray(direction), edge(to - from), toEdge(from - origin), normal = ray ^ edge;
    const double onRay = (toEdge ^ edge) * normal / normal.SquareNorm();
    const double onEdge = (toEdge ^ ray) * normal / normal.SquareNorm();
    if (!(onRay > 0 && onEdge >= 0 && onEdge <= 1)) continue;
    // A ray through a corner crosses two edges there.
    if (crossings == 2 && static_cast<float>(onRay) == *t1) continue;
    *(crossings++ == 0 ? t1 : t2) = static_cast<float>(onRay);
  }
  return crossings >= 2;
}
