/*
 * Turns the strips and lines of one canonical mesh into numbered faces and edges, as index ranges
 * or as primitives. The constructor takes the mesh, counts the elements by the type of the shape
 * and, if asked, fills or adopts the cache that hangs on the rep. The getters of single primitives
 * check the number, look in that cache and otherwise cut a range from the mesh and wrap it with a
 * shared vertex buffer. KeepNear narrows what later faces contain. Filling and removing the cache
 * happen under a mutex chosen by the address of the rep.
 */
#include "shapes/QOR3DCanonicalTopologyIterator.h"

#include <algorithm>
#include <mutex>
#include <numeric>
#include <span>

#include "System/QORMemoryGuard.h"
#include "System/QORNewOrThrow.h"
#include "System/QORStripes.h"
#include "graph/QORRepPath.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "picking/QORNearElements.h"
#include "shapes/QOR3DCanonicalShapes.h"

using Iterator = QOR3DCanonicalTopologyIterator;

namespace {

constexpr unsigned WideIndices = 2;
// The indices of the mesh count vertices, not floats: number 5 stands for the three floats from 15
// on.
constexpr unsigned char VertexNumbers = 1;

// The faces on both sides of each edge of a box.
constexpr int CuboidFaces[][2] = {{0, 1}, {0, 5}, {0, 4}, {0, 2}, {3, 4}, {3, 2},
                                  {3, 1}, {3, 5}, {1, 2}, {1, 5}, {4, 5}, {2, 4}};

// It may outlive the faces that it bounds.
class EdgeWithBuffer : public QORViz3DEdge {
 public:
  // Takes over the reference that comes with the buffer, so a caller passes what GetVertexBuffer
  // returned and doesn't release it.
  EdgeWithBuffer(const int* indices, int count, QORVizVertexBuffer* buffer)
      : QORViz3DEdge(indices, count, WideIndices, VertexNumbers, 1, 0, 0), _buffer(buffer) {}
  // The copy needs a reference of its own, since both destructors release one.
  EdgeWithBuffer(const EdgeWithBuffer& source)
      : QORViz3DEdge(source), _buffer(QORHold(source._buffer.get())) {}

  QORVizPrimitive* Duplicate() override { return new EdgeWithBuffer(*this); }
  QORVizVertexBuffer* GetVertexBuffer() const override { return _buffer.get(); }

 private:
  const QORHolder<QORVizVertexBuffer> _buffer;
};

// Has the vertices of a mesh where they are.
class BufferOfMesh : public QORVizOptimizedVertexBuffer {
 public:
  // Holding the mesh keeps its arrays alive behind the bare pointers that the getters return, even
  // when the iterator is gone.
  explicit BufferOfMesh(QOR3DCanonical::Mesh& mesh) : _mesh(QORHold(&mesh)) {}

  unsigned GetNumberOfVertices() const override { return Count(GetArrays().vertices); }
  unsigned GetNumberOfNormals() const override { return Count(GetArrays().normals); }
  const float* GetVerticesReadOnly() const override { return GetArrays().vertices.data(); }
  const float* GetNormalsReadOnly() const override { return GetArrays().normals.data(); }
  int HasVertices() const override { return GetNumberOfVertices() != 0; }
  int HasNormals() const override { return GetNumberOfNormals() != 0; }

 private:
  static unsigned Count(const std::vector<float>& floats) { return static_cast<unsigned>(floats.size() / 3); }
  const QOR3DCanonical::Mesh::Arrays& GetArrays() const { return _mesh->GetArrays(); }

  const QORHolder<QOR3DCanonical::Mesh> _mesh;
};

// Renders on several threads may meet at a rep.
constinit QORStripes<std::mutex> cacheMutexes;

// Moves the path's own position to its leaf, so a caller that is walking the path loses its place.
bool EndsAtShape(QORRepPath& path) {
  path.InitToLeafRep();
  return QORSysDynamicCast<QOR3DCanonicalRep>(path.NextElement()) != nullptr;
}

}  // namespace

