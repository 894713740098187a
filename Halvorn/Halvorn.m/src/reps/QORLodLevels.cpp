/*
 * Keeps the reps and their sags in two vectors and draws one level by its index. Insert and Remove
 * keep the vectors in step, with the sag of rep i at i + 1, and tell the holder and the structure
 * revision. Draw and DrawPath share Enter. UnStream leaves null slots, which the other methods
 * must bear until they are filled.
 */
#include "reps/QORLodLevels.h"

#include <algorithm>

#include "graph/QORBagNesting.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORInsideHidden.h"
#include "graph/QORRepChange.h"
#include "render/QORRender.h"
#include "reps/QOR3DRep.h"
#include "stream/QORStreamer.h"

namespace {

// The nesting object lives until the draw ends, so that levels within levels count towards the
// limit.
void Enter(QOR3DRep* level, QORRender& render, auto draw) {
  const QORBagNesting nesting;
  if (!level || nesting.IsTooDeep()) return;
  render.PushReference();
  draw(*level);
  render.PopReference();
}

}  // namespace

// The index may be at most the count. With sags {0, 1, 4}, inserting 2 at index 1 gives {0, 1, 2,
// 4}.
void QORLodLevels::Insert(unsigned index, QOR3DRep* rep, float sag) {
  _reps.insert(_reps.begin() + index, rep);
  _sags.insert(_sags.begin() + index + 1, sag);
  rep->SetHolder(&_holder);
  QORTellChange(_holder, QORChange::Size);
  QORGraphRevision::Structure.Change();
}

// The index must be below the count. The caller owns the result, which is null for an unfilled
// slot.
QOR3DRep* QORLodLevels::Remove(unsigned index) {
  QOR3DRep* const rep = _reps[index];
  _reps.erase(_reps.begin() + index);
  _sags.erase(_sags.begin() + index + 1);
  if (rep) rep->SetHolder(nullptr);
  QORTellChange(_holder, QORChange::Size);
  QORGraphRevision::Structure.Change();
  return rep;
}

void QORLodLevels::DestroyAll() {
  // From the end, so that nothing has to shift.
  while (!_reps.empty()) {
    if (QOR3DRep* const rep = Remove(GetCount() - 1)) rep->Destroy();
  }
}

void QORLodLevels::Draw(unsigned index, QORRender& render, int inside) const {
  Enter(GetRep(index), render, [&](QOR3DRep& level) { level.Draw(render, inside); });
}

bool QORLodLevels::IsNextOn(const QORRepPath& path) const {
  // Looks ahead without moving the cursor.
  const QORRep* const next = path[path.GetCursorPosition() + 1];
  return next && std::find(_reps.begin(), _reps.end(), next) != _reps.end();
}

void QORLodLevels::DrawPath(unsigned index, QORRender& render, int inside, QORRepPath& path) const {
  Enter(GetRep(index), render, [&](QOR3DRep& level) {
    if (IsNextOn(path) && path.NextChildRep() == &level) return QORDrawOnPath(level, render, inside, path);
    QORRepPath whole = QORSelectAllHere(path);
    QORDrawOnPath(level, render, inside, whole);
  });
}

void QORLodLevels::EnterOnPath(QORRender& render, int inside, const std::function<void()>& draw) const {
  const QORInsideHidden marker(render, _holder.IsHidden() && !render.IsShowSpace());
  void* context = nullptr;
  if (render.DrawRepresentation(_holder, inside, context)) draw();
  // Also when the draw was refused.
  render.EndDrawRepresentation(_holder, context);
}

void QORLodLevels::CheckTextureCoordinates() const {
  for (QOR3DRep* const level : _reps)
    if (level) _holder.CheckTextureCoordinatesOf(*level);
}

void QORLodLevels::Stream(QORStreamer& streamer) const {
  streamer.WriteUInt(GetCount());
  streamer.WriteFloat(_sags.data() + 1, static_cast<int>(GetCount()));
}

void QORLodLevels::UnStream(QORStreamer& streamer) {
  DestroyAll();
  unsigned count;
  streamer.ReadUInt(count);
  // A refused count leaves no levels, only the leading 0.
  if (!streamer.CheckCount(count, sizeof(float))) return;
  _sags.resize(count + 1);  // first: there are never fewer of them
  _reps.resize(count);
  streamer.ReadFloat(_sags.data() + 1, static_cast<int>(count));
}
