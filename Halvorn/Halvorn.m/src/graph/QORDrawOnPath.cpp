/*
 * Leads drawing and selection down a path whose reps may have gone or moved since. Each step takes
 * the entry after the path's cursor and looks for the child that leads there.
 */
#include "graph/QORDrawOnPath.h"

#include "graph/QORBagChildren.h"
#include "render/QORRepRender.h"

QORRepPath QORSelectAllHere(const QORRepPath& path) {
  QORRepPath all(path);
  all.Empty();
  all.SetSubElementList({});
  return all;
}

// Null once that rep is gone, or hangs elsewhere.
static QORRep* FindBranch(QORRep& bag, QORRep* next) {
  if (!next || QORBagChildren::IsChildOf(*next, bag)) return next;
  return QORBagChildren::FindBranch(bag, *next);
}

bool QORIsPathIntact(QORRep& bag, const QORRepPath& path) {
  return QORIsEndOfPath(path) || FindBranch(bag, path[path.GetCursorPosition() + 1]);
}

QORRep* QORFollowPath(QORRep& bag, QORRepPath& path) {
  if (QORIsEndOfPath(path)) return nullptr;
  QORRep* const next = path[path.GetCursorPosition() + 1];
  QORRep* const branch = FindBranch(bag, next);
  // Only a branch that is the next entry itself moves the path on; a bag that the path leaves out
  // doesn't, so the next level searches for the same entry.
  return branch == next ? path.NextChildRep() : branch;
}

// For a path A, C where C hangs in B and B in A, the inner loop gives A, B.
std::vector<QORRep*> QORListBagsOnPath(const QORRepPath& path) {
  std::vector<QORRep*> bags;
  for (int i = 0; i + 1 < path.Size(); ++i) {
    QORRep* const next = path[i + 1];
    QORRep* bag = path[i];
    do {
      bags.push_back(bag);
      bag = bag ? FindBranch(*bag, next) : nullptr;
    } while (bag && bag != next);
  }
  return bags;
}

void QORDrawOnPath(QORRep& rep, QORRender& render, int inside, QORRepPath& path) {
  if (render.IsTraverseDrawPath() && QORIsEndOfPath(path)) return rep.Draw(render, inside);
  // Not every rep enters the render on its way.
  const bool keepsSize = !rep.IsWorldScalable() && render.IsCurrentWorldScaled();
  if (keepsSize) static_cast<QORRepRender&>(render).SuspendWorldScale(true);
  rep.DrawPath(render, inside, path);
  if (keepsSize) static_cast<QORRepRender&>(render).SuspendWorldScale(false);
}