// _mesh owns the reference that GetMesh hands over. Without a mesh both counts stay 0, so the
// range checks refuse every number before _mesh is used. Counting comes before UseCache, which
// fills and measures the cache by these counts.
Iterator::QOR3DCanonicalTopologyIterator(QOR3DCanonicalRep& rep, VizPrimitiveCacheBehavior behavior)
    : _rep(rep), _type(rep.GetCanonicalType()), _behavior(behavior) {
  QOR3DCanonical::Mesh* mesh = nullptr;
  rep.GetMesh(mesh);
  _mesh.reset(mesh);
  if (!mesh) return;
  CountElements();
  if (behavior & VizPrimitiveCacheFill) UseCache();
}

// Mesh, buffer and cache are shared, and the marks of KeepNear come along. The behavior is copied
// too, so with VizPrimitiveCacheRemove each of the two takes the cache off the rep when it goes.
Iterator::QOR3DCanonicalTopologyIterator(const Iterator& source)
    : _rep(source._rep),
      _type(source._type),
      _behavior(source._behavior),
      _cache(source._cache),
      _mesh(QORHold(source._mesh.get())),
      _buffer(QORHold(source._buffer.get())),
      _isNear(source._isNear),
      _faceCount(source._faceCount),
      _edgeCount(source._edgeCount) {}

Iterator::~QOR3DCanonicalTopologyIterator() {
  if (!(_behavior & VizPrimitiveCacheRemove)) return;
  // UseCache locks the same mutex, so the cache isn't removed while another iterator fills it.
  const std::lock_guard lock(cacheMutexes[&_rep]);
  RemoveVizPrimitiveCacheFromRep(&_rep);
}

// False leaves the iterator as it was, with whole faces. The marks act on strips that MakeFace
// takes from the mesh; a face that comes from the cache stays whole.
bool Iterator::KeepNear(QORRender& pick) {
  if (!_mesh) return false;
  const auto& [vertices, normals, strips, stripLengths, edges, edgeLengths] = _mesh->GetArrays();
  // They come in order; each lies between rows of vertices.
  const int* first = strips.data();
  // Each call moves first on by one strip, so this must run once for each strip, in ascending
  // order. A strip over vertices 10 to 19 gives ten points from float 30 on.
  const auto getStrip = [&](int i) {
    const auto [low, high] = std::ranges::minmax(std::span(first, size_t(stripLengths[i])));
    first += stripLengths[i];
    return QORNearElements::Element(&vertices[3 * size_t(low)], size_t(high - low) + 1);
  };
  constexpr int MoreThanABox = 8;
  const int count = static_cast<int>(stripLengths.size());
  const QORNearElements near(pick, static_cast<const QORRep*>(&_rep), count, getStrip, MoreThanABox);
  // From(i) is used as the first near strip at or after i, with count or more when there is none.
  if (near.From(0) >= count) return false;
  _isNear.assign(size_t(count), false);
  for (int i = near.From(0); i < count; i = near.From(i + 1)) _isNear[size_t(i)] = true;
  // GetVertexBuffer makes a buffer only when there is none, so without a cache it hands out this
  // one from here on.
  _buffer.reset(new BufferOfMesh(*_mesh));
  return true;
}

// CountElements and GetFace both build on this list: the mesh of such a shape has to end in two
// strips that are its caps.
bool Iterator::HasCaps() const {
  return _type == QOR3DCanonicalCylinder || _type == QOR3DCanonicalCone ||
         _type == QOR3DCanonicalPartialTorus || _type == QOR3DCanonicalCurvedPipe;
}

