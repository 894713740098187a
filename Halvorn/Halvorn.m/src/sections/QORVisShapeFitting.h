#pragma once

#include "System/QORSysTypes.h"

class QORGraphicPrimitive;
struct QORVisDecoration;

// Finds in the vertices of a primitive what its decoration doesn't hold. Round surfaces must begin with
// rings of points, one after the other; E_FAIL where the vertices don't bear the shape out. Values that were
// not found stay as they are.
HRESULT QORVisCompleteShape(QORGraphicPrimitive& primitive, QORVisDecoration& shape);
