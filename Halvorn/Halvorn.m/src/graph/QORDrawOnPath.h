#pragma once

#include <vector>

#include "graph/QORRep.h"
#include "graph/QORRepPath.h"
#include "graph/QORVizElementType.h"
#include "render/QORRender.h"

inline bool QORIsEndOfPath(const QORRepPath& path) {
  return path.GetCursorPosition() + 1 >= path.Size();
}

// Whether a path ends at the bag that it has led to, or goes on to something below it. What was selected may
// have been destroyed since, or be elsewhere.
bool QORIsPathIntact(QORRep& bag, const QORRepPath& path);
// The child of the bag that an intact path goes on through, or null where it ends. A path may leave out bags,
// also since what it leads to has come to hang deeper: they place it like any others.
QORRep* QORFollowPath(QORRep& bag, QORRepPath& path);
// All above the end of a path, from the top down; null for those that are gone.
std::vector<QORRep*> QORListBagsOnPath(const QORRepPath& path);
// The same selection, but of all that the rep has which the path has led to.
QORRepPath QORSelectAllHere(const QORRepPath& path);

// Draws the rep that a path has just led to: as a highlight, or for renders that pick along paths, where the
// path ends, as in any other pick.
void QORDrawOnPath(QORRep& rep, QORRender& render, int inside, QORRepPath& path);

// What is highlighted lies over everything. While this lives, the parts of a 3D rep hide each other as ever.
class QORDepthOnPath {
 public:
  QORDepthOnPath(QORRender& render, QORRep& rep, const QORRepPath& path)
      : _render(rep.IsA3DRep() ? &render : nullptr) {
    if (!_render) return;
    if (path.GetFurtive())
      render.InheritElementType(QORVizFurtiveEdges, 1);
    else
      render.InheritElementType(QORVizElementTypeCount, 0);
  }
  QORDepthOnPath(const QORDepthOnPath&) = delete;
  QORDepthOnPath& operator=(const QORDepthOnPath&) = delete;
  ~QORDepthOnPath() {
    if (_render) _render->InheritElementType(QORVizElementTypeCount, 1);
  }

 private:
  QORRender* const _render;
};
