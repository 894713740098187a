/*
 * Works out how much room primitives take, as a box alone or as a sphere that knows its box.
 * FindExtent sorts a primitive by class and passes surfaces, points or the lack of an answer to
 * callbacks, so both ways of gathering share one walk. QORPrimitiveBounds feeds spheres and box
 * side by side and joins them in Get, when everything has been added. QORGiveBox goes the other
 * way, and fits a box to a sphere that already exists.
 */
#include "surfacic/QORPrimitiveBounds.h"

#include <algorithm>

#include "geometry/CreateBoundingSphere.h"
#include "geometry/QORPlace.h"
#include "graph/QORGPSlots.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "primitives/QORDynamicGP.h"
#include "primitives/QORMadePrimitives.h"

// Hands over what the extent of a primitive follows from: surfaces, points with a radius in millimetres, or
// that it isn't known. Surfaces without a place are passed over.
static void FindExtent(const QORGraphicPrimitive* gp, auto&& takeSurface, auto&& addPoints,
                       auto&& addUnknown) {
  const auto addSurface = [&](const QOR3DBoundingGP& surface) {
    if (QORIsPlace(surface.GetBoxCenter())) takeSurface(surface);
  };
  // The largest symbol of a point reaches this far.
  constexpr float SymbolRadius = 3;
  const float* points;
  int count;
  if (const auto* const surface = QORSysDynamicCast<QOR3DBoundingGP>(gp)) {
    addSurface(*surface);
  } else if (const auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(gp)) {
    QOR3DBoundingGP *first, *second;
    edge->GetBoundingGPs(&first, &second);
    // An edge without bounds adds nothing, but it doesn't count as unknown.
    if (first) addSurface(*first);
  } else if (const auto* const volume = QORSysDynamicCast<QOR3DVolumeGP>(gp)) {
    for (const QOR3DFaceGP* const face : volume->GetFaceList()) addSurface(*face);
  } else if (const auto* const marker = QORSysDynamicCast<QOR3DMarkerGP>(gp)) {
    QORSymbolType symbol;
    marker->GetReadOnly(&points, &count, &symbol);
    addPoints(points, count, SymbolRadius);
  } else if (const auto* const line = QORSysDynamicCast<QOR3DLineGP>(gp)) {
    int kind;
    line->GetReadOnly(&points, &count, &kind);
    addPoints(points, count, 0);
  } else if (gp) {
    std::vector<QORHolder<QORGraphicPrimitive>> shown;
    // An arc is rounder in views than for readers.
    if (!QORSysDynamicCast<QORDynamicGP>(gp)) shown = QORListShown(*gp);
    // Both a dynamic primitive and one that lists no shown parts end up here with an empty list.
    if (shown.empty()) addUnknown();
    // Parts may be of any class again, so they go through the same sorting; a single unknown part
    // is enough for addUnknown.
    for (const auto& part : shown) FindExtent(part.get(), takeSurface, addPoints, addUnknown);
  }
}

static QOR3DBoundingSphere GetSphere(const QOR3DBoundingGP& surface) {
  return QORJoinBounds(surface.GetSphereCenter(), surface.GetSphereRadius(), surface.GetBoxCenter(),
                       surface.GetBoxDimensions());
}

void QORPrimitiveBox::Add(const QORGraphicPrimitive* gp) {
  // The radius in millimetres is dropped, so the box spans only the points themselves.
  const auto addPoints = [this](const float* points, int count, float) {
    AddBox(QORGetBoxAround(points, count));
  };
  const auto addUnknown = [this] {
    constexpr double Far = QORMathInfinite;
    AddBox({{-Far, -Far, -Far}, {Far, Far, Far}});
  };
  FindExtent(
      gp, [this](const QOR3DBoundingGP& surface) { AddSurface(surface); }, addPoints, addUnknown);
}

// Box dimensions are half lengths: a centre at 5 with a dimension of 2 gives 3 to 7.
void QORPrimitiveBox::AddSurface(const QOR3DBoundingGP& surface) {
  const QORMathPoint centre(surface.GetBoxCenter());
  const QORMathVector half(surface.GetBoxDimensions());
  AddBox({centre - half, centre + half});
}

