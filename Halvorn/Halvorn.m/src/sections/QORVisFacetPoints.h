#pragma once

#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

class QORGraphicPrimitive;

// The vertices of a primitive, for those who look for its exact shape. A primitive of a class that has no
// such vertices gives none.
namespace QORVisFacetPoints {

using Points = std::vector<QORMathPoint>;

// Of a line or an edge, along it.
Points GetCurveVertices(QORGraphicPrimitive& primitive);
// The whole array of a face or a tube, which other faces may share.
Points GetPlainVertices(const QORGraphicPrimitive& primitive);
// Of a face from the first to the last that it uses; else the plain ones.
Points GetVerticesInRange(const QORGraphicPrimitive& primitive);
// Of a face one for each of its indices; else the plain ones.
Points GetTriangleCorners(const QORGraphicPrimitive& primitive);
// Of a curved pipe ring after ring; else those in range.
Points GetRingPoints(QORGraphicPrimitive& primitive);

// Position and normal of the first corner of the first triangle of a face.
HRESULT GetFirstVertexPlane(QORGraphicPrimitive* primitive, QORMathPoint& origin, QORMathVector& normal);

}  // namespace QORVisFacetPoints
