#pragma once

#include "Engine/IVisSG.h"

class QORGraphicPrimitive;
class QORVizPrimitive;
class QORVizVertexBuffer;

// Cuts faces, lines, markers and what shows as such into items: the triangles of a face, each of its strips
// and fans, a polyline, the points of a marker. A strip, a loop or a fan whose type the mask lacks comes as
// separate triangles or segments. Lines of coarse bodies, and their faces and edges with the dynamic flag,
// come as fine as their refinement level says. Items are read before their iteration ends.
namespace VisSGItems {

// E_NOTIMPL for a primitive that shows nothing of them.
QOR_EXPORT HRESULT StartIteration(QORGraphicPrimitive& gp, void*& state, unsigned mask);
QOR_EXPORT HRESULT StartIteration(QORVizPrimitive& primitive, void*& state, unsigned mask);
QOR_EXPORT HRESULT GetNext(void* state, VisSGPrimitiveItem*& item);
QOR_EXPORT HRESULT EndIteration(void*& state);

// Packed faces and edges mostly leave their vertices to their rep. While this lives, the iterations that
// start on its thread give them these.
class QOR_EXPORT LentVertices {
 public:
  explicit LentVertices(QORVizVertexBuffer* vertices);
  LentVertices(const LentVertices&) = delete;
  LentVertices& operator=(const LentVertices&) = delete;
  ~LentVertices();

 private:
  QORVizVertexBuffer* const _outer;
};

}  // namespace VisSGItems
