/*
 * Holds polylines as indices into a vertex array and turns them into plain points when they are
 * written. The base class keeps no GPU storage and answers 0 for its ids; the VBO form overrides
 * those getters, through which Draw and the validity tests find its storage. There bit 31 of each
 * id records that the matching array was dropped, so setters, getters and destructor mask it.
 * Counts stay when arrays go, so a null pointer can come with a count above zero.
 */
#include "primitives/QOR3DIndexedLineGP.h"

#include <cstdlib>
#include <cstring>
#include <limits>
#include <vector>

#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "adapters/VisSGAdapter.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"

QORImplementClass(QOR3DIndexedLineGP, QORGraphicPrimitive);
QORImplementClass(QOR3DIndexedLineGPVBO, QOR3DIndexedLineGP);

namespace {

constexpr int OpenLine = 1;
constexpr int ClosedLine = 2;
constexpr unsigned IndexSpace = 0;
constexpr unsigned VertexSpace = 2;
constexpr uint32_t Dropped = 1u << 31;

// Zero and the largest 31-bit number both mean no storage: 0xFFFFFFFF given to a setter is kept as
// 0x7FFFFFFF and still counts as none.
bool IsStorage(unsigned id) {
  return id != 0 && id != ~Dropped;
}

}  // namespace

// Indices are copied in every mode. For the vertices, bit 0 of the mode asks for a copy, while
// mode 2 takes over the given array, which must then come from malloc because it is released with
// free.
QOR3DIndexedLineGP::QOR3DIndexedLineGP(const float* vertices, unsigned vertexCount, unsigned indexCount,
                                       const unsigned* indices, unsigned char packed, int lineType,
                                       int allocMode)
    : _vertices(const_cast<float*>(vertices)),
      _vertexCount(vertices ? vertexCount : 0),
      _lineType(lineType == ClosedLine && indexCount ? OpenLine : lineType),
      _allocMode(allocMode),
      _packed(packed != 0) {
  if (allocMode & 1 && vertices) {
    const size_t size = 3 * sizeof(float) * size_t{vertexCount};
    _vertices = static_cast<float*>(std::malloc(size));
    if (_vertices) {
      std::memcpy(_vertices, vertices, size);
    } else {
      // Without memory for the copy the line has no vertices, and the count of 0 keeps every index
      // out of range.
      _vertexCount = _allocMode = 0;
    }
  }
  if (indexCount == 0 || !indices) return;
  const bool closed = lineType == ClosedLine;
  // The indices 4, 7, 9 of a closed line become 4, 7, 9, 4. Its type was already turned to open
  // above, or the line would be closed twice.
  _indices = static_cast<unsigned*>(std::malloc((size_t{indexCount} + closed) * sizeof(unsigned)));
  if (!_indices) return;
  std::memcpy(_indices, indices, indexCount * sizeof(unsigned));
  // A closed line comes back to its first vertex.
  if (closed) _indices[indexCount] = indices[0];
  // Set last, so that a failed allocation leaves the count at 0.
  _indexCount = indexCount + closed;
}

QOR3DIndexedLineGP::~QOR3DIndexedLineGP() {
  if (_allocMode) std::free(_vertices);
  std::free(_indices);
}

// As this is noexcept, a new expression answers null without running the constructor if it gets no
// memory. The block has to go back through VisSGFree.
void* QOR3DIndexedLineGP::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DPolyline, QORGraphicPrimitive>>(size);
}
void QOR3DIndexedLineGP::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QOR3DIndexedLineGP::QueryInterface(const IID& iid, void** out) {
  return iid == IID_IVisSG3DPolyline || iid == IID_IVisSG3DCurve
             ? AnswerInterface(out)
             : QORGraphicPrimitive::QueryInterface(iid, out);
}

IVisSG3DPolyline* QOR3DIndexedLineGP::GetIVisSG3DPolyline() const {
  return static_cast<IVisSG3DPolyline*>(GetInterface());
}

void QOR3DIndexedLineGP::GetVertices(float*& vertices, unsigned& count) const {
  vertices = _vertices;
  count = _vertexCount;
}

void QOR3DIndexedLineGP::GetIndices(void*& indices, unsigned& count, unsigned char& packed,
                                    unsigned& width) const {
  indices = _indices;
  count = _indexCount;
  packed = _packed;
  width = 2;
}

void QOR3DIndexedLineGP::Draw(QORRender& render) {
  // The virtual tests fail for a line of the base class, so its counters are left alone.
  if (StorageIDVBOisValid()) render.UpdateFrameCounterOnGPUStorage(GetStorageIDVBO(), 1);
  if (StorageIDIBOisValid()) render.UpdateFrameCounterOnGPUStorage(GetStorageIDIBO(), 0);
  render.Draw3DIndexedLine(*this);
}

