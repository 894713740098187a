/*
 * Keeps a segment as a line primitive of two points, with bounds to match. BuildLine makes both
 * from the end points, and Get reads the points back from the primitive, as the rep has no copy of
 * them.
 */
#include "reps/QOR3DLineRep.h"

#include <algorithm>

#include "graph/QORRepCallbackManager.h"
#include "primitives/QOR3DLineGP.h"
#include "render/QORRender.h"

QORImplementClass(QOR3DLineRep, QOR3DRep);

QOR3DLineRep::QOR3DLineRep(const QORMathPointf& first, const QORMathPointf& second,
                           QORModelIdentificator& identificator, QORVisuController* controller)
    : QOR3DLeafRep(identificator, controller) {
  BuildLine(first, second);
}

// Runs before the base destructor, so _gp is still there during the callbacks.
QOR3DLineRep::~QOR3DLineRep() {
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DLineRepDeleted,
                                                                             this);
}

// The points are local, so the primitive must copy them. From (0, 0, 0) to (4, 0, 0) the sphere
// has centre (2, 0, 0) and radius 2. Bounds are set before ReplacePrimitive, whose observers may
// ask for them.
void QOR3DLineRep::BuildLine(const QORMathPointf& first, const QORMathPointf& second) {
  const QORMathPointf points[] = {first, second};
  auto* const line = new QOR3DLineGP(&points[0].x, 2, QORCopyPoints, QORLineSegments);
  QOR3DBoundingSphere sphere(first + (second - first) * 0.5f, first.DistanceTo(second) / 2);
  if (line && line->GetTessStatus(1) == TessInfinite) sphere.SetInfinite();
  SetBoundingElement(sphere);
  ReplacePrimitive(line);
}

// Null changes nothing.
void QOR3DLineRep::Modify(const float points[6]) {
  if (points) BuildLine(QORMathPointf(points), QORMathPointf(points + 3));
}

void QOR3DLineRep::Get(float points[6]) const {
  const float* own = nullptr;
  int count = 0, kind;
  if (_gp) static_cast<const QOR3DLineGP*>(_gp)->GetReadOnly(&own, &count, &kind);
  own&& count == 2 ? std::copy_n(own, 6, points) : std::fill_n(points, 6, 0.f);
}

void QOR3DLineRep::Get(QORMathPointf& first, QORMathPointf& second) const {
  float points[6];
  Get(points);
  first = QORMathPointf(points), second = QORMathPointf(points + 3);
}

void QOR3DLineRep::DrawShading(QORRender& render, int inside) {
  if (render.ViewMode(~0)) DrawPrimitive(render, inside);
}

void QOR3DLineRep::UnStream(QORStreamer& streamer) {
  ReadRecord(streamer, QOR3DLineGP::MetaObject());
}
