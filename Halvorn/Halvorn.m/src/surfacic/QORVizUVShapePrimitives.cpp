/*
 * Copies, frees and hands out what UV primitives know about their shape, and turns it into
 * tangents. Canonical primitives hold a counted reference to a geometry and compute tangents from
 * the positions of their points. Standard ones lend a stored float array, and polar ones unpack
 * codes. Each way reports through the same three outputs, the array, its count and whether the
 * caller frees it. The two QORVizGetTangents functions hide these differences: they pick decoding
 * or computing, copy the result into a vector and free what was allocated.
 */
#include "surfacic/QORVizUVShapePrimitives.h"

#include "System/QORNewOrThrow.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizCompressNormal.h"

namespace {

// Two 16-bit words and one byte make a code. The words of all points come first, so 4 points take
// 20 bytes, with the single bytes starting at offset 16.
constexpr size_t BytesOfCode = 5;

// Makes a deep copy, so that a primitive and its duplicate each free their own array. The memory
// has to come from PermanentAllocate, because QORVizArrayFreer gives it back with
// PermanentDeallocate. A missing source or a size of zero gives null.
template <class T>
QORVizPooledArray<T> Copy(const QORVizPooledArray<T>& source, size_t bytes) {
  if (!source || bytes == 0) return nullptr;
  void* const copy = QORVizAllocator::PermanentAllocate(bytes);
  if (!copy) throw std::bad_alloc();
  return QORVizPooledArray<T>(static_cast<T*>(std::memcpy(copy, source.get(), bytes)));
}

// The array comes from malloc and so must go back through free, not through the pool. `mustFree`
// is set before the allocation and stays 1 when that fails; `tangents` is null then, which free
// accepts. With no points, a null array counts as success.
template <class T>
HRESULT MakeRoom(T*& tangents, unsigned count, unsigned& mustFree, int allocate) {
  mustFree = allocate != 0;
  if (allocate) tangents = static_cast<T*>(std::malloc(size_t{3} * count * sizeof(T)));
  return tangents || count == 0 ? S_OK : E_OUTOFMEMORY;
}

// The caller's `count` must already be the number of points, as it alone tells where the single
// bytes start: after 2 * count words. Missing codes fail before `tangents` and `mustFree` are
// touched.
template <class T>
HRESULT Decode(const unsigned short* codes, unsigned count, T*& tangents, unsigned& mustFree, int allocate,
               auto... options) {
  if (!codes && count != 0) return E_FAIL;
  const HRESULT result = MakeRoom(tangents, count, mustFree, allocate);
  if (SUCCEEDED(result))
    DecodePolarVectors35(count, reinterpret_cast<const unsigned char*>(codes + size_t{2} * count), codes,
                         tangents, options...);
  return result;
}

// Starts all outputs at zero because a failing `compute` may leave them as they were. The floats
// are copied before the array is freed, and it is freed only on request: standard primitives lend
// their own. Failure gives an empty vector.
std::vector<float> TakeTangents(auto&& compute) {
  float* tangents = nullptr;
  unsigned count = 0, mustFree = 0;
  std::vector<float> taken;
  if (SUCCEEDED(compute(tangents, count, mustFree)) && tangents)
    taken.assign(tangents, tangents + size_t{3} * count);
  if (mustFree) std::free(tangents);
  return taken;
}

}  // namespace

// Ids 0 and NoStorage stand for no storage, so nothing is freed for them. The copy constructor
// leaves the id at 0, which keeps a duplicate from freeing the storage of its source.
QORVizUVStorage::~QORVizUVStorage() {
  if (StorageIDisValid()) QORVisGPUStorageManager::sFreeStorageInAllManagers(_id, 0);
}

// Faces.

QORVizUV3DCanonicalFace::QORVizUV3DCanonicalFace(const QORVizUV3DCanonicalFace& source)
    : QORVizUV3DFace(source), _geometry(QORHold(source._geometry.get())), _distance(source._distance) {}

