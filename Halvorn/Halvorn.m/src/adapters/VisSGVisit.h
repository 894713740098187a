#pragma once

#include "Engine/IVisSG.h"

class QOR3DRep;
class QORVizVertexBuffer;

// The steps by which adapters lead a VisSGVisitor through their objects.
namespace VisSGVisit {

QOR_EXPORT HRESULT Begin(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn);
QOR_EXPORT HRESULT Begin(IVisSGPrimitive& primitive, VisSGVisitor& visitor, bool& goOn);

// They tell the context of bounds and attributes, a group also of its matrices; a primitive of its
// identifier.
QOR_EXPORT HRESULT Prepare(IVisSG3DNode& node, VisSGVisitor& visitor, bool isGroup);
QOR_EXPORT HRESULT PreparePlain(IVisSG3DNode& node, VisSGVisitor& visitor, const QOR3DRep& rep);
QOR_EXPORT HRESULT Prepare(IVisSGPrimitive& primitive, VisSGVisitor& visitor);

// The node alone, with its children, or with its primitives. Packed primitives that know no vertices get
// those that the function names for their item.
QOR_EXPORT HRESULT Node(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn);
QOR_EXPORT HRESULT NodeAndChildren(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn);
QOR_EXPORT HRESULT NodeAndPrimitives(IVisSG3DPrimitiveIterator& node, VisSGVisitor& visitor, bool& goOn,
                                     QORVizVertexBuffer* (*getVertices)(void* item) = nullptr);

// The node of a rep without an interface of its own: with its children, or else with what it shows.
QOR_EXPORT HRESULT NodeAndGeometry(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn, QOR3DRep& rep);

QOR_EXPORT HRESULT End(IVisSGNode& node, VisSGVisitor& visitor);
QOR_EXPORT HRESULT End(IVisSGPrimitive& primitive, VisSGVisitor& visitor);

// The whole visit of an adapter. It always ends; the first failure is the answer.
template <class Adapter>
HRESULT Accept(Adapter& adapter, VisSGVisitor& visitor) {
  bool goOn = false;
  HRESULT result = adapter.BeginVisit(visitor, goOn);
  if (SUCCEEDED(result) && goOn) result = adapter.PrepareVisit(visitor);
  if (SUCCEEDED(result) && goOn) result = adapter.Visit(visitor, goOn);
  const HRESULT ended = adapter.EndVisit(visitor);
  return FAILED(result) ? result : ended;
}

}  // namespace VisSGVisit

// A primitive, its items if it has any, and their points, lines and triangles.
QOR_EXPORT HRESULT IVisSGPrimitiveVisit(IVisSGPrimitive& primitive, VisSGVisitor& visitor, bool& goOn);
