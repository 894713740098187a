#pragma once

#include "System/QORExport.h"
#include "System/list.h"

class QORVizPrimitive;
class QORVizUV3DRep;

// A body of copies of some of the faces, with the edges between and around them, their materials and vertices
// of its own. It looks as those faces do in their body, which stays as it is. Null when none of the cells is
// one of its faces, and for indices outside the vertex buffer.
QOR_EXPORT QORVizUV3DRep* ExtractCells(QORVizUV3DRep* rep, QORVizPtrList<QORVizPrimitive>* cells);