void QOR3DIndexedLineGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DIndexedLineGP(*this);
}

void QOR3DIndexedLineGP::Stream(QORStreamer& streamer, int writeTag) {
  std::vector<float> points;
  points.reserve(3 * size_t{_indexCount});
  for (unsigned i = 0; i < _indexCount; ++i) {
    // Packed index 5 and unpacked index 15 both lead to float 15, the x of the sixth vertex.
    const size_t offset = _packed ? 3 * size_t{_indices[i]} : size_t{_indices[i]};
    // A point that the line lacks stays one that nobody draws.
    if (offset + 3 <= 3 * size_t{_vertexCount})
      points.insert(points.end(), _vertices + offset, _vertices + offset + 3);
    else
      points.insert(points.end(), 3, std::numeric_limits<float>::quiet_NaN());
  }
  // The line borrows the points, so the vector is declared before it and outlives it.
  const QORHolder<QOR3DLineGP> line(
      QOROrThrow(new QOR3DLineGP(points.data(), static_cast<int>(_indexCount), QORBorrowPoints, _lineType)));
  line->Stream(streamer, writeTag);
}

// It comes back as an ordinary line.
void QOR3DIndexedLineGP::UnStream(QORStreamer&) {}

void QOR3DIndexedLineGP::SetStorageIDVBO(unsigned) {}
unsigned QOR3DIndexedLineGP::GetStorageIDVBO() const {
  return 0;
}
void QOR3DIndexedLineGP::SetStorageIDIBO(unsigned) {}
unsigned QOR3DIndexedLineGP::GetStorageIDIBO() const {
  return 0;
}
int QOR3DIndexedLineGP::StorageIDVBOisValid() const {
  return IsStorage(GetStorageIDVBO());
}
int QOR3DIndexedLineGP::StorageIDIBOisValid() const {
  return IsStorage(GetStorageIDIBO());
}

QOR3DIndexedLineGPVBO::QOR3DIndexedLineGPVBO(const float* vertices, unsigned vertexCount, unsigned indexCount,
                                             const unsigned* indices, unsigned char packed, int lineType,
                                             int allocMode)
    : QOR3DIndexedLineGP(vertices, vertexCount, indexCount, indices, packed, lineType, allocMode) {}

QOR3DIndexedLineGPVBO::~QOR3DIndexedLineGPVBO() {
  // Storage outlives the dropped arrays and still has to be freed here, so the mark is taken off
  // to get the real ids.
  const unsigned vertices = _vertexStorage & ~Dropped, indices = _indexStorage & ~Dropped;
  if (!IsStorage(vertices)) return;
  QORVisGPUStorageManager::sFreeStorageInAllManagers(vertices, VertexSpace);
  QORVisGPUStorageManager::sFreeStorageInAllManagers(indices, IndexSpace);
}

void QOR3DIndexedLineGPVBO::Stream(QORStreamer&, int) {}

void QOR3DIndexedLineGPVBO::SetStorageIDVBO(unsigned id) {
  // Replaces the low 31 bits and keeps the mark: 0x80000005 given id 9 becomes 0x80000009.
  _vertexStorage = (_vertexStorage & Dropped) | (id & ~Dropped);
}
unsigned QOR3DIndexedLineGPVBO::GetStorageIDVBO() const {
  return _vertexStorage & ~Dropped;
}
void QOR3DIndexedLineGPVBO::SetStorageIDIBO(unsigned id) {
  _indexStorage = (_indexStorage & Dropped) | (id & ~Dropped);
}
unsigned QOR3DIndexedLineGPVBO::GetStorageIDIBO() const {
  return _indexStorage & ~Dropped;
}

void QOR3DIndexedLineGPVBO::EmptyIndices() {
  if (!_indices) return;
  std::free(_indices);
  _indices = nullptr;
  _indexStorage |= Dropped;
}

// Borrowed vertices are merely forgotten. The cleared pointer also keeps the destructor from
// freeing owned ones again.
void QOR3DIndexedLineGPVBO::EmptyVertices() {
  if (!_vertices) return;
  if (_allocMode) std::free(_vertices);
  _vertices = nullptr;
  _vertexStorage |= Dropped;
}

// Also true of a line that had no arrays from the start, because emptying it sets no mark.
bool QOR3DIndexedLineGPVBO::HasArrays() const {
  return !((_indexStorage | _vertexStorage) & Dropped);
}
