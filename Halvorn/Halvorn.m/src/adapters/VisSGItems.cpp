/*
 * Walks the geometry of a graphic or packed primitive and hands it out as items of one run.
 * StartIteration picks an Iteration by the dynamic type of the primitive, refining coarse ones
 * first; GetNext asks it for a Run and builds an Item from that run, the current vertices and the
 * mask; EndIteration deletes it. Runs and vertices are plain pointers into arrays held elsewhere,
 * by the primitive, the iteration or a lent buffer, so these must stay while items are read. The
 * lent buffer is state of the thread, consulted when an iteration starts.
 */
#include "adapters/VisSGItems.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>

#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizRefinementLevel.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORMadePrimitives.h"
#include "surfacic/QORVizUV3DRep.h"

namespace {

constinit thread_local QORVizVertexBuffer* lentVertices = nullptr;

// Three floats a vertex; the counts are of vertices.
struct Vertices {
  Vertices() = default;
  // A null array gets a count of 0, so the range check in Item::Find refuses every position before
  // a pointer is computed.
  Vertices(const float* positions, size_t count) : positions(positions), count(positions ? count : 0) {}
  explicit Vertices(const QORVizVertexBuffer* buffer) {
    // A buffer of the primitive's own wins over the lent one. With neither, there are 0 vertices
    // and reading a position fails.
    if (!buffer && !(buffer = lentVertices)) return;
    *this = {buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices()};
  }
  Vertices(const QORViz3DFaceView& face, const QORVizVertexBuffer* buffer) {
    const QORVizFaceVertices own(face, buffer ? buffer : lentVertices);
    *this = {own.GetPositions().data(), own.GetCount()};
    // Set after the assignment above, which resets both fields to none. The size is in floats, so
    // 12 of them are 4 normals.
    normals = own.GetNormals().data();
    normalCount = own.GetNormals().size() / 3;
  }

  const float* positions = nullptr;
  size_t count = 0;
  const float* normals = nullptr;
  size_t normalCount = 0;  // one stands for all
};

// Without indices the vertices follow one another.
struct Run {
  // Maps the i-th vertex of the run to a vertex number. With first 5, an i of 2 reads entry 7 of
  // the indices; without indices the answer is 2 and first plays no part.
  unsigned At(unsigned i) const {
    return indices ? QORViz3DFaceView::At(indices, indexType, packed, first + i) : i;
  }

  unsigned type = 0;  // a VisDrawType
  unsigned count = 0;
  const void* indices = nullptr;
  unsigned first = 0;
  unsigned indexType = 2;  // 0, 1, 2: 8, 16, 32 bits
  bool packed = false;     // vertex numbers, else float offsets
};

// One run as its reader sees it. When the mask lacks the run's type, vertex numbers count the
// corners of separate segments or triangles, and ToStored leads them back to the run without
// copying.
class Item final : public VisSGPrimitiveItem {
 public:
  Item(const Vertices& vertices, const Run& run, unsigned mask)
      : _vertices(vertices), _run(run), _isExpanded(!(mask & run.type)) {}

  unsigned GetConnectivityType() override {
    if (!_isExpanded || _run.type == VisDrawType_Points) return _run.type;
    return _run.type & VisDrawTypeMask_Lines ? VisDrawType_Lines : VisDrawType_Triangles;
  }

  // A strip of 4 points expands to 3 segments, so 6 vertices, and a loop of 4 to 8. A triangle
  // strip or fan of 5 gives 3 triangles, so 9. Short runs are split off because the unsigned
  // subtraction would wrap, as 2 * 0 - 2 does.
  unsigned GetNumberOfVertices() override {
    const unsigned n = _run.count;
    switch (_isExpanded ? _run.type : 0) {
      case VisDrawType_LineStrip:
        return n < 3 ? n : 2 * n - 2;
      case VisDrawType_LineLoop:
        return n < 2 ? n : 2 * n;
      case VisDrawType_TriangleStrip:
      case VisDrawType_TriangleFan:
        return n < 3 ? 0 : 3 * n - 6;
      default:
        return n;
    }
  }

  HRESULT GetVisDataTypeComponent(_VisVertexComponent component, _VisDataType& type) override {
    if (component == VisVertexComponent_Normal && _vertices.normalCount == 0) return E_FAIL;
    return VisSGPrimitiveItem::GetVisDataTypeComponent(component, type);
  }

