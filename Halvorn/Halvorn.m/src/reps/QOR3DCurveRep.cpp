/*
 * Holds a curve as levels of detail in two parallel arrays, where entry i of one is the polyline
 * and entry i of the other its sag. AddWireframeLOD is the only way in, for callers as for
 * UnStream, and keeps both arrays the same length. DrawShading lets the render choose a level by
 * these sags and draws just that one.
 */
#include "reps/QOR3DCurveRep.h"

#include <algorithm>
#include <utility>

#include "System/QORNewOrThrow.h"
#include "geometry/CreateBoundingSphere.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "graph/sVolatilGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QORRepGeometry.h"
#include "shapes/QORShapeDrawing.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DCurveRep, QOR3DRep);

// In old streams it is a line.
static QOR3DPolylineGP* ReadPolyline(QORStreamer& streamer) {
  auto* const line = QORPrimitiveStream::ReadOptional<QOR3DLineGP>(streamer);
  // Null also takes this way out, so an absent polyline stays null.
  if (!line || dynamic_cast<QOR3DPolylineGP*>(line)) return static_cast<QOR3DPolylineGP*>(line);
  const float* points;
  int count, kind;
  line->GetReadOnly(&points, &count, &kind);
  // The points belong to the line, so they are copied before it is released.
  auto* const polyline = QORNewOrThrow<QOR3DPolylineGP>(points, count, QORCopyPoints);
  polyline->SetZRWId(line->GetZRWId());
  line->Release();
  return polyline;
}

static QOR3DBoundingSphere GetSphereAround(const QOR3DPolylineGP& polyline) {
  const float* points;
  int count, kind;
  polyline.GetReadOnly(&points, &count, &kind);
  return QORGetSphereAround(points, count);
}

QOR3DCurveRep::~QOR3DCurveRep() {
  // Sent before the polylines are destroyed, so that receivers can still read them.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DCurveRepDeleted,
                                                                             this);
  std::ranges::for_each(_polylines, QORGraphicPrimitive::Destroy);
}

void QOR3DCurveRep::AddWireframeLOD(int index, QOR3DPolylineGP* polyline, float sag) {
  if (!polyline || index < 0) return;
  // Decided before the old polyline goes, since its sphere is compared. Bounds that differ from
  // those of level 0 were set by someone else and are kept.
  const bool hasOwnBounds =
      GetBoundingElement().IsEmpty() ||
      (index == 0 && HasLevel(0) && GetBoundingElement() == GetSphereAround(*_polylines[0]));
  if (HasLevel(index)) {
    // Giving a level the polyline it already has must not destroy it; then only the sag changes.
    if (_polylines[index] != polyline)
      QORGraphicPrimitive::Destroy(std::exchange(_polylines[index], polyline));
    _sags[index] = sag;
  } else {
    // An index past the end isn't kept: with two levels, index 7 becomes level 2.
    _polylines.push_back(polyline);
    _sags.push_back(sag);
  }
  // A copy, because the bounds are set again after the change was told.
  const QOR3DBoundingSphere bounds = hasOwnBounds ? GetSphereAround(*polyline) : GetBoundingElement();
  QORTellChange(*this, QORChange::Shape);
  SetBoundingElement(bounds);  // also those of a host, whatever they hold
}

void QOR3DCurveRep::GetWireframeLOD(int index, QOR3DPolylineGP*& polyline, float& sag) const {
  polyline = HasLevel(index) ? _polylines[index] : nullptr;
  sag = HasLevel(index) ? _sags[index] : 0;
}

QORGraphicPrimitive* QOR3DCurveRep::GetGeomElement(int index) {
  return HasLevel(index) ? _polylines[index] : nullptr;
}

int QOR3DCurveRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  const auto found = std::find(_polylines.begin(), _polylines.end(), gp);
  return found == _polylines.end() ? -1 : static_cast<int>(found - _polylines.begin());
}

void QOR3DCurveRep::ListGeometry(QORRepGeometry& geometry) {
  geometry.Add(QORHold(GetGeomElement(0)), GetRepGAS());
}

void QOR3DCurveRep::DropDerived(bool isOtherShape) {
  QOR3DRep::DropDerived(isOtherShape);
  if (isOtherShape && HasLevel(0)) QORFollowPoints(*this, _polylines[0]);
}

void QOR3DCurveRep::DrawShading(QORRender& render, int) {
  const QOR3DBoundingSphere& sphere = GetBoundingElement();
  if (_polylines.empty() || !render.ViewMode(~0) || !render.IsDrawable(GetRepGAS(), sphere, *this, nullptr))
    return;
  const int level = render.Get3DLODNumber(sphere, GetNbWireframeLODs(), _sags.data());
  // The render's answer is checked, as it may name no level.
  if (!HasLevel(level) || QORIsClippedAway(render, sphere, *_polylines[level])) return;
  // A global flag that is up only while this primitive draws.
  sVolatilGP = 1;
  _polylines[level]->Draw(render);
  sVolatilGP = 0;
}

void QOR3DCurveRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  streamer.WriteInt(GetNbWireframeLODs());
  for (int i = 0; HasLevel(i); ++i) {
    streamer.WriteFloat(_sags[i]);
    QORPrimitiveStream::WriteOptional(streamer, _polylines[i]);
  }
}

void QOR3DCurveRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  int count;
  streamer.ReadInt(count);
  // Each level takes at least the float of its sag, which is the size the count is checked
  // against.
  streamer.CheckCount(count, sizeof(float));
  for (int i = 0; i < count && !streamer.IsCorrupted(); ++i) {
    float sag;
    streamer.ReadFloat(sag);
    // A null polyline is ignored, and later levels move down: if the first is null, the second is
    // appended as level 0.
    AddWireframeLOD(i, ReadPolyline(streamer), sag);
  }
}
