/*
 * Keeps two extra tangents for each vertex in one float array beside the arrays of the base class.
 * The vertex count lives in the base class and gives both the size of that array, six floats a
 * vertex, and the place where its second half starts. So whatever changes the count has to bring
 * the array along: Allocate, EnsureCapacity and Swap each handle both. The mutable class at the
 * end adds constructors and an edit helper, but no data.
 */
#include "mesh/QORViz3DFaceVertexBufferGPUTessellation.h"

#include <cstdlib>
#include <utility>

#include "mesh/QORVizArrays.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"

using Buffer = QORViz3DFaceVertexBufferGPUTessellation;
using MutableBuffer = QORViz3DFaceMutableVertexBufferGPUTessellation;

// Copies the bar tangents into an array of its own; the size comes from the source's vertex count.
Buffer::QORViz3DFaceVertexBufferGPUTessellation(const Buffer& source)
    : QORViz3DFaceVertexBuffer(source),
      _barTangents(QORVizCopyFloats(source._barTangents, size_t{6} * source.GetNumberOfVertices())) {}

// Takes no bar tangents: the field stays null, and HasBarTangents answers 0 until Allocate has
// made the array.
Buffer::QORViz3DFaceVertexBufferGPUTessellation(unsigned vertexCount, unsigned normalCount, float* vertices,
                                                float* normals, float* textures, int textureDimension,
                                                float* uv, float* tangents, unsigned flags)
    : QORViz3DFaceVertexBuffer(vertexCount, normalCount, vertices, normals, textures, textureDimension, uv,
                               tangents, flags) {}

Buffer::~QORViz3DFaceVertexBufferGPUTessellation() {
  FreeArray(_barTangents);
}

// The vertex count must change hands together with the array. With only one of them swapped,
// GetBarTangent2 would point to the wrong float.
void Buffer::Swap(Buffer* other) {
  if (!other) return;
  QORViz3DFaceVertexBuffer::Swap(other);
  std::swap(_barTangents, other->_barTangents);
}

HRESULT Buffer::Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                         int uv, int tangents, int zeroFill) {
  // The old array goes first, and a new one is made only if the base class succeeds.
  FreeArray(_barTangents);
  const HRESULT result = QORViz3DFaceVertexBuffer::Allocate(vertexCount, normalCount, textures,
                                                            textureDimension, uv, tangents, zeroFill);
  if (SUCCEEDED(result)) _barTangents = QORVizNewFloats(size_t{6} * vertexCount, true);
  return result;
}

HRESULT Buffer::EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                               int uv, int tangents) {
  // Both halves must grow or shrink separately, because the second starts right after the first.
  // From 4 to 6 vertices its start moves from float 12 to float 18. This runs before the call to
  // the base class, while GetNumberOfVertices still gives the old count.
  if (_barTangents && vertexCount != GetNumberOfVertices()) {
    float* const resized =
        QORVizResizeBlocks(_barTangents, 2, size_t{3} * GetNumberOfVertices(), size_t{3} * vertexCount);
    FreeArray(_barTangents);
    _barTangents = resized;
  } else if (!IsOwner()) {
    _barTangents = QORVizCopyFloats(_barTangents, size_t{6} * vertexCount);
  }
  return QORViz3DFaceVertexBuffer::EnsureCapacity(vertexCount, normalCount, textures, textureDimension, uv,
                                                  tangents);
}

void Buffer::Empty() {
  FreeArray(_barTangents);
  QORViz3DFaceVertexBuffer::Empty();
}

// Reports 1 in both cases, but a buffer that does not own its arrays returns before dropping them.
void Buffer::EmptyVBO(unsigned& released) {
  released = 1;
  if (!IsOwner()) return;
  FreeArray(_barTangents);
  DropUploadedArrays();
}

unsigned Buffer::GetNumberOfBarTangents() const {
  return _barTangents ? GetNumberOfVertices() : 0;
}
const float* Buffer::GetBarTangent1ReadOnly() const {
  return _barTangents;
}
// With 4 vertices the second tangents start at float 12. Without the null check, a missing array
// would give a bad pointer that is not null.
const float* Buffer::GetBarTangent2ReadOnly() const {
  return _barTangents ? _barTangents + size_t{3} * GetNumberOfVertices() : nullptr;
}
int Buffer::HasBarTangents() const {
  return _barTangents != nullptr;
}
float* Buffer::GetBarTangent1() {
  return _barTangents;
}
float* Buffer::GetBarTangent2() {
  return const_cast<float*>(GetBarTangent2ReadOnly());
}

// Mode 3 answers the size of the object alone. Mode 0 gives what the base class reports in mode 0,
// and other modes add the size of this object to that.
unsigned Buffer::GetSizeInBytes(int mode) const {
  if (mode == 3) return sizeof(Buffer);
  return QORViz3DFaceVertexBuffer::GetSizeInBytes(0) + (mode ? sizeof(Buffer) : 0);
}

MutableBuffer::QORViz3DFaceMutableVertexBufferGPUTessellation(const Buffer& source) : Buffer(source) {}

MutableBuffer::QORViz3DFaceMutableVertexBufferGPUTessellation(unsigned vertexCount, unsigned normalCount,
                                                              float* vertices, float* normals,
                                                              float* textures, int textureDimension,
                                                              float* uv, float* tangents, unsigned flags)
    : Buffer(vertexCount, normalCount, vertices, normals, textures, textureDimension, uv, tangents, flags) {}

// Makes a new helper for this buffer at each call.
l_QORVizVertexBufferEditHelper* MutableBuffer::GetEditHelper_Impl() {
  return new l_QORVizEditHelperOf(this);
}