void Iterator::CountElements() {
  const bool isBox = _type == QOR3DCanonicalCuboid;
  // The mesh has a box as two closed loops and four segments, but here its twelve edges count one
  // by one.
  _edgeCount = static_cast<int>(isBox ? std::size(CuboidFaces) : _mesh->GetArrays().edgeLengths.size());
  _faceCount = isBox ? 6 : HasCaps() ? 3 : 1;
  if (_type != QOR3DCanonicalCone) return;
  double base, tip;
  static_cast<QOR3DCanonicalConeRep&>(_rep).GetRadii(base, tip);
  // A cone that runs to a point loses face 2. Face 1 still is the last strip but one, as the
  // arithmetic in GetFace doesn't depend on this count.
  if (tip <= 0) _faceCount = 2;
}

void Iterator::UseCache() {
  // Held during the whole fill, so the getters called below must not lock it again: std::mutex
  // isn't recursive.
  const std::lock_guard lock(cacheMutexes[&_rep]);
  const QORMemoryGuard guard;  // what is kept is whole
  QORCompositeTPtr<QORCompVizPrimitiveCache> cache;
  GetVizPrimitiveCacheFromRep(&_rep, cache, true);
  if (!cache) return;
  const size_t count = _edgeCount + _faceCount;
  // The size alone tells whether an existing cache fits, 18 for a box; another size means a new
  // fill. _cache is still null here, so GetEdge and GetFace build from the mesh instead of reading
  // a cache that is half full.
  if (cache->Size() != count) {
    cache->Clear();
    cache->Reserve(count);
    // Edges go in first, because GetFace looks for a face at _edgeCount + index. The temporary
    // holders give back the reference that each getter returns.
    for (int i = 0; i < _edgeCount; ++i) cache->PushBack(QORHolder<QORViz3DEdge>(GetEdge(i)).get());
    for (int i = 0; i < _faceCount; ++i) cache->PushBack(QORHolder<QORViz3DFace>(GetFace(i, nullptr)).get());
  }
  if (!cache->GetVertexBuffer())
    cache->SetVertexBuffer(QORHolder<QORVizVertexBuffer>(GetVertexBuffer()).get());
  // Adopted only when complete; otherwise the iterator goes on without a cache.
  if (cache->Size() == count) _cache = std::move(cache);
}

QORVizPrimitive* Iterator::GetCachedSubElement(int number) const {
  return _cache ? _cache->GetVizPrimitive(number) : nullptr;
}

// Ranges.

HRESULT Iterator::GetFace(int index, const int*& triangles, int& triangleCount, const int*& strips,
                          int& stripCount, const int*& stripLengths, const int*& fans, int& fanCount,
                          const int*& fanLengths, bool* isPlanar) const {
  if (index < 0 || index >= _faceCount) return E_FAIL;
  // Triangles and fans are passed on as the mesh gives them; only the strips are narrowed to the
  // face.
  _mesh->GetTriangles(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths);
  // The caps are the last two strips.
  const bool isFlat = _type == QOR3DCanonicalCuboid || index > 0;
  // Of ten strips, a cylinder has its side in 0 to 7, face 1 in 8 and face 2 in 9. A side of a box
  // is the strip with its own number, and other shapes start at 0.
  const int first = HasCaps() && index > 0 ? stripCount - 3 + index : index;
  // Strips lie end to end, so the lengths before the first one add up to its offset. They must be
  // summed before stripLengths moves on.
  strips += std::reduce(stripLengths, stripLengths + first);
  stripLengths += first;
  stripCount = isFlat ? 1 : HasCaps() ? stripCount - 2 : stripCount;
  if (isPlanar) *isPlanar = isFlat;
  return S_OK;
}

