/*
 * Widens a view volume by moving its four side planes, while near and far stay in place. The rate
 * comes from the sensor and stereo state of the support. The planes are read from the viewport,
 * turned about the eye in perspective or shifted from the middle in a parallel view, and written
 * back as points and normals. Nothing is written until every check has passed.
 */
#include "viewpoint/QORViewportServices.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "Math/QORTolerance.h"
#include "geometry/QOR3DViewport.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// A point p lies on the plane when normal * p + offset is 0, and outside when it is positive.
struct Plane {
  QORMathVector normal;  // outwards
  double offset;
};

// Solves the three plane equations by Cramer's rule. There is no single point when two planes are
// parallel or all three share a direction, which shows as a determinant near zero.
std::optional<QORMathPoint> Meet(const Plane& a, const Plane& b, const Plane& c) {
  const double determinant = a.normal * (b.normal ^ c.normal);
  if (std::fabs(determinant) < QORGetDefaultTolerance().GetEpsilon()) return std::nullopt;
  return QORMathPoint((a.offset * (b.normal ^ c.normal) + b.offset * (c.normal ^ a.normal) +
                       c.offset * (a.normal ^ b.normal)) /
                      -determinant);
}

// In the order near, far, left, right, bottom, top.
std::optional<QORMathPoint> GetMiddle(const Plane planes[6], bool perspective) {
  // Three sides of a pyramid already fix its tip, the eye. Parallel sides never meet, so there the
  // middle lies halfway between two opposite corners of the near plane.
  if (perspective) return Meet(planes[2], planes[3], planes[4]);
  const auto lowerLeft = Meet(planes[0], planes[2], planes[4]);
  const auto upperRight = Meet(planes[0], planes[3], planes[5]);
  if (!lowerLeft || !upperRight) return std::nullopt;
  return *lowerLeft + (*upperRight - *lowerLeft) * 0.5;
}

// The side leans away from the sight by an angle, which becomes `rate` times as large.
QORMathVector Lean(const QORMathVector& normal, const QORMathVector& sight, double rate) {
  // An outward normal tilts back against the sight by the side's angle, so a side at 20 degrees
  // and a rate of 1.5 give 30. Rounding could push the sine past 1, where asin has no result,
  // hence the clamp.
  const double sine = std::clamp(-(normal * sight), -1.0, 1.0);
  QORMathVector side = normal + sight * sine;
  // A normal along the sight has no sideways part to turn towards.
  if (side.Norm() < QORGetDefaultTolerance().GetEpsilon()) return normal;
  side.Normalize();
  const double angle = rate * std::asin(sine);
  return side * std::cos(angle) - sight * std::sin(angle);
}

}  // namespace

float QORViewportServices::ComputeWidenRate(const QORSupport& support, QOR3DViewpoint& viewpoint) {
  const l_QORSupport& letter = support.GetLetter();
  const l_QORSupport::VisSensorUpdateInfo& sensor = letter.GetSensorUpdateInfo();
  const float rate = sensor.passThroughMode ? sensor.widenRate : -1;
  if (!letter.IsSinglePassStereoEnabled()) return rate;
  int stereoMode = 0;
  float stereoValue = 0;
  support.GetStereoMode(&stereoMode, &stereoValue);
  const float focus = viewpoint.GetFocusDistance();
  // An odd mode with a value of 30 and a focus of 1000 gives 60 / 1000 + 1 = 1.06; an even mode
  // always adds 0.01.
  const float separation = stereoMode & 1 ? 2 * stereoValue : focus * 0.01f;
  return (rate < 0 ? 1 : rate) * (separation / focus + 1);
}

bool QORViewportServices::TransformToWidenViewport(QOR3DViewpoint& viewpoint, float rate) {
  QOR3DViewport* const viewport = static_cast<QOR3DViewport*>(viewpoint.GetViewport());
  return viewport &&
         TransformToWidenViewport(*viewport, viewpoint.GetProjectionType() == QORProjectionPerspective, rate,
                                  &viewpoint.GetEyePosition());
}

bool QORViewportServices::TransformToWidenViewport(QOR3DViewport& viewport, bool perspective, float rate,
                                                   const QORMathPoint* eye) {
  int count = 6;
  if (rate < 0 || viewport.GetNbPlanes() != count) return false;
  double a[6], b[6], c[6], d[6];
  viewport.GetPlanesEquation(a, b, c, d, count);
  Plane planes[6];
  for (int i = 0; i < 6; ++i) planes[i] = {QORMathVector(a[i], b[i], c[i]), d[i]};
  const std::optional<QORMathPoint> middle = eye ? *eye : GetMiddle(planes, perspective);
  if (!middle) return false;

  for (int i = 2; i < 6; ++i) {
    Plane& side = planes[i];
    // Negative for a middle inside the volume. In a parallel view with the middle at 0, an offset
    // of -10 and a rate of 1.5 become -15, so the side moves from 10 to 15. In perspective the
    // turned side must pass through the eye, so its distance is 0.
    const double distance = side.normal * QORMathVector(*middle) + side.offset;
    if (perspective) side.normal = Lean(side.normal, planes[1].normal, rate);
    side.offset = (perspective ? 0 : distance * rate) - side.normal * QORMathVector(*middle);
  }
  QORMathPoint points[6];
  QORMathDirectionf normals[6];
  for (int i = 0; i < 6; ++i) {
    // The point of the plane nearest to the origin; dividing by the squared norm keeps it right
    // for normals of any length.
    points[i] = QORMathPoint(planes[i].normal * (-planes[i].offset / planes[i].normal.SquareNorm()));
    normals[i] = QORMathDirectionf(QORMathVectorf(planes[i].normal));
  }
  viewport.Set(6, points, normals);
  return true;
}
