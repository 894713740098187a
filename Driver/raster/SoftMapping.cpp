#include "SoftMapping.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace SoftLanes;

namespace {

using Enum = VisMaterialEnum;
using Sample = SoftTriangle::Sample;

constexpr float Turn = 2 * std::numbers::pi_v<float>;

Floats MapPoint(const SoftMatrix& matrix, const float* point) {
  const auto get = [&](int column) { return static_cast<float>(matrix.Get(point, column)); };
  return Floats{get(0), get(1), get(2), 0};
}

// The first two numbers only.
Floats MapStep(const SoftMatrix& matrix, Floats step) {
  const auto get = [&](int column) {
    return static_cast<float>(step[0] * matrix.m[0][column] + step[1] * matrix.m[1][column]);
  };
  return Floats{get(0), get(1), 0, 0};
}

// The axis that the normal is nearest to, from 1; negative for its other direction.
int GetSide(Floats normal) {
  int axis = 2;
  for (int other = 1; other >= 0; --other)
    if (std::abs(normal[other]) > std::abs(normal[axis])) axis = other;
  return normal[axis] < 0 ? -axis - 1 : axis + 1;
}

// The side of a box or the end of a cylinder that a picture lies flat on; 0 where it goes around an axis.
int FindFlatSide(Enum::MappingOperator projection, Floats normal) {
  if (projection == Enum::eMappingCubic) return GetSide(normal);
  // All round a cone alike, also where rounding has a say: on chamfers of 45 degrees.
  const float across = normal[0] * normal[0] + normal[1] * normal[1], along = normal[2] * normal[2];
  if (projection != Enum::eMappingCylindrical || across > 1.0001f * along) return 0;
  return normal[2] < 0 ? -3 : 3;
}

// Seen from outside no side is mirrored, and the four around the third axis stand upright.
Floats ProjectOnSide(Floats point, int side) {
  const float sign = side < 0 ? -1 : 1;
  if (std::abs(side) == 1) return Floats{sign * point[1], point[2], 0, 0};
  if (std::abs(side) == 2) return Floats{-sign * point[0], point[2], 0, 0};
  return Floats{sign * point[0], point[1], 0, 0};
}

Floats ProjectAround(Enum::MappingOperator projection, Floats point, float angle) {
  const float height = point[2], distance = std::sqrt(point[0] * point[0] + point[1] * point[1]);
  switch (projection) {
    case Enum::eMappingSpherical:
      return Floats{angle, std::atan2(height, distance), 0, 0} *
             std::sqrt(distance * distance + height * height);
    case Enum::eMappingSphericalNormalized:
      return Floats{angle / Turn + 0.5f, 2 * std::atan2(height, distance) / Turn + 0.5f, 0, 0};
    case Enum::eMappingInfiniteCylindricalNormalized:
      return Floats{angle / Turn + 0.5f, height, 0, 0};
    case Enum::eMappingInfiniteCylindricalNormalizedAnglePreserving:
      return Floats{angle / Turn + 0.5f, height / (Turn * distance), 0, 0};
    default:
      return Floats{angle * distance, height, 0, 0};
  }
}

Sample Project(Enum::MappingOperator projection, const Sample& point, int side) {
  if (side != 0)
    return {ProjectOnSide(point.value, side), ProjectOnSide(point.perX, side),
            ProjectOnSide(point.perY, side)};
  const Floats at = point.value;
  const float angle = std::atan2(at[1], at[0]);
  const Floats place = ProjectAround(projection, at, angle);
  // The angle runs on across the seam, where a jump would call for the coarsest level.
  const auto getStep = [&](Floats step) {
    const Floats next = at + step;
    const float turned = std::atan2(at[0] * next[1] - at[1] * next[0], at[0] * next[0] + at[1] * next[1]);
    return ProjectAround(projection, next, angle + turned) - place;
  };
  return {place, getStep(point.perX), getStep(point.perY)};
}

void MapPixels(const SoftMapping& mapping, const SoftTriangle& triangle, int x, int y, int count,
               Sample* places) {
  double cofactors[3][3];
  mapping.toProjector.GetCofactors(cofactors);
  Floats points[3], normals[3] = {};
  for (int i = 0; i < 3; ++i) {
    const float* const normal = triangle.corners[i].normal;
    points[i] = MapPoint(mapping.toProjector, triangle.corners[i].point);
    for (int j = 0; j < 3; ++j)
      normals[i][j] = static_cast<float>(normal[0] * cofactors[0][j] + normal[1] * cofactors[1][j] +
                                         normal[2] * cofactors[2][j]);
  }
  const SoftTriangle::Run pointRun(triangle, x, y, points), normalRun(triangle, x, y, normals);
  for (int i = 0; i < count; ++i) {
    const Sample place =
        Project(mapping.projection, pointRun.At(i), FindFlatSide(mapping.projection, normalRun.At(i).value));
    const float at[3] = {place.value[0], place.value[1], 0};
    places[i] = {MapPoint(mapping.toTexture, at), MapStep(mapping.toTexture, place.perX),
                 MapStep(mapping.toTexture, place.perY)};
  }
}

}  // namespace

void SoftMapping::Map(const SoftTriangle& triangle, int x, int y, int count, Sample* places) const {
  if (projection > Enum::eMappingPlanar) return MapPixels(*this, triangle, x, y, count, places);
  // What is linear needs to be done at the corners only.
  Floats corners[3];
  for (int i = 0; i < 3; ++i) {
    const SoftTriangle::Corner& corner = triangle.corners[i];
    float place[3] = {};
    if (projection == Enum::eMappingNone)
      std::copy_n(coordinates.values + corner.vertex * coordinates.dimension, coordinates.dimension, place);
    else
      for (int axis = 0; axis < 2; ++axis)
        place[axis] = static_cast<float>(toProjector.Get(corner.point, axis));
    corners[i] = MapPoint(toTexture, place);
  }
  const SoftTriangle::Run run(triangle, x, y, corners);
  for (int i = 0; i < count; ++i) places[i] = run.At(i);
}
