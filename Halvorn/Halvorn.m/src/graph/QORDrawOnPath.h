#pragma once

#include "graph/QORRep.h"
#include "graph/QORRepPath.h"
#include "render/QORRender.h"

// Draws the rep that a path has just led to: as a highlight, or for renders that pick along paths, where the
// path ends, as in any other pick.
inline void QORDrawOnPath(QORRep& rep, QORRender& render, int inside, QORRepPath& path) {
  const bool isLast = !path[path.GetCursorPosition() + 1];
  if (isLast && render.IsTraverseDrawPath())
    rep.Draw(render, inside);
  else
    rep.DrawPath(render, inside, path);
}