// Each limit moves only outwards: 0 to 2 joined with 1 to 5 gives 0 to 5.
void QORPrimitiveBox::AddBox(const QORMathBox& box) {
  const QORMathPoint &low = _box.GetLowLimit(), &high = _box.GetHighLimit(), &min = box.GetLowLimit(),
                     &max = box.GetHighLimit();
  _box.SetLow({std::min(low.x, min.x), std::min(low.y, min.y), std::min(low.z, min.z)});
  _box.SetHigh({std::max(high.x, max.x), std::max(high.y, max.y), std::max(high.z, max.z)});
}

// Without limits to give, the sphere stays as it is.
void QORPrimitiveBox::GiveTo(QOR3DBoundingSphere& sphere) const {
  QORMathPoint min, max;
  if (SUCCEEDED(_box.GetLimits(min, max))) sphere.SetBox(min, max);
}

// Compares half the diagonal with the radius. A box of 6 by 8 by 0 has a half diagonal of 5: it is
// far smaller than a sphere of radius 7 (5 < 5.6), but not than one of radius 6 (5 > 4.8). A box
// without limits counts as far smaller.
bool QORPrimitiveBox::IsFarSmallerThan(const QOR3DBoundingSphere& sphere) const {
  // Spheres are a little larger than they need be.
  constexpr double FarSmaller = 0.8;
  QORMathPoint min, max;
  return FAILED(_box.GetLimits(min, max)) || min.DistanceTo(max) / 2 < FarSmaller * sphere.GetRadius();
}

// A primitive made of several parts may have added its known ones even when the answer is false.
bool QORPrimitiveBounds::AddIfKnown(const QORGraphicPrimitive* gp) {
  bool isKnown = true;
  const auto addSurface = [this](const QOR3DBoundingGP& surface) {
    _spheres.Add(GetSphere(surface));
    _box.AddSurface(surface);
  };
  const auto addPoints = [this](const float* points, int count, float radiusMM) {
    _spheres.Add(QORGetSphereAround(points, count, radiusMM));
    _box.AddBox(QORGetBoxAround(points, count));
  };
  FindExtent(gp, addSurface, addPoints, [&] { isKnown = false; });
  return isKnown;
}

void QORPrimitiveBounds::Add(const QORGraphicPrimitive* gp) {
  if (AddIfKnown(gp)) return;
  QOR3DBoundingSphere everywhere;
  everywhere.SetInfinite();
  _spheres.Add(everywhere);
}

void QORPrimitiveBounds::Add(const QOR3DBoundingSphere& sphere) {
  _spheres.Add(sphere);
  if (!sphere.HasVolume()) return;
  QORMathPoint min, max;
  sphere.GetBox(min, max);
  _box.AddBox({min, max});
}

QOR3DBoundingSphere QORPrimitiveBounds::Get() {
  QOR3DBoundingSphere sphere = _spheres.Get();
  _box.GiveTo(sphere);
  return sphere;
}

// The new radius goes in before the box, which is thus laid on the finished sphere.
QOR3DBoundingSphere QORPrimitiveBounds::Get(float radiusMM) {
  QOR3DBoundingSphere sphere = _spheres.Get();
  if (sphere.HasVolume()) sphere.SetExtent(sphere.GetCenter(), sphere.GetRadius(), radiusMM);
  _box.GiveTo(sphere);
  return sphere;
}

// A sphere that is much larger than its content keeps its room and gets no box. The same goes for
// empty content, whose box has no limits.
void QORGiveBox(QOR3DBoundingSphere& sphere, std::span<const QORGPSlot> content) {
  if (!sphere.HasVolume()) return;
  QORPrimitiveBox box;
  for (const QORGPSlot& slot : content) box.Add(slot.gp);
  if (!box.IsFarSmallerThan(sphere)) box.GiveTo(sphere);
}
