/*
 * Walks the points of lines and edges, one for each call of GetNext. StartIteration makes a state
 * that holds the position; the caller passes it to GetNext and finally to EndIteration.
 * PolylineIterator asks the derived class for each point: a line reads an array of coordinates,
 * while an edge goes through its indices into a vertex buffer. The creation functions at the end
 * choose the iterator by the kind of the primitive and return null for a wrong kind or an edge
 * without vertices.
 */
#include "iterators/IterationState.h"
#include "iterators/IteratorOnGP.h"
#include "iterators/PrimitiveIterators.h"
#include "mesh/QORViz3DEdgeIndicesIterator.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DLineGP.h"

namespace {

template <class Interface>
class PolylineIterator : public Interface {
 public:
  PolylineIterator(QORVizCurveType type, QORVizLineStyle style) : _type(type), _style(style) {}

  HRESULT GetTopologicalType(QORVizCurveType& type) override {
    type = _type;
    return S_OK;
  }
  HRESULT GetLineStyle(QORVizLineStyle& style) override {
    style = _style;
    return S_OK;
  }

  HRESULT StartIteration(void*& handle, unsigned flags) override {
    // Each iteration has a state of its own that starts at point 0, so several can run over the
    // same iterator without disturbing each other.
    return BeginState(handle, new State{{}, flags});
  }
  HRESULT GetNext(void* handle, QORVizCurveIterator::QORVizCurveItem& item) override {
    // Emptied first, so a failed call leaves no vertex from the call before.
    item = {};
    if (!handle) return E_INVALIDARG;
    State& state = *static_cast<State*>(handle);
    const float* const point = GetPoint(state.next);
    // This is also the normal end: a line of 3 points succeeds three times and fails at the fourth
    // call. The position stays where it was.
    if (!point) return E_FAIL;
    ++state.next;
    // Without this flag the iteration still advances and counts the points, but the item stays
    // empty.
    if (state.flags & QORVizIterateVertices) item.vertex = point;
    return S_OK;
  }
  HRESULT EndIteration(void* handle) override { return EndState<State>(handle); }

 protected:
  // Null when there is none.
  virtual const float* GetPoint(unsigned index) const = 0;

 private:
  struct State : IterationState {
    unsigned flags;
    unsigned next = 0;
  };

  const QORVizCurveType _type;
  const QORVizLineStyle _style;
};

// A line with points of its own.
class LineIterator : public PolylineIterator<QORVizCurveIterator> {
 public:
  // The style sits in the two lowest bits of the kind, so a kind of 6 gives style 2; higher bits
  // are ignored.
  LineIterator(QORVizCurveType type, const float* points, unsigned count, unsigned kind)
      : PolylineIterator(type, static_cast<QORVizLineStyle>(kind & StyleBits)),
        _points(points),
        _count(count) {}

 private:
  static constexpr unsigned StyleBits = 3;

  const float* GetPoint(unsigned index) const override {
    // Three floats make a point, so point 2 starts at float 6. The index is widened first so that
    // the product is not limited to the range of unsigned.
    return _points && index < _count ? _points + 3 * size_t{index} : nullptr;
  }

  // Not a copy: the array has to stay in place for as long as the iterator is used.
  const float* const _points;
  const unsigned _count;
};

using QORVizCurveGPIterator = IteratorOnGP<LineIterator>;

class QORViz3DLineIterator final : public LineIterator {
 public:
  QORViz3DLineIterator(QORViz3DLine& line, QORVizCurveType type, const float* points, unsigned count)
      : LineIterator(type, points, count, line.GetLineType()), _line(line) {}

  unsigned GetID() override { return _line.GetId(); }
  QORVizMeasurableIterator* GetMeasurableIterator() override {
    return QORVizCreateMeasurableIterator(&_line);
  }

 private:
  QORViz3DLine& _line;
};

class QORViz3DEdgeIterator : public PolylineIterator<QORVizEdgeIterator> {
 public:
  // The buffer is held, but the edge is only referenced and has to be kept alive elsewhere.
  QORViz3DEdgeIterator(QORViz3DEdge& edge, QORVizVertexBuffer& buffer, QORVizCurveType type)
      : PolylineIterator(type, QORVizLineOpen), _edge(edge), _buffer(QORHold(&buffer)) {}

  unsigned GetID() override { return _edge.GetId(); }
  QORVizMeasurableIterator* GetMeasurableIterator() override {
    return QORVizCreateEdgeIterator(&_edge, _buffer.get());
  }

