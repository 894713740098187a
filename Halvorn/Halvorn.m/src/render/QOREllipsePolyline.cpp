#include "render/QOREllipsePolyline.h"

#include <algorithm>
#include <limits>
#include <new>

#include "Math/QORMathConstant.h"
#include "geometry/QORAngles.h"
#include "render/QORRender.h"
#include "settings/QORGeomVisuTessParamHelper.h"

static int CountPoints(QORRender& render, double radius, double sweep, bool fixedCount) {
  constexpr double FixedPointsPerTurn = 400, MostPerTurn = 100000;
  constexpr double MostPoints = std::numeric_limits<int>::max() / 3;
  float scale = 1;
  render.GetToleranceScale(scale);
  const double sag = QORGeomVisuTessParamHelper::GetComputed3DGeomAccuracy(radius, scale);
  if (radius == 0 || sag > QOR2PI * radius) return 0;
  const double step = fixedCount ? 0 : QORGetChordAngle(std::min(radius, sag), radius);
  const double perTurn = step == 0 ? FixedPointsPerTurn : std::floor(QOR2PI / step + 0.5);
  const double count = std::min(perTurn, MostPerTurn) * sweep / QOR2PI + 2.5;
  return count >= 2 && count <= MostPoints ? static_cast<int>(count) : 0;
}

int GetPolylinesFormEllipse(QORRender& render, const QORMathPointf& centre, float radius1, float radius2,
                            const QORMathVectorf& normal, const QORMathVectorf& axis, float start, float end,
                            int fixedCount, float*& points, int& capacity, unsigned scaled) {
  const double sweep = double{end} - start;
  const int count = CountPoints(render, std::max(radius1, radius2), sweep, fixedCount != 0);
  if (count == 0) return 0;
  if (count > capacity) {
    float* const larger = new (std::nothrow) float[3 * count];
    if (!larger) return 0;
    delete[] points;
    points = larger;
    capacity = count;
  }

  const double ratio = scaled ? render.GetMMFromModelRatio(centre) : 1;
  const QORMathVector u = QORMathVector(axis) * (radius1 * ratio);
  const QORMathVector v = QORMathVector(normal ^ axis) * (radius2 * ratio);
  for (int i = 0; i < count; ++i) {
    const double angle = start + sweep * i / (count - 1);
    const QORMathPointf point(QORMathPoint(centre) + u * std::cos(angle) + v * std::sin(angle));
    for (int k = 0; k < 3; ++k) points[3 * i + k] = point[k];
  }
  return count;
}
