#pragma once

#include "System/QORExport.h"
#include "render/VizPrimitiveCacheBehavior.h"

class QOR3DCanonicalRep;
class QORRender;
class QORRepPath;

// Hands a render the edges and faces of a shape that its view mode asks for, or the sub-elements of a path,
// which may be null.
QOR_EXPORT void Draw3DCanonicalRepDefault(QORRender& render, QOR3DCanonicalRep& rep, const QORRepPath* path,
                                          VizPrimitiveCacheBehavior behavior);