 private:
  const float* GetPoint(unsigned index) const override {
    // Other readers may widen the indices between two calls.
    const QORViz3DEdgeIndicesIterator indices(&_edge);
    if (index >= indices.GetNbIndices()) return nullptr;
    const size_t vertex = indices.GetIndex(index);
    const float* const vertices = _buffer->GetVerticesReadOnly();
    // An index beyond the buffer gives null too, which GetNext takes for the end. With 8 vertices
    // and the indices 4, 9, 2, only vertex 4 is delivered.
    return vertices && vertex < _buffer->GetNumberOfVertices() ? vertices + 3 * vertex : nullptr;
  }

  QORViz3DEdge& _edge;
  const QORHolder<QORVizVertexBuffer> _buffer;
};

class QORViz3DEdgeGPIterator final : public IteratorOnGP<QORViz3DEdgeIterator> {
 public:
  QORViz3DEdgeGPIterator(QOR3DEdgeGP& gp, QORViz3DEdge& edge, QORVizVertexBuffer& buffer,
                         QORVizCurveType type)
      : IteratorOnGP(gp, edge, buffer, type) {
    gp.GetBoundingGPs(&_faces[0], &_faces[1]);
  }

  // The first one is always there: it has the vertices.
  unsigned GetNbBorderFaces() override { return _faces[1] ? 2 : 1; }
  QORVizMeshIterator* GetBorderFace(unsigned index) override {
    if (index >= GetNbBorderFaces()) return nullptr;
    // Made on first demand and kept, so asking again for the same face gives the same iterator,
    // with a new reference for the caller.
    if (!_borders[index]) _borders[index].reset(CreateMeshIterator(_faces[index]));
    return QORHold(_borders[index].get()).release();
  }

 private:
  QOR3DBoundingGP* _faces[2];
  QORHolder<QORVizMeshIterator> _borders[2];
};

}  // namespace

QORVizEdgeIterator* CreateEdgeIterator(QORGraphicPrimitive* gp, QORVizCurveType type) {
  auto* const edgeGP = AsKind<QOR3DEdgeGP>(gp, QORVizMetaEdge);
  if (!edgeGP) return nullptr;
  int owned = 0;
  QORViz3DEdge* const edge = edgeGP->GetVizPrimitive(owned);
  QOR3DBoundingGP *first, *second;
  edgeGP->GetBoundingGPs(&first, &second);
  // The edge's indices refer to the vertices of its first face. Without that face or its buffer no
  // iterator is made, which is why GetNbBorderFaces can count at least one.
  QORVizVertexBuffer* const buffer = first ? first->GetVertexBuffer() : nullptr;
  return edge && buffer ? new QORViz3DEdgeGPIterator(*edgeGP, *edge, *buffer, type) : nullptr;
}

QORVizEdgeIterator* CreateEdgeIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer,
                                       QORVizCurveType type) {
  auto* const edge = AsKind<QORViz3DEdge>(primitive, QORVizMetaEdge);
  // A buffer that the edge has itself takes precedence over the one passed in, which may then be
  // null.
  if (edge && edge->GetVertexBuffer()) buffer = edge->GetVertexBuffer();
  return edge && buffer ? new QORViz3DEdgeIterator(*edge, *buffer, type) : nullptr;
}

QORVizCurveIterator* CreateCurveIterator(QORGraphicPrimitive* gp, QORVizCurveType type) {
  // Edges can stand in a list of curves as well. They are sorted out first, since they are read
  // through indices, and keep the curve type that was asked for.
  if (gp && gp->IsAKindOf(QORVizMetaEdge)) return CreateEdgeIterator(gp, type);
  const auto* const line = AsKind<QOR3DLineGP>(gp, QORVizMetaCurve);
  if (!line) return nullptr;
  const float* points;
  int count, kind;
  line->GetReadOnly(&points, &count, &kind);
  return new QORVizCurveGPIterator(*gp, type, points, count, kind);
}

QORVizCurveIterator* CreateCurveIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer,
                                         QORVizCurveType type) {
  // The buffer matters only for edges; a line brings its own points and ignores it.
  if (primitive && primitive->IsAKindOf(QORVizMetaEdge)) return CreateEdgeIterator(primitive, buffer, type);
  auto* const line = AsKind<QORViz3DLine>(primitive, QORVizMetaCurve);
  if (!line) return nullptr;
  const float* points;
  unsigned count, kind;
  line->GetReadOnly(&points, &count, &kind);
  return new QORViz3DLineIterator(*line, type, points, count);
}
