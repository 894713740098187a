#pragma once

#include "System/QORExport.h"

class QOR2DViewpoint;
class QOR2DViewport;
class QOR3DViewpoint;
class QOR3DViewport;
class QOR3x3Matrix;
class QOR4x4Matrix;

// Brings a viewpoint and its viewport into the coordinates of a frame that the matrix places. Either may be
// null. Below a singular matrix, which flattens what it places, nobody can tell what is seen: the viewpoint
// stays, and the viewport shows everything.
QOR_EXPORT void QORMoveViewsInto(const QOR4x4Matrix& frame, QOR3DViewpoint* viewpoint,
                                 QOR3DViewport* viewport);
QOR_EXPORT void QORMoveViewsInto(const QOR3x3Matrix& frame, QOR2DViewpoint* viewpoint,
                                 QOR2DViewport* viewport);