  HRESULT GetVertexComponent(unsigned vertex, _VisVertexComponent component, _VisDataType type,
                             void* value) override {
    if (vertex >= GetNumberOfVertices()) return E_INVALIDARG;
    // The range check above also keeps ToStored from dividing by a count of 0, since such a run
    // has no vertices.
    const float* const stored = Find(_run.At(ToStored(vertex)), component);
    if (!stored) return E_FAIL;
    if (!value || (type != VisDataType_Floatx3 && type != VisDataType_Doublex3)) return E_INVALIDARG;
    if (type == VisDataType_Floatx3)
      std::memcpy(value, stored, 3 * sizeof(float));
    else
      std::copy_n(stored, 3, static_cast<double*>(value));
    return S_OK;
  }

 private:
  // The triangles of an expanded strip are not turned.
  unsigned ToStored(unsigned k) const {
    switch (_isExpanded ? _run.type : 0) {
      case VisDrawType_LineStrip:
      case VisDrawType_LineLoop:
        // k from 0 to 5 gives 0, 1, 1, 2, 2, 3. In a loop of 4 the last, k 7, gives 4 and the
        // remainder turns it to 0, which closes the loop; a strip never gets that far.
        return (k / 2 + k % 2) % _run.count;
      case VisDrawType_TriangleStrip:
        // k 3, 4, 5 give 1, 2, 3: the second triangle starts one vertex further on.
        return k / 3 + k % 3;
      case VisDrawType_TriangleFan:
        // k 3, 4, 5 give 0, 2, 3: each triangle starts again at vertex 0 of the run, the centre.
        return k % 3 == 0 ? 0 : k / 3 + k % 3;
      default:
        return k;
    }
  }

  const float* Find(size_t vertex, _VisVertexComponent component) const {
    if (component == VisVertexComponent_Position)
      return vertex < _vertices.count ? _vertices.positions + 3 * vertex : nullptr;
    if (component != VisVertexComponent_Normal || !(_run.type & VisDrawTypeMask_Triangles)) return nullptr;
    if (_vertices.normalCount == 1) vertex = 0;
    return vertex < _vertices.normalCount ? _vertices.normals + 3 * vertex : nullptr;
  }

  const Vertices _vertices;
  const Run _run;
  const bool _isExpanded;
};

// The state of an iteration. This one has a single run, or none without a type.
struct Iteration {
  Iteration() = default;
  Iteration(const Vertices& vertices, const Run& run) : vertices(vertices), run(run) {}
  virtual ~Iteration() = default;
  // Gives the run once: the exchange leaves an empty one, which ends the iteration at the next
  // call. GetNext reads vertices after this call, so an override may change them here.
  virtual Run Next() { return std::exchange(run, {}); }

  Vertices vertices;
  Run run;
  unsigned mask = 0;
  std::unique_ptr<QORVizRefinementLevel> refined;  // what it goes over, if that was made for it
};

struct FaceIteration : Iteration {
  using View = QORViz3DFaceView;

  // The triangles come as one run of 3 indices each, then one run for each strip, then for each
  // fan. The indices of a section lie end to end, so first advances by each length: strips of 5
  // and 4 vertices start at 0 and 5. Both counters go back to 0 for the next section.
  Run Next() override {
    constexpr unsigned types[] = {VisDrawType_Triangles, VisDrawType_TriangleStrip, VisDrawType_TriangleFan};
    for (; section <= View::Fans; ++section, done = first = 0) {
      if (done == view.count[section] || !view.indices[section]) continue;
      const unsigned count =
          section == View::Triangles ? 3 * (done = view.count[section]) : view.lengths[section][done++];
      return {types[section], count,      view.indices[section], std::exchange(first, first + count),
              view.indexType, view.packed};
    }
    return {};
  }

  View view;
  int section = View::Triangles;
  unsigned done = 0, first = 0;  // of the section: its runs and their indices
};

// The primitive may have to build its arrays, and takes them back at the end.
class FaceGPIteration final : public FaceIteration {
 public:
  // Sizes come as signed counts of floats, so they are cut off at 0 and divided by 3: 12 floats
  // are 4 vertices. The normals are set after the assignment to vertices, which would wipe them.
  explicit FaceGPIteration(const QOR3DBoundingGP& gp) {
    gp.GetReadOnly(&_allocated, &_positions, &_positionFloats, &_normals, &_normalFloats, &_indices[0],
                   &_counts[0], &_indices[1], &_counts[1], &_lengths[1], &_indices[2], &_counts[2],
                   &_lengths[2], nullptr, nullptr, nullptr);
    vertices = {_positions, static_cast<size_t>(std::max(_positionFloats, 0) / 3)};
    vertices.normals = _normals;
    vertices.normalCount = _normals ? static_cast<size_t>(std::max(_normalFloats, 0) / 3) : 0;
    for (int i = View::Triangles; i <= View::Fans; ++i) {
      view.indices[i] = _indices[i];
      view.count[i] = static_cast<unsigned>(std::max(_counts[i], 0));
      view.lengths[i] = reinterpret_cast<const unsigned*>(_lengths[i]);
    }
  }
  // Clear gets the same fields that GetReadOnly filled, so these must not change in between.
  ~FaceGPIteration() override {
    QOR3DBoundingGP::Clear(&_allocated, &_positions, &_positionFloats, &_normals, &_normalFloats,
                           &_indices[0], &_counts[0], &_indices[1], &_counts[1], &_lengths[1], &_indices[2],
                           &_counts[2], &_lengths[2]);
  }

