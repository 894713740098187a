#pragma once

#include "iterators/QORVizPrimitiveIterator.h"

class QORGraphicPrimitive;
class QORVizPrimitive;
class QORVizVertexBuffer;

// The library's own iterators over primitives. All answer null for null, for a primitive of another kind, and
// when a part of it is missing.

// Of whatever kind suits.
QORVizPrimitiveIterator* QORVizCreatePrimitiveIterator(QORGraphicPrimitive* gp);

QORVizFaceIterator* CreateFaceIterator(QORGraphicPrimitive* gp);
QORVizFaceIterator* CreateFaceIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer);
// A face iterator for a face.
QORVizMeshIterator* CreateMeshIterator(QORGraphicPrimitive* gp);

QORVizEdgeIterator* CreateEdgeIterator(QORGraphicPrimitive* gp, QORVizCurveType type);
QORVizEdgeIterator* CreateEdgeIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer,
                                       QORVizCurveType type);
// An edge iterator for an edge.
QORVizCurveIterator* CreateCurveIterator(QORGraphicPrimitive* gp, QORVizCurveType type);
QORVizCurveIterator* CreateCurveIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer,
                                         QORVizCurveType type);

QORVizPointIterator* CreatePointIterator(QORGraphicPrimitive* gp);
QORVizPointIterator* CreatePointIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer);
// 0 for what is no marker.
int GetSymbol(const QORGraphicPrimitive* gp);
int GetSymbol(const QORVizPrimitive* primitive);

// What IsOnPlaneSupport answers for a plane through `origin` along two directions.
HRESULT IsPlaneOnPlane(const QORMathPointf& origin, const QORMathVectorf& u, const QORMathVectorf& v,
                       const QORMathPointf& point, const QORMathVectorf& normal);
