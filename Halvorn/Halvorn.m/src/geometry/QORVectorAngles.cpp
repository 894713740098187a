/*
 * Classifies and measures the angle between two vectors by their dot and cross products, without
 * normalising them.
 */
#include "geometry/QORVectorAngles.h"

#include "Math/QORMathConstant.h"
#include "Math/QORTolerance.h"

int Special_angle(const QORMathVectorf& u, const QORMathVectorf& v, const double& angle) {
  const double tolerance = QORGetDefaultTolerance().GetEpsilon();
  const double uu = u * u, vv = v * v;
  if (uu <= tolerance || vv <= tolerance) return 0;
  const double sine = angle <= tolerance ? angle : std::sin(angle);
  const double limit = sine * sine * uu * vv;
  const double cosine = u * v;
  // Squares spare the roots: the cosine is compared with the sine of the tolerance, both times the
  // two lengths.
  if (limit >= cosine * cosine) return 2;
  return limit >= (u ^ v).SquareNorm();
}

double Value_angle(const QORMathVectorf& u, const QORMathVectorf& v, const QORMathVectorf& reference) {
  const double tolerance = QORGetDefaultTolerance().GetEpsilon();
  const QORMathVectorf cross = u ^ v;
  const double sine = cross.Norm(), cosine = u * v;
  if (sine <= tolerance) return cosine < -tolerance ? QORPI : 0;
  const double angle = std::atan2(sine, cosine);
  // For u = x, v = -y and the reference z, the cross product is -z, so pi / 2 becomes 3 pi / 2.
  return reference * cross < 0 ? QOR2PI - angle : angle;
}
