#pragma once

#include <numbers>
#include <vector>

#include "Math/QORMathTransformation.h"
#include "shapes/QOR3DCanonicalRep.h"

// The geometry behind canonical shapes. Builders answer E_FAIL for numbers that aren't finite, and make
// coarser meshes than the sag asks for where they would exceed MaxVertices.
namespace QOR3DCanonical {

constexpr size_t MaxVertices = 4'000'000;

// A circle that moves along a polyline. A radius that isn't positive collapses its ring.
struct SweepDescription {
  double sag = 0;  // 0: that of the settings
  bool caps = false;
  bool closed = false;
  std::vector<QORMathPoint> points;
  std::vector<double> radii;
  QORMathVector startDirection{1, 0, 0}, endDirection{1, 0, 0};  // outwards
};

struct SphereDescription {
  double sag = 0;
  QORMathAxis axis;
  double radius = 0;
  double longitudeStart = 0, longitudeEnd = 2 * std::numbers::pi;
  double latitudeStart = -std::numbers::pi / 2, latitudeEnd = std::numbers::pi / 2;

  QORMathVector GetNormal(double longitude, double latitude) const;
};

QOR_EXPORT HRESULT BuildSweptMesh(SweepDescription& sweep, Mesh::Arrays& mesh);
QOR_EXPORT HRESULT BuildSphereMesh(SphereDescription& sphere, Mesh::Arrays& mesh);
QOR_EXPORT HRESULT BuildCuboidMesh(const QORMathPoint& corner, const QORMathVector& u, const QORMathVector& v,
                                   const QORMathVector& w, Mesh::Arrays& mesh);
// How far the mesh of the rep lies from its shape.
QOR_EXPORT double ComputeMeshSAG(QOR3DCanonicalRep& rep);

// The sag where nobody gives one: that of the user's accuracy for something of this size, at least 0.01, but
// at most a tenth of the radius. Both may be left out.
QOR_EXPORT double ComputeUsualSag(double size = 0, double radius = 0);
// The sag for something of this size, at most a tenth of it; the usual one in place of 0.
QOR_EXPORT void ComputeSweepSag(SweepDescription& sweep, double size);
QOR_EXPORT void ComputeSweepSag(SphereDescription& sphere, double size);
// At least 3, none wider than an eighth of a turn; the step becomes the one that divides the angle.
QOR_EXPORT unsigned ComputeAngularSteps(double angle, double& step);
// The centre line of a torus, with both ends. A sag of 0 is computed.
QOR_EXPORT void SampleArc(const QORMathAxis& axis, double minor, double major, double start, double end,
                          std::vector<QORMathPoint>& points, double sag = 0);
QOR_EXPORT HRESULT ComputePolylineTangent(const std::vector<QORMathPoint>& points, int i,
                                          const QORMathVector& startDirection,
                                          const QORMathVector& endDirection, QORMathVector& tangent,
                                          bool closed);
QOR_EXPORT QORMathVector ComputePerpendicularDirection(const QORMathVector& direction);
// Points on one line give numbers that aren't finite.
QOR_EXPORT HRESULT ComputeCircleThroughThreePoints(const QORMathPoint& p0, const QORMathPoint& p1,
                                                   const QORMathPoint& p2, QORMathPoint& center,
                                                   double& radius);

// The box grows by one step of a float beyond what it is given.
QOR_EXPORT void ExtendBoxByPoint(QORMathPoint& min, QORMathPoint& max, const QORMathPoint& point);
QOR_EXPORT void ExtendBoxByCircle(const QORMathPoint& center, const QORMathVector& normal, double radius,
                                  QORMathPoint& min, QORMathPoint& max);
QOR_EXPORT void ExtendBoxByArc(const QORMathPoint& center, const QORMathVector& u, const QORMathVector& v,
                               double radius, double start, double end, QORMathPoint& min, QORMathPoint& max);

// Whether a float can hold it. Without zero it must exceed the epsilon of floats.
QOR_EXPORT bool IsValidFloatParameter(double value, bool allowNegative, bool allowZero);
bool IsFinite(const QORMathPoint& point);
bool IsFinite(const QORMathVector& vector);
bool IsFinite(const QORMathAxis& axis);
inline bool FloatGreaterOrEqual(double a, double b) {
  return static_cast<float>(a) >= static_cast<float>(b);
}
inline bool FloatGreater(double a, double b) {
  return static_cast<float>(a) > static_cast<float>(b);
}

}  // namespace QOR3DCanonical

using QOR3DCanonical::ComputeCircleThroughThreePoints;
