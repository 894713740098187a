#pragma once

#include <vector>

#include "System/QORExport.h"
#include "System/QORHolder.h"

class QOR4x4Matrix;
class QORGraphicPrimitive;
class QORVizPrimitive;
class QORVizVertexBuffer;
class VisPrimitive;

// New graphic primitives that show the same as something else, for those who know only them.

// Of a packed face, edge, line or marker; an edge becomes a line. The buffer is for those that have none of
// their own. Null for another kind, and for a vertex that isn't there.
QOR_EXPORT QORHolder<QORGraphicPrimitive> QORMakePrimitive(QORVizPrimitive& packed,
                                                           QORVizVertexBuffer* buffer);
// Of the render engine: one for all triangles, one for all lines and one for all points, as far as there are
// any in memory.
QOR_EXPORT std::vector<QORHolder<QORGraphicPrimitive>> QORMakePrimitives(const VisPrimitive& primitive);
// The line that an arc shows, or one with indices; null for all others, and for an arc that keeps its size on
// the screen.
QOR_EXPORT QORHolder<QORGraphicPrimitive> QORMakeLine(const QORGraphicPrimitive& gp);
// Of a face, line or marker in another place; null for other kinds. Triangles turn as before, also in a
// mirror.
QOR_EXPORT QORHolder<QORGraphicPrimitive> QORMakeMoved(const QORGraphicPrimitive& gp,
                                                       const QOR4x4Matrix& matrix);