HRESULT Iterator::GetEdge(int index, int& count, const int*& indices) const {
  if (index < 0 || index >= _edgeCount) return E_FAIL;
  const int* lengths;
  _mesh->GetVisuEdges(count, lengths, indices);
  // A loop takes five indices, the fifth closing it, and a segment two. So edge 3 starts at 3,
  // edge 4 at 5, edge 8 at 10 and edge 11 at 16.
  if (_type == QOR3DCanonicalCuboid) {
    // The loops around both ends fall into their segments.
    indices += index < 4 ? index : index < 8 ? index + 1 : 2 * index - 6;
    count = 2;
  } else {
    indices += std::reduce(lengths, lengths + index);
    count = lengths[index];
  }
  return S_OK;
}

HRESULT Iterator::GetVertexBuffer(const float*& vertices, int& vertexFloats) const {
  return _mesh ? _mesh->GetVertices(vertices, vertexFloats) : E_FAIL;
}

HRESULT Iterator::GetVertexBuffer(const float*& vertices, int& vertexFloats, const float*& normals,
                                  int& normalFloats) const {
  return FAILED(GetVertexBuffer(vertices, vertexFloats)) ? E_FAIL : _mesh->GetNormals(normals, normalFloats);
}

HRESULT Iterator::GetFacesOfEdge(int edge, int& face1, int& face2) const {
  if (edge < 0 || edge >= _edgeCount) return E_FAIL;
  const bool isBox = _type == QOR3DCanonicalCuboid;
  face1 = isBox ? CuboidFaces[edge][0] : 0;
  face2 = isBox ? CuboidFaces[edge][1] : HasCaps() ? edge : 0;
  return S_OK;
}

// Primitives.

QORVizVertexBuffer* Iterator::GetVertexBuffer() const {
  // New primitives, such as the combined face, take the buffer of the cache too.
  if (_cache) return QORHold(_cache->GetVertexBuffer()).release();
  // Made once and kept, so that faces and edges share it. The method is const, yet this writes
  // _buffer without a lock.
  if (_mesh && !_buffer) {
    const QOR3DCanonical::Mesh::Arrays& mesh = _mesh->GetArrays();
    _buffer.reset(QORNewOrThrow<QORVizOptimizedMutableVertexBuffer>(
        static_cast<unsigned>(mesh.vertices.size() / 3), static_cast<unsigned>(mesh.normals.size() / 3),
        mesh.vertices.data(), mesh.normals.data(), nullptr, 0, nullptr, nullptr));
  }
  return QORHold(_buffer.get()).release();
}

// Null when KeepNear has ruled out every strip of the face. stripLengths must point into the
// mesh's own array, because its distance from the start tells which marks belong to these strips.
QORViz3DFace* Iterator::MakeFace(const int* strips, int stripCount, const int* stripLengths,
                                 bool isPlanar) const {
  const std::vector<float>& normals = _mesh->GetArrays().normals;
  // One normal serves a whole flat face, that of its first vertex. A mesh with no normal for that
  // vertex gives none.
  const float* const normal =
      isPlanar && size_t(strips[0]) < normals.size() / 3 ? &normals[3 * strips[0]] : nullptr;
  std::vector<int> nearStrips, nearLengths;
  if (!_isNear.empty()) {
    nearLengths.assign(stripLengths, stripLengths + stripCount);
    auto isNear = _isNear.begin() + (stripLengths - _mesh->GetArrays().stripLengths.data());
    for (int& length : nearLengths)
      if (!*isNear++) length = 0;
    nearStrips.reserve(size_t(std::reduce(nearLengths.begin(), nearLengths.end())));
    // A strip that isn't near keeps its place with length 0. Of lengths 6, 4 and 8 with only the
    // middle one near, nearLengths becomes 0, 4, 0 and nearStrips gets the four indices from 6 on.
    // strips advances by the full lengths, so stripLengths may be replaced only afterwards.
    for (int i = 0; i < stripCount; strips += stripLengths[i++])
      nearStrips.insert(nearStrips.end(), strips, strips + nearLengths[size_t(i)]);
    if (nearStrips.empty()) return nullptr;
    strips = nearStrips.data(), stripLengths = nearLengths.data();
  }
  return QORNewOrThrow<QORViz3DFace>(
      nullptr, 0, strips, stripCount, reinterpret_cast<const unsigned*>(stripLengths), nullptr, 0, nullptr,
      WideIndices, normal, VertexNumbers, 1, QORHolder<QORVizVertexBuffer>(GetVertexBuffer()).get());
}

