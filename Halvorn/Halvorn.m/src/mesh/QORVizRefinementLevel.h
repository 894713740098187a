#pragma once

#include <array>
#include <vector>

#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "mesh/QORVizVertexBuffer.h"

// What refining a shape to one level of detail gives: primitives by their type, over one vertex buffer. The
// level has a reference on each. Null is never added, and is the answer outside the lists.
template <class Primitive, class Face, class Edge>
class QORRefinementLevelOf {
 public:
  QORRefinementLevelOf() = default;
  QORRefinementLevelOf(const QORRefinementLevelOf& source) { *this = source; }
  QORRefinementLevelOf& operator=(const QORRefinementLevelOf& source) {
    if (this == &source) return *this;
    Clear(1);
    SetVertexBuffer(source._buffer);
    _lists = source._lists;
    for (const auto& primitives : _lists) {
      for (Primitive* const primitive : primitives) primitive->AddRef();
    }
    return *this;
  }
  virtual ~QORRefinementLevelOf() { Clear(1); }

  void AddFace(Face* face) { AddPrimitive(QORVizFace, face); }
  void AddEdge(Edge* edge) { AddPrimitive(QORVizEdge, edge); }
  // Types beyond the edges have no list.
  void AddPrimitive(QORVizGeomType type, Primitive* primitive) {
    if (!primitive || !HasList(type)) return;
    _lists[type].push_back(primitive);
    primitive->AddRef();
  }

  unsigned GetNbFaces() const { return GetNbPrimitives(QORVizFace); }
  unsigned GetNbEdges() const { return GetNbPrimitives(QORVizEdge); }
  unsigned GetNbPrimitives(QORVizGeomType type) const {
    return HasList(type) ? static_cast<unsigned>(_lists[type].size()) : 0;
  }
  Face* GetFace(unsigned index) const { return static_cast<Face*>(GetPrimitive(QORVizFace, index)); }
  Edge* GetEdge(unsigned index) const { return static_cast<Edge*>(GetPrimitive(QORVizEdge, index)); }
  Primitive* GetPrimitive(QORVizGeomType type, unsigned index) const {
    return index < GetNbPrimitives(type) ? _lists[type][index] : nullptr;
  }

  QORVizVertexBuffer* GetVertexBuffer() const { return _buffer; }
  void SetVertexBuffer(QORVizVertexBuffer* buffer) {
    if (buffer) buffer->AddRef();
    if (_buffer) _buffer->Release();
    _buffer = buffer;
  }

  // The buffer always goes. Without `release` the references on faces and edges pass to whoever took them,
  // and the other primitives stay.
  void Clear(int release) {
    SetVertexBuffer(nullptr);
    for (size_t type = release ? 0 : QORVizFace; type < _lists.size(); ++type) {
      for (size_t i = 0; release && i < _lists[type].size(); ++i) _lists[type][i]->Release();
      _lists[type].clear();
    }
  }

 private:
  static bool HasList(QORVizGeomType type) { return type >= 0 && type <= QORVizEdge; }

  QORVizVertexBuffer* _buffer = nullptr;
  std::array<std::vector<Primitive*>, QORVizEdge + 1> _lists;
};

// That of packed primitives.
class QORVizRefinementLevel : public QORRefinementLevelOf<QORVizPrimitive, QORViz3DFace, QORViz3DEdge> {};
