#include "graph/QORDrawOnPath.h"

#include "graph/QORBagChildren.h"

QORRepPath QORSelectAllHere(const QORRepPath& path) {
  QORRepPath all(path);
  all.Empty();
  all.SetSubElementList({});
  return all;
}

// A host may leave out bags that add nothing.
bool QORIsPathIntact(QORRep& bag, const QORRepPath& path) {
  if (QORIsEndOfPath(path)) return true;
  const QORRep* const next = path[path.GetCursorPosition() + 1];
  return next && (QORBagChildren::IsChildOf(*next, bag) || QORBagChildren::IsBelow(*next, bag));
}