QORViz3DFace* Iterator::GetFace(int index, bool* isPlanar) const {
  if (index < 0 || index >= _faceCount) return nullptr;
  if (auto* const face = dynamic_cast<QORViz3DFace*>(GetCachedSubElement(_edgeCount + index))) {
    // In the cache a flat face is known by its single normal, which MakeFace gives to no other.
    // The conversion changes the cached face itself, so whoever holds it sees that too.
    if (isPlanar) {
      face->Unpack();
      face->ConvertIndicesTo(WideIndices, 0);
      *isPlanar = face->GetNormalReadOnly() != nullptr;
    }
    return QORHold(face).release();
  }
  const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
  int triangleCount, stripCount, fanCount;
  bool isFlat = false;
  GetFace(index, triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths,
          &isFlat);
  if (isPlanar) *isPlanar = isFlat;
  return MakeFace(strips, stripCount, stripLengths, isFlat);
}

// All strips as one face, without a single normal even for a box. It is made anew at each call,
// and the marks of KeepNear apply to it.
QORViz3DFace* Iterator::GetCombinedFace() const {
  if (!_mesh) return nullptr;
  const QOR3DCanonical::Mesh::Arrays& mesh = _mesh->GetArrays();
  return MakeFace(mesh.strips.data(), static_cast<int>(mesh.stripLengths.size()), mesh.stripLengths.data(),
                  false);
}

QORViz3DEdge* Iterator::GetEdge(int index) const {
  int count;
  const int* indices;
  // This comes before the cache, where a number past the edges would meet a face.
  if (FAILED(GetEdge(index, count, indices))) return nullptr;
  if (auto* const edge = dynamic_cast<QORViz3DEdge*>(GetCachedSubElement(index)))
    return QORHold(edge).release();
  return QORNewOrThrow<EdgeWithBuffer>(indices, count, GetVertexBuffer());
}

// Paths.

HRESULT Iterator::GetSubElementFromQORRepPath(QORRepPath& path, QORViz3DFace*& face,
                                              QORViz3DEdge*& edge) const {
  // Cleared first, so that a caller finds null after every failure.
  face = nullptr, edge = nullptr;
  if (path.HasSubElement() != 1 || !EndsAtShape(path)) return E_INVALIDARG;
  const int number = *path.GetSubElementList()[0];
  if (number < 0 || number >= _edgeCount + _faceCount) return E_INVALIDARG;
  // Both are asked, and their range checks leave one. On a box 14 is past the edges and gives face
  // 2, while 3 gives edge 3 and the face index -9, hence null.
  edge = GetEdge(number);
  face = GetFace(number - _edgeCount, nullptr);
  return edge || face ? S_OK : E_FAIL;
}

HRESULT Iterator::GetSubElementsFromQORRepPath(QORRepPath& path, std::vector<QORViz3DFace*>& faces,
                                               std::vector<QORViz3DEdge*>& edges) const {
  if (!path.HasSubElement() || !EndsAtShape(path)) return E_INVALIDARG;
  // A number out of range turns the result to E_FAIL but doesn't stop the loop, so even then the
  // caller may have references to release. The vectors aren't cleared, and after KeepNear a face
  // in them may be null.
  HRESULT result = S_OK;
  for (const int* const number : path.GetSubElementList()) {
    if (*number < 0 || *number >= _edgeCount + _faceCount)
      result = E_FAIL;
    else if (*number < _edgeCount)
      edges.push_back(GetEdge(*number));
    else
      faces.push_back(GetFace(*number - _edgeCount, nullptr));
  }
  return result;
}
