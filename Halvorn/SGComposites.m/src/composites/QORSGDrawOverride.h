#pragma once

#include "graph/QORRep.h"

class QORRender;
class QORRepPath;

namespace QORSGDrawOverride {
QOR_EXPORT bool DrawsShading(QORRep& rep, QORRender& render, int inside, int* decision);
QOR_EXPORT bool DrawsPath(QORRep& rep, QORRender& render, int inside, QORRepPath& path);
}  // namespace QORSGDrawOverride

// Whether a composite draws in place of the rep; then the rep has nothing more to do. Every rep asks when it
// is drawn, and most have no composite that cares. `decision` keeps the answer of IsOkToDraw for the caller,
// -1 while nobody asked; it may be null.
inline bool QORSGDrawShadingOverride(QORRep* rep, QORRender* render, int inside, int* decision) {
  return rep && rep->GetCompositeRing() && QORSGDrawOverride::DrawsShading(*rep, *render, inside, decision);
}
inline bool QORSGDrawPathOverride(QORRep* rep, QORRender* render, int inside, QORRepPath& path) {
  return rep && rep->GetCompositeRing() && QORSGDrawOverride::DrawsPath(*rep, *render, inside, path);
}
