#pragma once

#include "Math/QORMathPoint.h"
#include "Math/QORMathTransformation.h"
#include "Math/QORTolerance.h"

// Line with a parameter: 0 at its first point, 1 at its second.
class QORMathLine {
 public:
  constexpr QORMathLine() = default;
  QORMathLine(const QORMathPoint& first, const QORMathPoint& second)
      : m_Origin(first), m_Direction(first, second), m_Scale(first.DistanceTo(second)) {}
  constexpr QORMathLine(const QORMathPoint& origin, const QORMathDirection& direction, double scale = 1)
      : m_Origin(origin), m_Direction(direction), m_Scale(scale) {}

  constexpr const QORMathPoint& GetOrigin() const { return m_Origin; }
  constexpr const QORMathDirection& GetDirection() const { return m_Direction; }
  constexpr double GetScale() const { return m_Scale; }

  constexpr QORMathPoint EvalPoint(double t) const { return m_Origin + m_Direction * (t * m_Scale); }
  constexpr void EvalPoint(double t, QORMathPoint& point) const { point = EvalPoint(t); }

  // 1 when the closest points of the two lines lie within the tolerance of each other and both parameters, s
  // on this line and t on the other, lie from low to high; 0 otherwise and for parallel lines.
  QOR_EXPORT int Intersect(const QORMathLine& line, double& s, double& t, double low, double high,
                           double tolerance) const;

 private:
  QORMathPoint m_Origin;
  QORMathDirection m_Direction;
  double m_Scale = 1;
};

class QORMathLine2D {
 public:
  constexpr QORMathLine2D() = default;
  QORMathLine2D(const QORMathPoint2D& first, const QORMathPoint2D& second)
      : m_Origin(first), m_Direction(first, second), m_Scale(first.DistanceTo(second)) {}

  constexpr const QORMathPoint2D& GetOrigin() const { return m_Origin; }
  constexpr const QORMathDirection2D& GetDirection() const { return m_Direction; }
  // Distance of the two points that the line was built from.
  constexpr double GetScale() const { return m_Scale; }
  constexpr QORMathPoint2D EvalPoint(double t) const { return m_Origin + m_Direction * (t * m_Scale); }

  constexpr double DistanceTo(const QORMathPoint2D& p) const {
    const double distance = m_Direction ^ (p - m_Origin);
    return distance < 0 ? -distance : distance;
  }
  // Parameter of the foot of a point; 0 on a line without length.
  constexpr double GetParameter(const QORMathPoint2D& p) const {
    return m_Scale == 0 ? 0 : m_Direction * (p - m_Origin) / m_Scale;
  }

  // 1 with the parameter s on this line and t on the other, both unlimited; 0 for parallel lines.
  QOR_EXPORT int Intersect(const QORMathLine2D& line, double& s, double& t) const;

 private:
  QORMathPoint2D m_Origin;
  QORMathDirection2D m_Direction;
  double m_Scale = 1;
};

// Plane with an origin and two orthogonal directions, whose cross product is its normal.
class QORMathPlane {
 public:
  // The plane through the absolute origin that the X and Y axes span.
  constexpr QORMathPlane() : m_First(1, 0, 0), m_Second(0, 1, 0), m_Normal(0, 0, 1) {}
  QORMathPlane(const QORMathPoint& origin, const QORMathVector& normal) : m_Origin(origin) {
    SetNormal(normal);
  }
  // The first direction runs from p to q, and the normal is that of (q - p) ^ (r - p).
  QORMathPlane(const QORMathPoint& p, const QORMathPoint& q, const QORMathPoint& r) : m_Origin(p) {
    SetVectors(q - p, r - p);
  }
  QORMathPlane(const QORMathPoint& origin, const QORMathVector& u, const QORMathVector& v)
      : m_Origin(origin) {
    SetVectors(u, v);
  }

  constexpr void SetOrigin(const QORMathPoint& origin) { m_Origin = origin; }
  // The first direction is that of u, the second the part of v across it. For parallel vectors it is any.
  QOR_EXPORT void SetVectors(const QORMathVector& u, const QORMathVector& v);

  constexpr const QORMathPoint& GetOrigin() const { return m_Origin; }
  constexpr const QORMathDirection& GetNormal() const { return m_Normal; }
  constexpr const QORMathDirection& GetFirstDirection() const { return m_First; }
  constexpr const QORMathDirection& GetSecondDirection() const { return m_Second; }
  constexpr void GetDirections(QORMathDirection& first, QORMathDirection& second) const {
    first = m_First, second = m_Second;
  }

  // Foot of a point on the plane.
  constexpr QORMathPoint Project(const QORMathPoint& p) const {
    return p - m_Normal * (m_Normal * (p - m_Origin));
  }
  // The same as lengths along the two directions.
  constexpr void Project(const QORMathPoint& p, double& u, double& v) const {
    const QORMathVector offset = p - m_Origin;
    u = offset * m_First, v = offset * m_Second;
  }
  constexpr QORMathPoint EvalPoint(double u, double v) const { return m_Origin + m_First * u + m_Second * v; }
  // Never negative.
  constexpr double DistanceTo(const QORMathPoint& p) const {
    const double distance = m_Normal * (p - m_Origin);
    return distance < 0 ? -distance : distance;
  }

  // 1: one point, at parameter t of the line and (u, v) of the plane. 2: the line lies in the plane. 0: none.
  // The tolerance is the sine of the angle up to which line and plane are parallel.
  QOR_EXPORT int Intersect(const QORMathLine& line, double& t, double& u, double& v,
                           double tolerance = QORGetDefaultTolerance().GetAlignment()) const;
  // 1 with the common line; 0 for parallel planes.
  QOR_EXPORT int Intersect(const QORMathPlane& plane, QORMathLine& line) const;

 private:
  QOR_EXPORT void SetNormal(const QORMathVector& normal);

  QORMathPoint m_Origin;
  QORMathDirection m_First, m_Second, m_Normal;
};

constexpr double Distance(const QORMathPoint& point, const QORMathPlane& plane) {
  return plane.DistanceTo(point);
}

// The image of the plane; what lay on the side of its normal still does, also in a mirror.
QOR_EXPORT QORMathPlane operator*(const QORMathTransformation& transformation, const QORMathPlane& plane);
