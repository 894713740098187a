/*
 * Walks the triangles of meshes and faces, one at a time for a caller with a handle or in one go
 * for a visitor. A subclass of TriangleIterator describes its arrays as a Mesh, and a TriangleWalk
 * copies that description and keeps its own place in it, so several walks may run side by side.
 * The walk turns strips and fans into single triangles and leaves out those with a corner that is
 * beyond the arrays or no number. It copies pointers, not floats, so the arrays have to outlive
 * it. The functions at the end choose the iterator that suits a primitive.
 */
#include <algorithm>
#include <memory>
#include <optional>
#include <tsl/robin_map.h>

#include "Engine/VisSGTypes.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "iterators/IterationState.h"
#include "iterators/IteratorOnGP.h"
#include "iterators/PrimitiveIterators.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORMeshArrays.h"

namespace {

using Item = QORVizMeshIterator::QORVizMeshItem;
using View = QORViz3DFaceView;

// Indices and what they point into. Sizes count floats, and are 0 for an array that isn't there.
struct Mesh {
  // Null beyond the arrays.
  const float* GetVertex(size_t offset) const {
    return offset + 3 <= vertexFloats ? vertices + offset : nullptr;
  }
  const float* GetNormal(size_t offset) const {
    return view.normal ? view.normal : offset + 3 <= normalFloats ? normals + offset : nullptr;
  }

  View view;
  const float* vertices = nullptr;
  size_t vertexFloats = 0;
  const float* normals = nullptr;
  size_t normalFloats = 0;
};

// Goes through the runs of a mesh: all its single triangles as one, then each strip, then each fan.
class TriangleWalk : public IterationState {
 public:
  TriangleWalk(const Mesh& mesh, unsigned flags) : _mesh(mesh), _flags(flags) {
    if (mesh.view.indices[View::Triangles]) _end = 3 * size_t{mesh.view.count[View::Triangles]};
    const bool hasOwnNormals = !mesh.view.normal && mesh.normalFloats != 0;
    _normals = hasOwnNormals ? mesh.normals : mesh.view.normal;
    // The mask turns each offset to 0 when there is one normal or none, so that Fill can add it
    // without a branch; null plus 0 stays null.
    _normalMask = hasOwnNormals ? SIZE_MAX : 0;
    // Offsets below this leave room for four floats, one more than a vertex has: with 12 floats it
    // is 9, so the last vertex, at 9, goes to FillWithCare. Taking the maximum first keeps a short
    // array from wrapping below 0.
    _easyEnd = std::max<size_t>(mesh.vertexFloats, 3) - 3;
    if (hasOwnNormals) _easyEnd = std::min(_easyEnd, std::max<size_t>(mesh.normalFloats, 2) - 2);
  }

  // Hands triangles to `take` as long as it answers true. False when they ran out first.
  template <class Take>
  bool GoOn(Take take) {
    const unsigned type = _mesh.view.indexType;
    do {
      // The index type is settled once for each run, so that the loop over its triangles needn't
      // test it. A type other than the first two is read as 32 bits.
      const bool hasStopped = type == VisDataType_UInt8    ? GoOnInRun<uint8_t>(take)
                              : type == VisDataType_UInt16 ? GoOnInRun<uint16_t>(take)
                                                           : GoOnInRun<uint32_t>(take);
      if (hasStopped) return true;
    } while (NextRun());
    return false;
  }

  bool Next(Item& next) {
    // Answering false ends the walk after this one triangle; GoOnInRun then notes the place after
    // it, where the next call goes on.
    return GoOn([&](const Item& item) {
      next = item;
      if (!(_flags & QORVizIterateVertices)) std::ranges::fill(next.vertices, nullptr);
      if (!(_flags & QORVizIterateNormals)) std::ranges::fill(next.normals, nullptr);
      return false;
    });
  }

 private:
  template <class Index, class Take>
  bool GoOnInRun(Take take) {
    if (_section == View::Triangles) return GoOnInRun<Index, View::Triangles>(take);
    return _section == View::Strips ? GoOnInRun<Index, View::Strips>(take)
                                    : GoOnInRun<Index, View::Fans>(take);
  }

