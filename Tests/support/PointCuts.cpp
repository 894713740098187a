/*
 * Builds four filters that cut away what lies above z = 0 near the origin, each with a different
 * kind of geometry: a wall, a closed box, a huge sphere and a swept curve. Because they agree
 * there, one expectation can serve for all four.
 */
#include "support/PointCuts.h"

#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "sections/QORVisClippingProfile.h"

std::vector<Held<QORVisFilter>> MakePointCuts() {
  const float wall[] = {-9, 0, 0, 9, 0, 0};
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, 1, 0}, -1));
  profile->SetPolygon(2, wall);
  auto* const sections = QORVisClippingSectionsFilter::Create();
  sections->AddClippingGeom(profile.get());

  std::vector<QORMathPoint> corners;
  // The bits of i choose the sides: bit 0 for x, bit 1 for y, bit 2 for z, which is -9 or 0.
  // Corner 5 is (9, -9, 0).
  for (int i = 0; i < 8; ++i) corners.emplace_back(i & 1 ? 9 : -9, i & 2 ? 9 : -9, i & 4 ? 0 : -9);
  // Two triangles a side, wound so that their normals point out of the box; a new order of corners
  // would have to keep that.
  const QORVisClippingVolume::TriangleIndices triangles[] = {
      {{0, 2, 3}}, {{0, 3, 1}}, {{4, 5, 7}}, {{4, 7, 6}}, {{0, 1, 5}}, {{0, 5, 4}},
      {{2, 6, 7}}, {{2, 7, 3}}, {{0, 4, 6}}, {{0, 6, 2}}, {{1, 3, 7}}, {{1, 7, 5}}};
  const Held<QORVisClippingVolume> box(QORVisClippingVolume::Create(corners.data(), 8, triangles, 12));
  auto* const volumes = QORVisClippingVolumesFilter::Create(QORVisClippingVolumesFilter::PlainMethod, 0);
  volumes->SetClippingDirectionMode(QORVisClippingVolumesFilter::KeepsInside);
  volumes->AddVolume(box.get());

  constexpr float Far = 1e4f;
  auto* const spheres = QORVisClippingSphereFilter::Create(0);
  // The sphere touches z = 0 at the origin and is nearly flat there: 9 units to the side it has
  // sunk by 81 / 20000, about 0.004.
  spheres->AddClippingSphere({0, 0, -Far}, Far);

  // A rectangle in the xz plane, from z = -9 up to z = 0, swept along y.
  const float curve[] = {-9, 0, -9, 9, 0, -9, 9, 0, 0, -9, 0, 0}, sweep[] = {0, 1, 0};
  const unsigned count = 4;
  auto* const curves = QORVisCurveClippingFilter::Create(1, &count, curve, sweep, true, 0);

  std::vector<Held<QORVisFilter>> filters;
  // The list names its type because the four pointers have different ones.
  for (QORVisFilter* const filter : std::initializer_list<QORVisFilter*>{sections, volumes, spheres, curves})
    filters.emplace_back(filter);
  return filters;
}
