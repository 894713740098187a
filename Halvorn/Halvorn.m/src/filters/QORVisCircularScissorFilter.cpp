/*
 * Approximates a circle in a plane by a regular polygon and hands it to the letter object, which
 * holds the state of the filter. Setting the circle chooses a vertex count from the radius and the
 * accuracy, computes the corners, stores polygon and exact circle side by side, and then announces
 * the change. The getter reads the circle back from the letter, not from the corners.
 */
#include "filters/QORVisCircularScissorFilter.h"

#include <algorithm>
#include <cmath>

#include "Math/QORMathConstant.h"
#include "filters/l_QORVisScissorFilter.h"
#include "geometry/QORAngles.h"
#include "settings/QORGeomVisuTessParamHelper.h"

namespace {

using Letter = l_QORVisScissorFilter;

// The accuracy is a length, but in whatever unit, a circle looks round.
int CountVertices(float radius) {
  constexpr int Fewest = 3, Most = 4096;
  constexpr double Coarsest = 1e-3;  // of the radius
  const double accuracy = std::min(QORGeomVisuTessParamHelper::Get2DFixedAccuracy(), Coarsest * radius);
  // The half makes the cast below round to the nearest number: a chord angle of 0.1 gives 62.83 +
  // 0.5, so 63 vertices.
  const double count = QOR2PI / QORGetChordAngle(accuracy, radius) + 0.5;
  // The bounds are tested before the cast, as a double too large for an int must not be converted.
  // What is not a number fails both tests and gives Fewest.
  return count >= Most ? Most : count >= Fewest ? static_cast<int>(count) : Fewest;
}

}  // namespace

QORVisCircularScissorFilter* QORVisCircularScissorFilter::Create(const float* center, float radius,
                                                                 const QORMathPointf& origin,
                                                                 const QORMathDirectionf& u,
                                                                 const QORMathDirectionf& v,
                                                                 const QORGraphicAttributeSet& attributes) {
  return new QORVisCircularScissorFilter(center, radius, origin, u, v, attributes);
}

QORVisCircularScissorFilter::QORVisCircularScissorFilter(const float* center, float radius,
                                                         const QORMathPointf& origin,
                                                         const QORMathDirectionf& u,
                                                         const QORMathDirectionf& v,
                                                         const QORGraphicAttributeSet& attributes)
    : QORVisScissorFilter(Letter::Create(0, nullptr, origin, u, v, attributes)) {
  // With a null centre this does nothing, and the filter keeps the empty polygon made above.
  SetCircleAndPlane(center, radius, origin, u, v, attributes);
}

QORVisCircularScissorFilter::~QORVisCircularScissorFilter() = default;

int QORVisCircularScissorFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisCircularScissorFilter::SetCircleAndPlane(const float* center, float radius,
                                                    const QORMathPointf& origin, const QORMathDirectionf& u,
                                                    const QORMathDirectionf& v,
                                                    const QORGraphicAttributeSet& attributes) {
  if (!center) return;
  const int count = CountVertices(radius);
  // Half the angle between two corners. The corners lie at its odd multiples, so for a count of 4
  // at 45, 135, 225 and 315 degrees, and the middle of an edge faces the first axis.
  const float step = static_cast<float>(QORPI / count);
  std::vector<float> points;
  for (int i = 0; i < count; ++i) {
    const float angle = static_cast<float>(2 * i + 1) * step;
    points.insert(points.end(), {std::cos(angle) * radius + center[0], std::sin(angle) * radius + center[1]});
  }
  GetLetterAs<Letter>().SetData(count, points.data(), origin, u, v, attributes);
  GetLetterAs<Letter>().SetCircularBoundary(radius, center[0], center[1], step);
  NotifyChange();
}

void QORVisCircularScissorFilter::GetCircleAndPlane(float** center, float* radius, QORMathPointf& origin,
                                                    QORMathDirectionf& u, QORMathDirectionf& v,
                                                    QORGraphicAttributeSet* attributes) {
  float ownRadius, step;
  // Read into own variables first, since the caller may pass null for the centre or the radius.
  GetLetterAs<Letter>().GetCircularBoundary(ownRadius, _center[0], _center[1], step);
  if (center) *center = _center;
  if (radius) *radius = ownRadius;
  GetLetterAs<Letter>().GetData(nullptr, nullptr, origin, u, v, attributes);
}
