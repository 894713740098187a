#pragma once

#include "iterators/QORVizBodyIterator.h"

class QOR3DGeomRep;
class QORVizVertexBufferRep;

// The library's own bodies.
QORVizBodyIterator* CreateBody(QOR3DGeomRep& rep);
QORVizBodyIterator* CreateBody(QORVizVertexBufferRep& rep);
