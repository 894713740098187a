#include "graph/QORDrawOnPath.h"

#include "graph/QORBagChildren.h"

static bool IsChild(QORRep& bag, const QORRep& rep) {
  const list<QORRep>* const children = bag.GetChildren();
  if (children && children->Size() < rep.GetNbParents()) return children->HasUnique(&rep);
  for (int i = 0; const QORRep* const parent = rep.GetRepParents(i); ++i)
    if (parent == &bag) return true;
  return false;
}

// A host may leave out bags that add nothing.
bool QORIsPathIntact(QORRep& bag, const QORRepPath& path) {
  if (QORIsEndOfPath(path)) return true;
  const QORRep* const next = path[path.GetCursorPosition() + 1];
  return next && (IsChild(bag, *next) || QORBagChildren::IsBelow(*next, bag));
}
