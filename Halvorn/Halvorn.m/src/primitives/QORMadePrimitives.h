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

// Whether readers of geometry know its kind: surfaces, edges, lines and markers in space.
QOR_EXPORT bool QORIsReadable(const QORGraphicPrimitive& gp);
// What a primitive of any other kind shows, caught from its Draw: a surface, a line and a marker, as far as
// there are any. Several of a kind become one. Nothing for what lies on a sheet, and for what depends on the
// view, as texts do. The host hears of a class that draws what can't be caught.
QOR_EXPORT std::vector<QORHolder<QORGraphicPrimitive>> QORListShown(const QORGraphicPrimitive& gp);
// Tells the host, once for each class, that readers of geometry don't get all that its objects show.
QOR_EXPORT void QORReportUnread(const char* className);

// Of a face, edge, line or marker in another place; null for other kinds. Triangles turn as before, also in a
// mirror, and an edge becomes a line.
QOR_EXPORT QORHolder<QORGraphicPrimitive> QORMakeMoved(const QORGraphicPrimitive& gp,
                                                       const QOR4x4Matrix& matrix);
