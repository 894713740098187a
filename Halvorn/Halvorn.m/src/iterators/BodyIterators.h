#pragma once

#include "iterators/QORVizBodyIterator.h"

class QOR3DGeomRep;
class QORVizUV3DRep;
class QORVizVertexBufferRep;

// The library's own bodies.
QORVizBodyIterator* CreateBody(QOR3DGeomRep& rep);
QORVizBodyIterator* CreateBody(QORVizVertexBufferRep& rep);
// Refined anew; null when that fails.
QORVizBodyIterator* CreateRefinedBody(QORVizUV3DRep& rep, float sag);
