#pragma once

#include "iterators/QORVizBodyIterator.h"

class QORSurfacicRep;
class QORVizVertexBufferRep;

// The library's own bodies.
QORVizBodyIterator* CreateBody(QORSurfacicRep& rep);
QORVizBodyIterator* CreateBody(QORVizVertexBufferRep& rep);