 private:
  const float *_positions = nullptr, *_normals = nullptr;
  const int *_indices[3] = {}, *_lengths[3] = {};
  int _allocated = 0, _positionFloats = 0, _normalFloats = 0, _counts[3] = {};
};

Run GetRun(const QORViz3DEdge& edge) {
  Run run{VisDrawType_LineStrip};
  edge.GetReadOnly(run.indices, run.count, run.indexType, 0);
  run.packed = edge.IsPacked();
  return run.indices ? run : Run{};
}

class EdgeGPIteration final : public Iteration {
 public:
  explicit EdgeGPIteration(const QOR3DEdgeGP& gp) {
    QOR3DBoundingGP *face = nullptr, *other = nullptr;
    gp.GetBoundingGPs(&face, &other);
    // The positions are those of the first bounding face; the edge itself gives the indices.
    // Without such a face there are 0 vertices and reading them fails.
    if (face) face->GetVerticesReadOnly(&_allocated, &_positions, &_floats);
    vertices = {_positions, static_cast<size_t>(std::max(_floats, 0) / 3)};
    int owned = 0;
    if (const QORViz3DEdge* const edge = gp.GetVizPrimitive(owned)) run = GetRun(*edge);
  }
  ~EdgeGPIteration() override { QOR3DBoundingGP::ClearVertices(&_allocated, &_positions, &_floats); }

 private:
  const float* _positions = nullptr;
  int _allocated = 0, _floats = 0;
};

Iteration* OverPoints(const float* points, unsigned count, unsigned type) {
  return new Iteration({points, count}, {type, count});
}

template <class Marker>
Iteration* OverMarker(const Marker& marker) {
  const float* points = nullptr;
  int count = 0;
  QORSymbolType symbol;
  marker.GetReadOnly(&points, &count, &symbol);
  return OverPoints(points, static_cast<unsigned>(std::max(count, 0)), VisDrawType_Points);
}

// By the kind of a line.
constexpr unsigned lineTypes[] = {VisDrawType_Lines, VisDrawType_LineStrip, VisDrawType_LineLoop, 0};

Iteration* Over(const QORGraphicPrimitive& gp);

// Of a primitive of another kind: over all that it shows.
class ShownIteration final : public Iteration {
 public:
  explicit ShownIteration(std::vector<QORHolder<QORGraphicPrimitive>> shown) : _shown(std::move(shown)) {
    for (const auto& gp : _shown) _parts.emplace_back(Over(*gp));
  }

  Run Next() override {
    for (; _next < _parts.size(); ++_next) {
      const Run run = _parts[_next] ? _parts[_next]->Next() : Run{};
      if (run.type == 0) continue;
      // Parts have vertices of their own, so those of the current part are copied up before
      // GetNext builds the item from them.
      vertices = _parts[_next]->vertices;
      return run;
    }
    return {};
  }