QORVizUV3DCanonicalFace::QORVizUV3DCanonicalFace(const unsigned* triangles, unsigned triangleCount,
                                                 const unsigned* strips, unsigned stripCount,
                                                 const unsigned* stripLengths, const unsigned* fans,
                                                 unsigned fanCount, const unsigned* fanLengths,
                                                 const float* normal, unsigned char withVertexBuffer,
                                                 const QORVizVertexBuffer* buffer, QORUVGeometry* geometry)
    : QORVizUV3DFace(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths,
                     normal, withVertexBuffer, buffer) {
  // Has to follow the base constructor, since SetGeometry reads the normal that the base was
  // given.
  SetGeometry(geometry);
}

QORVizUV3DCanonicalFace::QORVizUV3DCanonicalFace(const void* triangles, unsigned triangleCount,
                                                 const void* strips, unsigned stripCount,
                                                 const unsigned* stripLengths, const void* fans,
                                                 unsigned fanCount, const unsigned* fanLengths,
                                                 unsigned indexType, const float* normal,
                                                 unsigned char packed, unsigned char withVertexBuffer,
                                                 const QORVizVertexBuffer* buffer, QORUVGeometry* geometry)
    : QORVizUV3DFace(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths,
                     indexType, normal, packed, withVertexBuffer, buffer) {
  SetGeometry(geometry);
}

void QORVizUV3DCanonicalFace::Empty() {
  SetGeometry(nullptr);
  QORVizUV3DFace::Empty();
}

// For a plane on a face with one normal, the reference is dropped and only the fourth coefficient
// stays; GetGeometry joins it with the normal again. Any other shape, or a face without a single
// normal, keeps the geometry itself.
void QORVizUV3DCanonicalFace::SetGeometry(QORUVGeometry* geometry) {
  const float* const normal = GetNormalReadOnly();
  const QORHolder<QORUVPlane> plane(geometry && normal ? geometry->GetPlane() : nullptr);
  _geometry = QORHold(plane ? nullptr : geometry);
  // Equation (0, 0, 1, -5) with face normal (0, 0, -1) has a negative dot product, so -5 becomes
  // 5, and (0, 0, -1, 5) is the same plane.
  _distance = plane ? plane->GetEquation()[3] : 0;
  // The same plane may be given with the opposite normal.
  if (plane && QORMathVectorf(plane->GetEquation()) * QORMathVectorf(normal) < 0) _distance = -_distance;
}

// The caller gets a reference of its own to release. A plane is built anew at each call, so two
// calls give different objects.
QORUVGeometry* QORVizUV3DCanonicalFace::GetGeometry() {
  const float* const normal = _geometry ? nullptr : GetNormalReadOnly();
  return normal ? QORNewOrThrow<QORUVPlane>(normal[0], normal[1], normal[2], _distance)
                : QORHold(_geometry.get()).release();
}

// Edges.

void QORVizUV3DCanonicalEdge::Empty() {
  QORVizUV3DEdge::Empty();
  _geometry.reset();
}

// Since null leaves the present shape in place, Empty is what lets go of it.
void QORVizUV3DCanonicalEdge::SetGeometry(QORUVGeometry* geometry) {
  if (geometry) _geometry = QORHold(geometry);
}

HRESULT QORVizUV3DCanonicalEdge::ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree,
                                                 QORVizVertexBuffer* buffer, int allocate,
                                                 QORViz3DFace* face) {
  if (!_geometry || !buffer) return E_FAIL;
  const void* indices;
  unsigned type;
  // An edge has separate indices for each of its faces, and they must fit `buffer`. Any face other
  // than the second, null included, selects those of the first.
  GetIndicesInFace(face && face == GetFace2() ? GetFace2() : GetFace1(), indices, count, type);
  if (const HRESULT result = MakeRoom(tangents, count, mustFree, allocate); FAILED(result)) return result;
  return _geometry->ComputeTangents(type, IsPacked(), indices, buffer->GetVerticesReadOnly(), count,
                                    tangents);
}

// GetSize can be used here because the base part is copied first. Ten points take 120 bytes.
QORVizUV3DStdEdge::QORVizUV3DStdEdge(const QORVizUV3DStdEdge& source)
    : QORVizUV3DEdge(source), _tangents(Copy(source._tangents, 3 * sizeof(float) * GetSize())) {}