  template <class Index, View::Section section, class Take>
  bool GoOnInRun(Take take) {
    constexpr size_t Step = section == View::Triangles ? 3 : 1;
    const Index* const index = static_cast<const Index*>(_mesh.view.indices[section]);
    // Packed indices count vertices and the others count floats: a packed 4 means offset 12.
    const size_t stride = _mesh.view.packed ? 3 : 1, end = _end;
    Item item;
    for (size_t third = _third; third < end; third += Step) {
      const size_t first = section == View::Fans ? _start : third - 2;
      // Every other triangle of a strip runs the other way round, so its last two corners change
      // places: a strip 0 1 2 3 gives 0 1 2 and then 1 3 2. A fan 0 1 2 3 gives 0 1 2 and 0 2 3.
      const size_t odd = section == View::Strips ? (third - _start) % 2 : 0;
      if (!Fill(item, stride * index[first], stride * index[third - 1 + odd], stride * index[third - odd]) ||
          take(item))
        continue;
      _third = third + Step;
      return true;
    }
    _third = end;
    return false;
  }

  bool NextRun() {
    do {
      // The triangles are a single run without lengths, so that section is left at once. The loop
      // passes over empty sections too, and counts on Fans being the last one.
      while (_section == View::Triangles || _run == GetRunCount()) {
        if (_section == View::Fans) return false;
        ++_section;
        _run = _end = 0;
      }
      _start = _end;
      _end += _mesh.view.lengths[_section][_run++];
      // A run with fewer than three indices has no triangle, yet its length still moves the next
      // start: lengths 4, 2, 5 give runs from 0 and from 6.
      _third = _start + 2;
    } while (_third >= _end);
    return true;
  }

  size_t GetRunCount() const {
    return _mesh.view.indices[_section] && _mesh.view.lengths[_section] ? _mesh.view.count[_section] : 0;
  }

  // Whether one of the corners is no number, perhaps. It reads four floats of each, which is twice as quick.
  [[gnu::always_inline]] static bool MayHaveNaN(const float* p, const float* q, const float* r) {
    using Four [[gnu::vector_size(16), gnu::aligned(4), gnu::may_alias]] = float;
    using Halves [[gnu::vector_size(16)]] = int64_t;
    // The fourth float belongs to whatever follows the vertex, so the answer may be yes for a good
    // triangle; FillWithCare then decides. The offsets have to be below _easyEnd, or this reads
    // past the array.
    const auto a = *reinterpret_cast<const Four*>(p), b = *reinterpret_cast<const Four*>(q),
               c = *reinterpret_cast<const Four*>(r);
    const auto isNaN = reinterpret_cast<Halves>((a != a) | (b != b) | (c != c));
    return (isNaN[0] | isNaN[1]) != 0;
  }

  [[gnu::always_inline]] bool Fill(Item& item, size_t a, size_t b, size_t c) const {
    if (std::max(a, std::max(b, c)) >= _easyEnd) return FillWithCare(item, a, b, c);
    const float *const p = _mesh.vertices + a, *const q = _mesh.vertices + b, *const r = _mesh.vertices + c;
    if (MayHaveNaN(p, q, r)) return FillWithCare(item, a, b, c);
    item = {{p, q, r},
            {_normals + (a & _normalMask), _normals + (b & _normalMask), _normals + (c & _normalMask)}};
    return true;
  }

  // Checks each corner on its own and reads three floats at most, which suits the last vertex of
  // an array. A missing normal becomes null and doesn't cost the triangle. After false, `item` may
  // be half filled and mustn't be used.
  [[gnu::noinline]] bool FillWithCare(Item& item, size_t a, size_t b, size_t c) const {
    const size_t offsets[] = {a, b, c};
    for (int i = 0; i < 3; ++i) {
      const float* const vertex = item.vertices[i] = _mesh.GetVertex(offsets[i]);
      if (!vertex || std::isunordered(vertex[0], vertex[1]) || std::isnan(vertex[2])) return false;
      item.normals[i] = _mesh.GetNormal(offsets[i]);
    }
    return true;
  }

