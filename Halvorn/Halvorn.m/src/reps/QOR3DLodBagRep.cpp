/*
 * Draws one of several forms of its content, depending on the view: its own children as level 0,
 * or one of the reps in _levels, which count from 1 when drawn and from 0 in the accessors.
 * AddLodRep keeps them sorted by rising sag, ChooseLevel has the render pick a number, and
 * DrawShading and DrawPath draw that level. A change in the number of levels is followed by
 * UpdateObservable.
 */
#include "reps/QOR3DLodBagRep.h"

#include <algorithm>
#include <vector>

#include "System/QORFatalError.h"
#include "base/QORSizeInBytes.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORRepCallbackManager.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRender.h"

QORImplementClass(QOR3DLodBagRep, QOR3DBagRep);

QOR3DLodBagRep::~QOR3DLodBagRep() {
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DLodBagRepDeleted,
                                                                             this);
}

QOR3DLodBagRep* QOR3DLodBagRep::CreateRep() {
  auto* const bag = new QOR3DLodBagRep;
  if (bag) bag->UpdateObservable();
  return bag;
}

void QOR3DLodBagRep::UpdateObservable() {
  VisSGObservableStatus::SetObservable(*this, GetLodRepCount() == 0);
}

void QOR3DLodBagRep::CheckIndex(unsigned iIndex) const {
  const unsigned _lodCount = GetLodRepCount();
  QORAssertFatal(iIndex < _lodCount);
}

void QOR3DLodBagRep::AddLodRep(QOR3DRep* ipRep, float sag) {
  QORAssertFatal(ipRep != NULL);
  // A rep that is a level already keeps its place and its old sag.
  if (std::ranges::count(_levels.GetReps(), ipRep)) return;
  // Goes past equal sags: with 0.1 and 0.5 in the list, 0.2 lands at index 1 and another 0.5 at
  // index 2.
  unsigned index = 0;
  while (index < GetLodRepCount() && !(_levels.GetSag(index) > sag)) ++index;
  _levels.Insert(index, ipRep, sag);
  UpdateObservable();
}

QOR3DRep* QOR3DLodBagRep::GetLodRep(unsigned index) const {
  CheckIndex(index);
  return _levels.GetRep(index);
}

float QOR3DLodBagRep::GetLodRepSag(unsigned index) const {
  CheckIndex(index);
  return _levels.GetSag(index);
}

void QOR3DLodBagRep::RemoveLodRep(unsigned index) {
  CheckIndex(index);
  _levels.Remove(index);
  UpdateObservable();
}

// A rep that is not among the levels is a fatal error.
void QOR3DLodBagRep::RemoveLodRep(const QOR3DRep& rep) {
  for (unsigned i = 0; i < GetLodRepCount(); ++i) {
    if (_levels.GetRep(i) == &rep) return RemoveLodRep(i);
  }
  QORAssertFatal(false);
}

void QOR3DLodBagRep::RemoveAllLodReps() {
  _levels.DestroyAll();
  UpdateObservable();
}

unsigned QOR3DLodBagRep::GetSizeInBytes(int mode) {
  size_t owned = 0;
  for (QOR3DRep* const rep : _levels.GetReps()) owned += mode == 2 || mode == 3 ? 0 : rep->GetSizeInBytes(1);
  // There is one sag more than there are levels. Three levels with pointers of 8 bytes take 4 + 3
  // * (4 + 8) = 40 bytes.
  return QORSizeInBytes(mode, sizeof(QOR3DLodBagRep),
                        sizeof(float) + GetLodRepCount() * (sizeof(float) + sizeof(void*)), owned,
                        [this](int m) { return QOR3DBagRep::GetSizeInBytes(m); });
}

bool QOR3DLodBagRep::AddContent(QORContent content, QORSphereAroundAll& all) {
  bool hasHidden = QOR3DBagRep::AddContent(content, all);
  // The |= visits the later levels even after a hidden one was found, so their bounds are not left
  // out.
  for (QOR3DRep* const level : _levels.GetReps()) hasHidden |= level && AddBoundsOf(*level, content, all);
  return hasHidden;
}

// Errors of the levels grow with the matrix, which the render doesn't have yet.
unsigned QOR3DLodBagRep::ChooseLevel(QORRender& render) {
  const size_t count = GetLodRepCount() + 1;
  const float* sags = _levels.GetSags();
  std::vector<float> scaled;
  // With a scaling of 2, a sag of 0.1 counts as 0.2. The vector lives outside this block because
  // sags points into it until the render has answered.
  if (const double scaling = _matrix ? _matrix->GetScaling() : 1; scaling != 1) {
    for (size_t i = 0; i < count; ++i) scaled.push_back(static_cast<float>(sags[i] * scaling));
    sags = scaled.data();
  }
  return static_cast<unsigned>(
      std::max(render.Get3DLODNumber(GetBoundsFor(render), static_cast<int>(count), sags), 0));
}

void QOR3DLodBagRep::DrawMoved(QORRender& render, auto draw) {
  const bool isMoved = _matrix && !_matrix->IsIdentity();
  // If this gives null, nothing is drawn and nothing is popped.
  QORRender* const target = isMoved ? render.PushMatrix(*_matrix) : &render;
  if (target) draw(*target);
  if (target && isMoved) render.PopMatrix(target);
}

void QOR3DLodBagRep::DrawShading(QORRender& render, int inside) {
  const unsigned level = ChooseLevel(render);
  if (level == 0) return QOR3DBagRep::DrawShading(render, inside);
  DrawMoved(render, [&](QORRender& target) { _levels.Draw(level - 1, target, inside); });
}

void QOR3DLodBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  const bool isLevelNext = _levels.IsNextOn(path);
  if (IsFiltered() || IsHiddenFromPaths(render) || (!isLevelNext && !QORIsPathIntact(*this, path))) return;
  // The view picks the level, not the path, so a path into one level may be drawn with another.
  if (const unsigned level = ChooseLevel(render)) {
    return _levels.EnterOnPath(render, inside, [&] {
      DrawMoved(render, [&](QORRender& target) { _levels.DrawPath(level - 1, target, inside, path); });
    });
  }
  if (!isLevelNext) return QOR3DBagRep::DrawPath(render, inside, path);
  // The path leads into a level, but the bag's own children are due, so a path that selects all of
  // them takes its place.
  QORRepPath whole = QORSelectAllHere(path);
  QOR3DBagRep::DrawPath(render, inside, whole);
}

void QOR3DLodBagRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  _levels.Stream(streamer);
}

void QOR3DLodBagRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  _levels.UnStream(streamer);
  // The number of levels is known only now.
  UpdateObservable();
}
