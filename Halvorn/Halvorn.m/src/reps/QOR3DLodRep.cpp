/*
 * Holds several reps of one object and draws one of them per render, chosen from the bounds of the
 * rep and the sags in _levels. DrawShading and DrawPath both choose through ChooseLevel, so that a
 * render finds the same level by either way, while child iteration and geometry listing go to
 * level 0.
 */
#include "reps/QOR3DLodRep.h"

#include <algorithm>

#include "graph/QORBagChildren.h"
#include "graph/QORRepCallbackManager.h"
#include "render/QORRender.h"
#include "reps/QORRepGeometry.h"

QORImplementClass(QOR3DLodRep, QOR3DRep);

QOR3DLodRep::~QOR3DLodRep() {
  // Sent while _levels still exists, since members are destroyed only after this body.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DLodRepDeleted,
                                                                             this);
}

int QOR3DLodRep::AddLod(QOR3DRep* rep, float sag) {
  if (!rep || rep == this || std::ranges::count(_levels.GetReps(), rep)) return -1;
  // Goes to the end whatever its sag: with two levels held, the new one gets index 2. The order
  // from fine to coarse is thus the caller's to keep.
  _levels.Insert(NbLods(), rep, sag);
  return static_cast<int>(NbLods() - 1);
}

void QOR3DLodRep::SuppressLod(unsigned index) {
  if (GetLod(index)) _levels.Remove(index)->Destroy();
}

void QOR3DLodRep::ComputeBoundingElement(int show) {
  ComputeForEachContent(GetSphere(), !(show & 1), [this](QORContent content) {
    ResetBoundingElement();
    QOR3DRep::ComputeBoundingElement(1);
    QORSphereAroundAll all;
    bool hasHidden = false;
    // The |= evaluates its right side even when hasHidden is already true, so every level adds its
    // bounds; a short-circuiting || would leave out those after the first hidden one.
    for (QOR3DRep* const level : _levels.GetReps()) hasHidden |= level && AddBoundsOf(*level, content, all);
    AddBoundingElement(all.Get());
    GetSphere().SetValid();
    return hasHidden;
  });
}

unsigned QOR3DLodRep::ChooseLevel(QORRender& render) {
  // The sag of level 0 is passed over: with three levels the render gets the count 3 and a pointer
  // to the sag of level 1.
  return static_cast<unsigned>(
      render.Get3DLODNumber(GetBoundsFor(render), static_cast<int>(NbLods()), _levels.GetSags() + 1));
}

void QOR3DLodRep::DrawShading(QORRender& render, int inside) {
  int wholeInside = inside;
  // OkToDraw works on a copy, so that what it finds for the whole rep does not reach the level,
  // which is drawn with the caller's value.
  if (NbLods() != 0 && OkToDraw(render, &wholeInside)) _levels.Draw(ChooseLevel(render), render, inside);
}

void QOR3DLodRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (NbLods() == 0 || IsFiltered()) return;
  _levels.EnterOnPath(render, inside, [&] { _levels.DrawPath(ChooseLevel(render), render, inside, path); });
}

HRESULT QOR3DLodRep::StartIterationOnChildren(void*& iterator) {
  return QORBagChildren::StartIteration(GetLod(0), iterator);
}
HRESULT QOR3DLodRep::GetNextChild(void*& iterator, QORRep*& child) {
  return QORBagChildren::GetNext(iterator, child);
}

void QOR3DLodRep::ListGeometry(QORRepGeometry& geometry) {
  if (QOR3DRep* const finest = GetLod(0)) geometry.AddTree(*finest);
}

void QOR3DLodRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  _levels.Stream(streamer);
}

void QOR3DLodRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  _levels.UnStream(streamer);
}