 private:
  // Declared before the parts, so destroyed after them: the parts may point into arrays of these
  // primitives.
  const std::vector<QORHolder<QORGraphicPrimitive>> _shown;
  std::vector<std::unique_ptr<Iteration>> _parts;
  size_t _next = 0;
};

Iteration* Over(const QORGraphicPrimitive& gp) {
  if (const auto* const face = dynamic_cast<const QOR3DBoundingGP*>(&gp)) return new FaceGPIteration(*face);
  if (const auto* const edge = dynamic_cast<const QOR3DEdgeGP*>(&gp)) return new EdgeGPIteration(*edge);
  if (const auto* const marker = dynamic_cast<const QOR3DMarkerGP*>(&gp)) return OverMarker(*marker);
  const auto* const line = dynamic_cast<const QOR3DLineGP*>(&gp);
  if (!line) {
    auto shown = QORListShown(gp);
    return shown.empty() ? nullptr : new ShownIteration(std::move(shown));
  }
  const float* points = nullptr;
  int count = 0, kind = 0;
  line->GetReadOnly(&points, &count, &kind);
  // Kind 3 has type 0, so the iteration starts and gives nothing.
  return OverPoints(points, static_cast<unsigned>(count), lineTypes[kind & 3]);
}

Iteration* Over(const QORVizPrimitive& primitive) {
  if (const auto* const face = dynamic_cast<const QORViz3DFace*>(&primitive)) {
    auto* const iteration = new FaceIteration;
    face->GetView(iteration->view);
    iteration->vertices = Vertices(iteration->view, face->GetVertexBuffer());
    return iteration;
  }
  if (const auto* const edge = dynamic_cast<const QORViz3DEdge*>(&primitive))
    return new Iteration(Vertices(edge->GetVertexBuffer()), GetRun(*edge));
  if (const auto* const marker = dynamic_cast<const QORViz3DMarker*>(&primitive)) return OverMarker(*marker);
  const auto* const line = dynamic_cast<const QORViz3DLine*>(&primitive);
  if (!line) return nullptr;
  const float* points = nullptr;
  unsigned count = 0, kind = 0;
  line->GetReadOnly(&points, &count, &kind);
  return OverPoints(points, count, lineTypes[std::min(kind, 2u)]);
}

// Puts a primitive of a coarse body into the input of the refiner, and says how fine it is to be. Answers
// false for one that is iterated as it is.
bool IsRefined(QORVizPrimitive& primitive, QORVizRefinementLevel& input, QORVizGeomType& type,
               unsigned& level) {
  if (auto* const face = dynamic_cast<QORVizUV3DFace*>(&primitive)) {
    type = QORVizFace, level = face->GetRefinementLevel();
    if (!face->IsDynamic()) return false;
  } else if (auto* const edge = dynamic_cast<QORVizUV3DEdge*>(&primitive)) {
    type = QORVizBoundaryEdge, level = edge->GetRefinementLevel();
    if (!edge->IsDynamic()) return false;
    input.AddFace(edge->GetFace(0));
  } else if (const auto* const line = dynamic_cast<QORVizUV3DLine*>(&primitive)) {
    type = QORVizWireEdge, level = line->GetRefinementLevel();
  } else {
    return false;
  }
  input.AddPrimitive(type, &primitive);
  return true;
}

HRESULT Start(Iteration* iteration, void*& state, unsigned mask) {
  if (!iteration) return E_NOTIMPL;
  iteration->mask = mask;
  state = iteration;
  return S_OK;
}

}  // namespace

HRESULT VisSGItems::StartIteration(QORGraphicPrimitive& gp, void*& state, unsigned mask) {
  return Start(Over(gp), state, mask);
}

HRESULT VisSGItems::StartIteration(QORVizPrimitive& primitive, void*& state, unsigned mask) {
  QORVizRefinementLevel input;
  QORVizGeomType type;
  unsigned level;
  if (!IsRefined(primitive, input, type, level)) return Start(Over(primitive), state, mask);
  input.SetVertexBuffer(lentVertices);
  auto refined = std::make_unique<QORVizRefinementLevel>();
  if (const HRESULT result = QORVizRefine(input, level, *refined); FAILED(result)) return result;
  // Over may need the buffer of the finer body instead of the coarse one. This swaps it in until
  // the function returns, then the outer one comes back.
  const LentVertices lent(refined->GetVertexBuffer());
  const QORVizPrimitive* const finer = refined->GetPrimitive(type, 0);
  Iteration* const iteration = finer ? Over(*finer) : nullptr;
  // The iteration points into the refined arrays, so it takes them over and they live until
  // EndIteration. Without an iteration they go when this function returns.
  if (iteration) iteration->refined = std::move(refined);
  return Start(iteration, state, mask);
}

HRESULT VisSGItems::GetNext(void* state, VisSGPrimitiveItem*& item) {
  auto* const iteration = static_cast<Iteration*>(state);
  const Run run = iteration ? iteration->Next() : Run{};
  if (run.type == 0) return E_FAIL;
  // Next has run by now, so the vertices fit this run. The item copies the pointers, not the
  // arrays.
  item = new Item(iteration->vertices, run, iteration->mask);
  return S_OK;
}

HRESULT VisSGItems::EndIteration(void*& state) {
  delete static_cast<Iteration*>(std::exchange(state, nullptr));
  return S_OK;
}

// Remembers the buffer lent before, so these objects nest; they have to go in reverse order and on
// the thread that made them.
VisSGItems::LentVertices::LentVertices(QORVizVertexBuffer* vertices)
    : _outer(std::exchange(lentVertices, vertices)) {}

VisSGItems::LentVertices::~LentVertices() {
  lentVertices = _outer;
}