  const Mesh _mesh;
  const unsigned _flags;
  // Below this offset four floats of a vertex can be read, and it has a normal if any has.
  size_t _easyEnd;
  const float* _normals;
  size_t _normalMask;  // 0 when all have the same
  int _section = View::Triangles;
  size_t _run = 0;  // the next one of the section
  // Places among the indices of the section: of the run, and of the last corner of its next triangle.
  size_t _start = 0, _end = 0, _third = 2;
};

template <class Interface>
class TriangleIterator : public Interface {
 public:
  HRESULT StartIteration(void*& handle, unsigned flags) override {
    return BeginState(handle, new TriangleWalk(GetMesh(), flags));
  }
  HRESULT GetNext(void* handle, Item& item) override {
    if (handle && static_cast<TriangleWalk*>(handle)->Next(item)) return S_OK;
    item = {};
    return handle ? E_FAIL : E_INVALIDARG;
  }
  // IterationState has no virtual destructor, so the type named here has to be the one that
  // StartIteration made.
  HRESULT EndIteration(void* handle) override { return EndState<TriangleWalk>(handle); }

 protected:
  virtual Mesh GetMesh() = 0;

  void AcceptTriangles(QORVizIteratorVisitor& visitor) override {
    TriangleWalk(GetMesh(), visitor.GetIterationFlags()).GoOn([&](Item& item) {
      visitor.VisitTriangle(item);
      return !visitor.IsStopped();
    });
  }
};

// Some primitives build their arrays for each reader: that waits until somebody wants the triangles.
class QORVizGPMeshIterator final : public IteratorOnGP<TriangleIterator<QORVizMeshIterator>> {
 public:
  explicit QORVizGPMeshIterator(QOR3DBoundingGP& gp) : IteratorOnGP(gp) {}

  HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere) override {
    sphere = QOR3DBoundingSphere(QORMathPointf(GetGP().GetSphereCenter()), GetGP().GetSphereRadius());
    return S_OK;
  }
  HRESULT GetBoundingBox(float* center, float* halfSize) override {
    std::copy_n(GetGP().GetBoxCenter(), 3, center);
    std::copy_n(GetGP().GetBoxDimensions(), 3, halfSize);
    return S_OK;
  }

 private:
  const QOR3DBoundingGP& GetGP() const { return static_cast<QOR3DBoundingGP&>(*_gp); }

  Mesh GetMesh() override {
    if (!_arrays) _arrays.emplace(GetGP());
    const auto size = [](const float* array, int count) {
      // A missing array or a count below 1 becomes size 0, which GetVertex and GetNormal refuse; a
      // negative count would otherwise turn into a huge one.
      return array && count > 0 ? static_cast<unsigned>(count) : 0;
    };
    return {_arrays->GetView(), _arrays->vertices, size(_arrays->vertices, _arrays->vertexFloats),
            _arrays->normals, size(_arrays->normals, _arrays->normalFloats)};
  }

  std::optional<QORMeshOfPrimitive> _arrays;
};

class QORViz3DFaceIterator : public TriangleIterator<QORVizFaceIterator> {
 public:
  // The face is kept by reference and not held, unlike the buffer, so whoever uses the iterator
  // without a graphic primitive has to keep the face alive.
  QORViz3DFaceIterator(QORViz3DFace& face, QORVizVertexBuffer& buffer)
      : _face(face), _buffer(QORHold(&buffer)) {}

  unsigned GetID() override { return _face.GetId(); }
  QORVizMeasurableIterator* GetMeasurableIterator() override {
    return QORVizCreateMeasurableIterator(&_face);
  }

  HRESULT GetPlane(QORMathPointf& origin, QORMathVectorf& normal) override {
    const Mesh mesh = GetMesh();
    // The buffer may hold the vertices of other faces too.
    Item first;
    // A plane needs one normal for the whole face; with normals by vertex, or without one good
    // triangle, this fails.
    if (!mesh.view.normal || !TriangleWalk(mesh, QORVizIterateVertices).Next(first)) return E_FAIL;
    origin = QORMathPointf(first.vertices[0]);
    normal = QORMathVectorf(mesh.view.normal);
    return S_OK;
  }

