/*
 * Shows a set of points through a single marker primitive that owns a copy of them. Build makes it
 * and sets the bounds; a change of symbol replaces the whole primitive.
 */
#include "reps/QOR3DCloudOfPointsRep.h"

#include <limits>

#include "geometry/CreateBoundingSphere.h"
#include "primitives/QOR3DMarkerGP.h"

QORImplementClass(QOR3DCloudOfPointsRep, QOR3DRep);

QOR3DCloudOfPointsRep::QOR3DCloudOfPointsRep(const float* points, int count, QORSymbolType symbol,
                                             QORModelIdentificator& identificator, void* unused)
    : QOR3DLeafRep(identificator, unused) {
  Build(points, count, symbol);
}

QOR3DCloudOfPointsRep::~QOR3DCloudOfPointsRep() = default;

void QOR3DCloudOfPointsRep::Build(const float* points, int count, QORSymbolType symbol) {
  // The limit keeps three floats per point within an int: at most 715827882 points. Refused input
  // leaves the rep without a primitive, which the other methods here accept.
  if (!points || count <= 0 || count > std::numeric_limits<int>::max() / 3) return;
  _gp = new QOR3DMarkerGP(points, count, symbol, QORCopyPoints);
  SetBoundingElement(QORGetSphereAround(points, count));
}

void QOR3DCloudOfPointsRep::SetSymbolType(QORSymbolType symbol) {
  if (!_gp) return;
  const float* points;
  int count;
  QORSymbolType old;
  static_cast<const QOR3DMarkerGP*>(_gp)->GetReadOnly(&points, &count, &old);
  // The points still belong to the old primitive, so they must be copied before it is replaced.
  ReplacePrimitive(new QOR3DMarkerGP(points, count, symbol, QORCopyPoints));
}

void QOR3DCloudOfPointsRep::DrawShading(QORRender& render, int inside) {
  if (!_gp || !OkToDraw(render, &inside)) return;
  // Detail culling is asked only if the rep isn't wholly inside and the render has a clipping box.
  if (inside || !QORHasClippingBox(render) || _gp->DetailCulling(&render)) _gp->Draw(render);
}

void QOR3DCloudOfPointsRep::UnStream(QORStreamer& streamer) {
  ReadRecord(streamer, QOR3DMarkerGP::MetaObject());
}
