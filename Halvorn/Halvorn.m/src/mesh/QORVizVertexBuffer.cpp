/*
 * Gives vertex buffers their allocation, their end of life, the flags for edits and GPU updates,
 * and default answers for optional features. The flags share one atomic word with the share count,
 * so they are changed by atomic bit operations that leave the count alone. Cached picks are
 * dropped whenever an edit starts or ends and when the buffer dies. A derived class overrides the
 * defaults for the features it supports.
 */
#include "mesh/QORVizVertexBuffer.h"

#include "base/QORVizAllocator.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "graph/QORRepCallbackManager.h"
#include "mesh/QORVizFaceTree.h"
#include "picking/QORNearElements.h"

namespace {

// What picks know of the vertices.
void ForgetPicks(const QORVizVertexBuffer& buffer) {
  QORVizFaceTree::Forget(buffer);
  QORNearElements::Forget(buffer);
}

}  // namespace

// As this is noexcept, a null from the allocator makes the new expression yield null without
// running the constructor.
void* QORVizVertexBuffer::operator new(size_t size) noexcept {
  return QORVizAllocator::PermanentAllocate(size);
}
void QORVizVertexBuffer::operator delete(void* buffer) {
  QORVizAllocator::PermanentDeallocate(buffer);
}

QORVizVertexBuffer::~QORVizVertexBuffer() {
  ForgetPicks(*this);
  // The derived part is already destroyed here, so a callback must not call the pure virtual
  // getters. The storage is freed afterwards, so its ID still holds during the callbacks.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORVizVertexBufferCallbacks(
      RepEvent::QORVizVertexBufferDeleted, this);
  if (StorageIDisValid()) QORVisGPUStorageManager::sFreeStorageInAllManagers(GetStorageID(), 0);
}

unsigned QORVizVertexBuffer::GetSizeInBytes(int mode) const {
  if (mode == 3) return sizeof(QORVizVertexBuffer);
  // With 100 vertices, 100 normals and 100 textures of 2 components this gives 600 + 200 floats,
  // or 3200 bytes in mode 0. Extra coordinate sets and bar tangents are not counted.
  unsigned floats = 3 * (GetNumberOfVertices() + GetNumberOfNormals());
  if (HasUV()) floats += 2 * GetNumberOfUV();
  if (HasTextures()) floats += GetNumberOfTextureCoordinates() * GetNumberOfTextures();
  if (HasTangents()) floats += 3 * GetNumberOfTangents();
  if (HasBinormals()) floats += 3 * GetNumberOfBinormals();
  return sizeof(float) * floats + (mode > 0 ? sizeof(QORVizVertexBuffer) : 0);
}

void QORVizVertexBuffer::SetRequestUpdateVBO(unsigned char request) {
  // Only 1 sets the bit; any other value clears it. A separate load and store could lose a share
  // that another thread counts in between.
  request == 1 ? _share.fetch_or(UpdateRequested) : _share.fetch_and(~UpdateRequested);
}
unsigned char QORVizVertexBuffer::GetRequestUpdateVBO() const {
  return (_share.load(std::memory_order_relaxed) & UpdateRequested) != 0;
}
void QORVizVertexBuffer::SetInEdition(int on) {
  // Done at both ends of an edit, since a pick made during it may have cached positions that
  // changed afterwards.
  ForgetPicks(*this);
  on ? _share.fetch_or(InEdition) : _share.fetch_and(~InEdition);
}

// What a buffer does that knows nothing of the matter.

unsigned QORVizVertexBuffer::GetTotalNumberOfVertices() const {
  return GetNumberOfVertices();
}
void QORVizVertexBuffer::SetTotalNumberOfVertices(unsigned) {}
HRESULT QORVizVertexBuffer::SetComponentsInFile(unsigned vertexCount, unsigned normalCount, int textures,
                                                int textureDimension, int uv, int tangents) {
  // The last argument asks for arrays filled with zeros.
  return Allocate(vertexCount, normalCount, textures, textureDimension, uv, tangents, 1);
}
int QORVizVertexBuffer::TCsHaveBeenUpdated() const {
  return 0;
}
void QORVizVertexBuffer::SetTCsHaveBeenUpdated(int) {}
unsigned QORVizVertexBuffer::GetNumberOfBarTangents() const {
  return 0;
}
const float* QORVizVertexBuffer::GetBarTangent1ReadOnly() const {
  return nullptr;
}
const float* QORVizVertexBuffer::GetBarTangent2ReadOnly() const {
  return nullptr;
}
int QORVizVertexBuffer::HasBarTangents() const {
  return 0;
}
int QORVizVertexBuffer::HasTexturesInFile() const {
  return HasTextures();
}
int QORVizVertexBuffer::HasTangentBinormalsInFile() const {
  // Both are needed: tangents without binormals count as none.
  return HasTangents() && HasBinormals();
}
unsigned QORVizVertexBuffer::GetNumberOfTextureCoordinatesInFile() const {
  return 0;
}
int QORVizVertexBuffer::HasUVInFile() const {
  return HasUV();
}
HRESULT QORVizVertexBuffer::ComputeTextures(const QORMappingOperator&, const QORUnicodeString&,
                                            QORBaseUnknown*, const float*) {
  return E_NOTIMPL;
}
HRESULT QORVizVertexBuffer::ComputeTextures(const QORMappingOperator&, QORBaseUnknown*, const float*) {
  return E_NOTIMPL;
}
bool QORVizVertexBuffer::HandleHostTextures(QORHostTextures) {
  return false;
}
HRESULT QORVizVertexBuffer::ComputeTangentBinormal(QORViz3DFace*) {
  return E_NOTIMPL;
}
unsigned QORVizVertexBuffer::GetNumberOfUnstreamedVertices() const {
  return 0;
}
unsigned QORVizVertexBuffer::GetNumberOfUnstreamedNormals() const {
  return 0;
}
HRESULT QORVizVertexBuffer::EnsureCapacity(unsigned, unsigned, int, int, int, int) {
  return E_NOTIMPL;
}
float* QORVizVertexBuffer::GetBarTangent1() {
  return nullptr;
}
float* QORVizVertexBuffer::GetBarTangent2() {
  return nullptr;
}
HRESULT QORVizVertexBuffer::SetTextures(const float*, int, unsigned) {
  return E_NOTIMPL;
}
HRESULT QORVizVertexBuffer::SetUV(const float*, unsigned) {
  return E_NOTIMPL;
}
l_QORVizVertexBufferEditHelper* QORVizVertexBuffer::GetEditHelper_Impl() {
  // Null marks the buffer as not mutable. Reset of the edit helper still succeeds on it, but the
  // operations that follow answer E_FAIL, null or 0.
  return nullptr;
}
HRESULT QORVizVertexBuffer::AddTextureCoordinateSet(const QORVisTextureCoordinateSet*) {
  // The set is not touched here, so it stays with the caller.
  return E_NOTIMPL;
}