  QORVizMeshData* GetPrivateCopy() override {
    const Mesh mesh = GetMesh();
    auto copy = std::make_unique<QORVizMeshData>();
    tsl::robin_map<unsigned, unsigned> numbers;
    const auto renumber = [&](View::Section section, std::vector<unsigned>& indices) {
      for (unsigned i = 0, count = mesh.view.GetIndexCount(section); i < count; ++i) {
        // A vertex gets as its number how many came before it, over the three sections together:
        // indices 7, 9, 7 become 0, 1, 0, and vertices 7 and 9 are copied once.
        const auto [entry, isNew] = numbers.try_emplace(mesh.view.At(section, i), numbers.size());
        // One index beyond the vertices gives up the whole copy, where a walk would leave out that
        // triangle.
        if (isNew && !AddVertex(mesh, 3 * size_t{entry->first}, *copy)) return false;
        indices.push_back(entry->second);
      }
      return true;
    };
    if (!renumber(View::Triangles, copy->triangles) || !renumber(View::Strips, copy->strips) ||
        !renumber(View::Fans, copy->fans))
      return nullptr;
    const View& view = mesh.view;
    copy->stripLengths.assign(view.lengths[View::Strips],
                              view.lengths[View::Strips] + view.count[View::Strips]);
    copy->fanLengths.assign(view.lengths[View::Fans], view.lengths[View::Fans] + view.count[View::Fans]);
    return copy.release();
  }

 private:
  static bool AddVertex(const Mesh& mesh, size_t offset, QORVizMeshData& copy) {
    const float *const vertex = mesh.GetVertex(offset), *const normal = mesh.GetNormal(offset);
    for (int k = 0; vertex && k < 3; ++k) {
      copy.vertices.push_back(vertex[k]);
      // A zero normal stands in for a missing one, so that both arrays keep the same length.
      copy.normals.push_back(normal ? normal[k] : 0);
    }
    return vertex != nullptr;
  }

  Mesh GetMesh() override {
    View view;
    // An empty Mesh has no triangles, so the callers need no test of their own.
    if (!_face.GetView(view)) return {};
    const QORVizFaceVertices own(view, _buffer.get());
    view.normal = own.GetFaceNormal();
    return {view, own.GetPositions().data(), own.GetPositions().size(), own.GetNormals().data(),
            own.GetNormals().size()};
  }

  QORViz3DFace& _face;
  const QORHolder<QORVizVertexBuffer> _buffer;
};

using QORViz3DFaceGPIterator = IteratorOnGP<QORViz3DFaceIterator>;

}  // namespace

QORVizFaceIterator* CreateFaceIterator(QORGraphicPrimitive* gp) {
  const auto* const faceGP = AsKind<QOR3DFaceGP>(gp, QORVizMetaFace);
  int owned = 0;
  QORViz3DFace* const face = faceGP ? faceGP->GetVizPrimitive(owned) : nullptr;
  QORVizVertexBuffer* const buffer = face ? faceGP->GetVertexBuffer() : nullptr;
  return buffer ? new QORViz3DFaceGPIterator(*gp, *face, *buffer) : nullptr;
}

QORVizFaceIterator* CreateFaceIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer) {
  auto* const face = AsKind<QORViz3DFace>(primitive, QORVizMetaFace);
  // The face's own buffer goes before the one given.
  if (face && face->GetVertexBuffer()) buffer = face->GetVertexBuffer();
  return face && buffer ? new QORViz3DFaceIterator(*face, *buffer) : nullptr;
}

QORVizMeshIterator* CreateMeshIterator(QORGraphicPrimitive* gp) {
  if (gp && gp->IsAKindOf(QORVizMetaFace)) return CreateFaceIterator(gp);
  auto* const mesh = AsKind<QOR3DBoundingGP>(gp, QORVizMetaBounding);
  return mesh ? new QORVizGPMeshIterator(*mesh) : nullptr;
}
