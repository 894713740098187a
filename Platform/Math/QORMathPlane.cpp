/*
 * Intersects lines and planes and builds the orthogonal directions of a plane. Directions have
 * unit length, so cross products measure sines and scalar products measure lengths; line
 * parameters are then divided by the scale of the line. The two ways to set up a plane both end
 * with a normal that is the cross product of its first and second direction.
 */
#include "Math/QORMathPlane.h"

int QORMathLine::Intersect(const QORMathLine& line, double& s, double& t, double low, double high,
                           double tolerance) const {
  const QORMathVector across = m_Direction ^ line.m_Direction;
  const double square = across.SquareNorm(), alignment = QORGetDefaultTolerance().GetAlignment();
  if (square <= alignment * alignment || m_Scale == 0 || line.m_Scale == 0) return 0;
  const QORMathVector offset = line.m_Origin - m_Origin;
  // For the lines from (0, 0, 0) to (2, 0, 0) and from (1, -1, 0) to (1, 1, 0), across is (0, 0,
  // 1) and both parameters become 0.5. They are written even when the range or the distance then
  // fails.
  s = (offset ^ line.m_Direction) * across / square / m_Scale;
  t = (offset ^ m_Direction) * across / square / line.m_Scale;
  if (!(s >= low && s <= high && t >= low && t <= high)) return 0;
  return EvalPoint(s).DistanceTo(line.EvalPoint(t)) <= tolerance;
}

int QORMathLine2D::Intersect(const QORMathLine2D& line, double& s, double& t) const {
  const double across = m_Direction ^ line.m_Direction;
  if (std::fabs(across) <= QORGetDefaultTolerance().GetAlignment() || m_Scale == 0 || line.m_Scale == 0)
    return 0;
  const QORMathVector2D offset = line.m_Origin - m_Origin;
  s = (offset ^ line.m_Direction) / across / m_Scale;
  t = (offset ^ m_Direction) / across / line.m_Scale;
  return 1;
}

void QORMathPlane::SetNormal(const QORMathVector& normal) {
  m_Normal = QORMathDirection(normal);
  const QORMathVector x = m_Normal ^ QORMathVector(1, 0, 0), y = m_Normal ^ QORMathVector(0, 1, 0);
  // The longer product is taken because the other vanishes when the normal lies along its axis.
  // For the normal (0, 0, 1) both are equal, so the first direction is Y and the second is -X.
  m_First = QORMathDirection(y.SquareNorm() > x.SquareNorm() ? y : x);
  m_Second = QORMathDirection(m_Normal ^ m_First);
}

void QORMathPlane::SetVectors(const QORMathVector& u, const QORMathVector& v) {
  const QORMathDirection first(u);
  QORMathVector across = v - first * (first * v);
  // Relative to the length of v; a zero v also ends here and gets a substitute direction.
  if (across.SquareNorm() <= QORMathParallelSine * QORMathParallelSine * v.SquareNorm()) {
    const QORMathVector x = first ^ QORMathVector(1, 0, 0), y = first ^ QORMathVector(0, 1, 0);
    across = y.SquareNorm() > x.SquareNorm() ? y : x;
  }
  m_First = first;
  m_Second = QORMathDirection(across);
  m_Normal = QORMathDirection(m_First ^ m_Second);
}

int QORMathPlane::Intersect(const QORMathLine& line, double& t, double& u, double& v,
                            double tolerance) const {
  const double slope = m_Normal * line.GetDirection();
  const double height = m_Normal * (m_Origin - line.GetOrigin());
  if (line.GetScale() == 0) return 0;
  if (std::fabs(slope) <= tolerance)
    return std::fabs(height) <= QORGetDefaultTolerance().GetResolution() ? 2 : 0;
  // For the plane z = 0 and the line from (0, 0, 4) to (0, 0, 2), height is -4, slope -1 and scale
  // 2, so t is 2. In the other cases t, u and v stay unwritten.
  t = height / slope / line.GetScale();
  Project(line.EvalPoint(t), u, v);
  return 1;
}

int QORMathPlane::Intersect(const QORMathPlane& plane, QORMathLine& line) const {
  const QORMathVector common = m_Normal ^ plane.m_Normal;
  if (common.Norm() <= QORGetDefaultTolerance().GetAlignment()) return 0;
  // From the origin of this plane, within it, straight to the other one.
  const QORMathVector across = m_Normal ^ common;
  // The divisor is minus the squared sine between the planes, which the test above keeps from 0.
  // From z = 0 to x = 3 with normal X, across is (-1, 0, 0) and distance -3, which leads to (3, 0,
  // 0).
  const double distance = plane.m_Normal * (plane.m_Origin - m_Origin) / (plane.m_Normal * across);
  line = QORMathLine(m_Origin + across * distance, QORMathDirection(common));
  return 1;
}

QORMathPlane operator*(const QORMathTransformation& transformation, const QORMathPlane& plane) {
  const QORMathVector u = transformation * static_cast<const QORMathVector&>(plane.GetFirstDirection());
  const QORMathVector v = transformation * static_cast<const QORMathVector&>(plane.GetSecondDirection());
  // A mirror reverses the cross product of the images, so v is turned to compensate. Mirroring z
  // leaves X and Y in place; with -Y the normal becomes (0, 0, -1), as it must.
  return {transformation * plane.GetOrigin(), u, transformation.GetDeterminant() < 0 ? -v : v};
}