// Lends the edge's own array whatever `allocate` says, so the caller must neither free it nor use
// it once the edge is gone or has new tangents. Without tangents it still answers S_OK, with a
// null array.
HRESULT QORVizUV3DStdEdge::ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree,
                                           QORVizVertexBuffer*, int, QORViz3DFace*) {
  count = GetSize(), mustFree = 0;
  tangents = count == 0 ? nullptr : _tangents.get();
  return S_OK;
}

using PolarEdge = QORVizUV3DStdEdgeWithPolarTangents;

PolarEdge::QORVizUV3DStdEdgeWithPolarTangents(const PolarEdge& source)
    : QORVizUV3DStdEdge(source), _codes(Copy(source._codes, BytesOfCode * GetSize())) {}

HRESULT PolarEdge::ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree,
                                   QORVizVertexBuffer* buffer, int allocate, QORViz3DFace* face) {
  // Passes over the version of QORVizUV3DStdEdge on purpose: that one would answer S_OK with the
  // float array, which SetTangents of this class doesn't fill.
  return QORViz3DEdge::ComputeTangents(tangents, count, mustFree, buffer, allocate, face);
}

HRESULT PolarEdge::DecodeTangents(double*& tangents, unsigned& count, unsigned& mustFree, QORVizVertexBuffer*,
                                  int allocate) {
  // `count` is assigned before the call, so the caller learns the number of points even when there
  // are no codes.
  return Decode(_codes.get(), count = GetSize(), tangents, mustFree, allocate);
}

HRESULT PolarEdge::DecodeTangents(float*& tangents, unsigned& count, unsigned& mustFree, QORVizVertexBuffer*,
                                  int allocate, int normalize) {
  return Decode(_codes.get(), count = GetSize(), tangents, mustFree, allocate, normalize);
}

// Lines.

HRESULT QORVizUV3DCanonicalLine::ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree,
                                                 int allocate) {
  if (!_geometry) return E_FAIL;
  const float* points;
  unsigned kind;
  // A line has its points itself, so unlike an edge it needs neither indices nor a buffer.
  GetReadOnly(&points, &count, &kind);
  const HRESULT result = MakeRoom(tangents, count, mustFree, allocate);
  return FAILED(result) ? result : _geometry->ComputeTangents(points, count, tangents);
}

// Lends its array under the same terms as the standard edge: `mustFree` is 0, and a null array
// comes with S_OK.
HRESULT QORVizUV3DStdLine::ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree, int) {
  count = GetPointCount(), mustFree = 0;
  tangents = count == 0 ? nullptr : _tangents.get();
  return S_OK;
}

HRESULT QORVizUV3DStdLineWithPolarTangents::DecodeTangents(double*& tangents, unsigned& count,
                                                           unsigned& mustFree, int allocate) {
  return Decode(_codes.get(), count = GetPointCount(), tangents, mustFree, allocate);
}

HRESULT QORVizUV3DStdLineWithPolarTangents::DecodeTangents(float*& tangents, unsigned& count,
                                                           unsigned& mustFree, int allocate, int normalize) {
  return Decode(_codes.get(), count = GetPointCount(), tangents, mustFree, allocate, normalize);
}

// The polar type is tested first, as its tangents come from DecodeTangents. It needs no buffer and
// gets null; the last two arguments ask for allocation and normalized vectors.
std::vector<float> QORVizGetTangents(QORVizUV3DEdge& edge, QORVizVertexBuffer* buffer, QORViz3DFace* face) {
  auto* const polar = dynamic_cast<PolarEdge*>(&edge);
  return TakeTangents([&](auto&... out) {
    return polar ? polar->DecodeTangents(out..., nullptr, 1, 1)
                 : edge.ComputeTangents(out..., buffer, 1, face);
  });
}

std::vector<float> QORVizGetTangents(QORVizUV3DLine& line) {
  auto* const polar = dynamic_cast<QORVizUV3DStdLineWithPolarTangents*>(&line);
  // `out` stands for the array, the count and `mustFree`, in that order.
  return TakeTangents([&](auto&... out) {
    return polar ? polar->DecodeTangents(out..., 1, 1) : line.ComputeTangents(out..., 1);
  });
}
