/*
 * Draws a counted path once more through a render, and serves reps that stand for another place in
 * the graph. Replay walks the shared path from its top, marks what a culling render records
 * meanwhile, and then puts the sprites back. It moves the path's cursor, so the caller holds Lock
 * around it. GetRest cuts a new path from the held one, and DrawInheriting wraps a rep's own
 * drawing in an imposed look.
 */
#include "graph/QORReplayedPath.h"

#include <utility>

#include "culling/QORCullingRender.h"
#include "culling/QORPrimitivesScope.h"
#include "graph/QORBackgroundLook.h"
#include "graph/QORDrawOnPath.h"

QORReplayedPath::QORReplayedPath(QORRepPath* path) : _path(path) {
  if (path) path->AddRef();
}

QORReplayedPath::QORReplayedPath(const QORReplayedPath& source)
    : _path(source.Share()), _isInvalid(source._isInvalid) {}

QORReplayedPath& QORReplayedPath::operator=(const QORReplayedPath& source) {
  // Share takes the new reference before the former one is released, so assigning an object to
  // itself can't end the path.
  if (QORRepPath* const former = std::exchange(_path, source.Share())) former->Release();
  _isInvalid = source._isInvalid;
  return *this;
}

QORReplayedPath::~QORReplayedPath() {
  if (_path) _path->Release();
}

QORRepPath* QORReplayedPath::Share() const {
  if (_path) _path->AddRef();
  return _path;
}

QORRepPath& QORReplayedPath::GetOrEmpty() const {
  // Made at the first call and not deleted. Since it is shared, adding reps to it would show up
  // for others without a path.
  static QORRepPath* const empty = new QORRepPath;
  return _path ? *_path : *empty;
}

QORHolder<QORRepPath> QORReplayedPath::GetRest(int first, QORRep* bag) const {
  const QORRepPath& whole = GetOrEmpty();
  QORHolder<QORRepPath> rest(new QORRepPath(whole.GetViewpoint()));
  if (bag) rest->AddRep(*bag, 1);
  // Dead reps are left out, so the rest can be shorter than expected. With five living reps, first
  // = 2 and a bag, it has four: the bag and reps 2, 3 and 4.
  for (int i = first; i < whole.Size(); ++i)
    if (whole[i]) rest->AddRep(*whole[i], 1);
  rest->SetSubElementList(whole.GetSubElementList());
  rest->SetFurtive(whole.GetFurtive());
  return rest;
}

std::unique_lock<std::recursive_mutex> QORReplayedPath::Lock() {
  // Recursive, because drawing one path may reach a rep that replays another on the same thread.
  static auto* const mutex = new std::recursive_mutex;
  return std::unique_lock(*mutex);
}

void QORReplayedPath::Replay(QORRender& render, QORShownOnPath how) {
  // The path may lead to a bag that holds the rep itself.
  if (std::exchange(_isUnderWay, true)) return;
  // Resets the flag however the function is left, also by an exception; otherwise this object
  // would not draw again.
  const struct Ending {
    bool& isUnderWay;
    ~Ending() { isUnderWay = false; }
  } ending{_isUnderWay};
  const QORPrimitivesScope primitives(render);  // highlights have one look on all roads
  const int sprites = render.AreSpritesActivated();
  render.ActivateSprites(0);
  auto* const recorder = dynamic_cast<QORCullingRender*>(&render);
  const int elements = _path->HasSubElement() ? QORElementsOnPath : 0;
  // The bit for elements joins the way of showing: QOROnPath with sub-elements gives 1 | 4 = 5.
  if (recorder) recorder->SetShownOnPath(static_cast<QORShownOnPath>(how | elements));
  _path->InitToTopRep();
  if (QORRep* const top = _path->NextElement()) QORDrawOnPath(*top, render, 0, *_path);
  if (recorder) recorder->SetShownOnPath(QORNotOnPath);
  render.ActivateSprites(sprites);
}

unsigned QORReplayedPath::GetInheritance(const QORRep& rep) {
  return QORImposedLook::GetKinds(rep.GetInheritanceMode(), rep.GetRepGAS());
}

void QORReplayedPath::DrawInheriting(QORRep& rep, QORRender& render, int inside, unsigned inheritance,
                                     const QORGraphicAttributeSet& look) {
  const QORBackgroundLook background(render, rep);
  if (inheritance == 0) {
    rep.DrawShading(render, inside);
  } else if (rep.IsOkToDraw(render, inside)) {
    // Imposed once the rep is known to be drawn, and ended below with the same look and kinds, so
    // that it doesn't reach what is drawn next.
    render.InheritAttributes(&look, static_cast<int>(inheritance));
    rep.DrawShading(render, inside);
    render.InheritAttributes(&look, QOREndInheritance(static_cast<int>(inheritance)));
  }
}
