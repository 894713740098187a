/*
 * Keeps the standard vertex data in two memory blocks and finds each array from the counts and
 * flags. Allocate drops the old content, makes the blocks and points the standard sets of
 * coordinates into them; the copying constructor then fills them through the getters.
 * ComputeTangentBinormal may replace the second block later and has to point the sets anew.
 * Blocks, counts and sets lie in one Content, which is swapped or emptied as a whole, while the
 * reference count stays with the object.
 */
#include "mesh/QORVizOptimizedVertexBuffer.h"

#include <algorithm>
#include <utility>

#include "System/QORFatalError.h"
#include "System/QORMemoryGuard.h"
#include "System/QORReferenceCount.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizAllocator.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizTangents.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"

using Buffer = QORVizOptimizedVertexBuffer;
using Set = QORVisTextureCoordinateSet;

namespace {

// Places in the list of sets, in the order in which ResetTextCoordSets adds them. Extra sets
// follow, so extra set 0 is at place 2.
enum StandardSet : size_t { UVSet, TextureSet, StandardSetCount };

}  // namespace

Buffer::QORVizOptimizedVertexBuffer() {
  Buffer::ResetTextCoordSets();
}

Buffer::QORVizOptimizedVertexBuffer(unsigned vertexCount, unsigned normalCount, const float* vertices,
                                    const float* normals, const float* textures, int textureDimension,
                                    const float* uv, const float* tangents) {
  // The block has room for 3 components a vertex, so other dimensions are treated as no textures.
  if (textureDimension < 1 || textureDimension > 3) textures = nullptr;
  // A missing array gets a count of 0, so the copies below never read from null. After a failure
  // the buffer is left empty.
  if (FAILED(Buffer::Allocate(vertices ? vertexCount : 0, normals ? normalCount : 0, textures != nullptr,
                              textures ? textureDimension : 0, uv != nullptr, tangents != nullptr, 0)))
    return;
  const size_t count = _content.vertexCount;
  std::copy_n(vertices, 3 * count, GetVertices());
  std::copy_n(normals, size_t{3} * _content.normalCount, GetNormals());
  if (uv) std::copy_n(uv, 2 * count, GetUV());
  // All tangents come first, then all binormals: with 4 vertices, floats 0 to 11 and 12 to 23.
  if (tangents) std::copy_n(tangents, 6 * count, GetTangents());
  // Not a plain copy, since the source may have 1 or 2 components where the block has 3. The set
  // already points into the block, thanks to Allocate.
  if (textures) _content.sets[TextureSet]->SupplyCoordinates(vertexCount, textureDimension, textures, TCCopy);
}

Buffer::~QORVizOptimizedVertexBuffer() {
  // Release does not take off the last reference, so a buffer that ends in the regular way still
  // counts 1.
  if (QORVisBaseEnv::GetCheckLifecycle() == 1 && _references != 1)
    QORFatalError("AssertionFailed:GetRefCount() == 1", nullptr, __FILE__, __LINE__);
}

unsigned Buffer::AddRef() {
  return _references.fetch_add(1, std::memory_order_relaxed) + 1;
}

unsigned Buffer::Release() {
  if (const uint32_t left = QORReleaseUnlessLast(_references)) return left;
  // The scheduler may take over the destruction; the buffer is deleted here only if it declines.
  // Either way, no member may be used afterwards.
  if (!QORVisualizationScheduler::DestroyVertexBuffer(this)) delete this;
  return 0;
}

void Buffer::Swap(Buffer* other) {
  // The blocks change owner without moving in memory, so the sets, which go with them, still point
  // to the right places.
  if (other) std::swap(_content, other->_content);
}

void Buffer::FreeBlock::operator()(float* block) const {
  QORVizArrayPool::FreeArray(0, block);
}

bool Buffer::NewBlock(size_t floats, bool zeroFill, Block& block) {
  block.reset(static_cast<float*>(QORVizArrayPool::AllocateArray(floats * sizeof(float))));
  if (!block && floats != 0) QORMemoryGuard::NoMemory();
  if (block && zeroFill) std::fill_n(block.get(), floats, 0.f);
  // Null is a success when no floats were asked for.
  return block || floats == 0;
}

HRESULT Buffer::Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                         int uv, int tangents, int zeroFill) {
  // The old content goes first, so it is lost even if the allocation fails, and pointers from the
  // getters end here.
  Buffer::Empty();
  Buffer::ResetTextCoordSets();
  const size_t count = vertexCount;
  Block geometry, attributes;
  // With 4 vertices, 4 normals and UV this makes 5 * 4 + 3 * 4 = 32 floats: positions from 0,
  // normals from 12, UV from 24.
  if (!NewBlock((uv ? 5 : 3) * count + size_t{3} * normalCount, zeroFill, geometry)) return E_OUTOFMEMORY;
  if (!NewBlock(((textures ? 3 : 0) + (tangents ? 6 : 0)) * count, zeroFill, attributes)) return E_FAIL;
  _content.geometry = std::move(geometry);
  _content.attributes = std::move(attributes);
  _content.vertexCount = vertexCount;
  _content.normalCount = normalCount;
  _content.textureDimensionInFile = textureDimension & 3;
  _content.hasTextures = textures != 0;
  _content.hasUV = uv != 0;
  _content.hasTangents = tangents != 0;
  // Must come last, because the getters it uses work out the places from the counts and flags set
  // above.
  PlaceStandardSets();
  return S_OK;
}

void Buffer::PlaceStandardSets() {
  const unsigned count = _content.vertexCount;
  if (const float* const uv = GetUVReadOnly())
    _content.sets[UVSet]->SupplyCoordinates(count, 2, uv, TCReference);
  if (const float* const textures = GetTexturesReadOnly())
    _content.sets[TextureSet]->SupplyCoordinates(count, 3, textures, TCReference);
}

void Buffer::Empty() {
  // Removes even the two standard sets; they must be restored before PlaceStandardSets can index
  // them.
  _content = {};
}

void Buffer::ResetTextCoordSets() {
  _content.sets.clear();
  for (const char* name : {Set::s_LegacyUVSet, Set::s_DefaultTCSet})
    _content.sets.push_back(std::make_unique<Set>(name));
  _content.hasUV = _content.hasTextures = false;
  _content.textureDimensionInFile = 0;
}

HRESULT Buffer::AddTextureCoordinateSet(const Set* set) {
  if (!set) return E_INVALIDARG;
  if (_content.sets.empty()) ResetTextCoordSets();
  if (GetTextureCoordinateSetConst(set->GetIdentifier())) return E_FAIL;
  // From here on the buffer owns the set and will delete it. A refused set, such as one whose
  // identifier is taken, stays with the caller.
  _content.sets.emplace_back(const_cast<Set*>(set));
  return S_OK;
}

unsigned Buffer::GetNumberOfExtraTextureCoordinateSets() const {
  // The list is either empty or holds at least the standard sets, so the subtraction cannot wrap.
  return static_cast<unsigned>(_content.sets.empty() ? 0 : _content.sets.size() - StandardSetCount);
}

const Set* Buffer::GetExtraTextureCoordinateSetConst(unsigned index) const {
  return index < GetNumberOfExtraTextureCoordinateSets() ? _content.sets[StandardSetCount + index].get()
                                                         : nullptr;
}

const Set* Buffer::GetTextureCoordinateSetConst(const QORUnicodeString& identifier) const {
  for (const auto& set : _content.sets) {
    if (set->GetIdentifier() == identifier) return set.get();
  }
  return nullptr;
}

const float* Buffer::GetVerticesReadOnly() const {
  return HasVertices() ? _content.geometry.get() : nullptr;
}
const float* Buffer::GetNormalsReadOnly() const {
  return HasNormals() ? _content.geometry.get() + size_t{3} * _content.vertexCount : nullptr;
}
const float* Buffer::GetUVReadOnly() const {
  const size_t start = 3 * (size_t{_content.vertexCount} + _content.normalCount);
  return GetNumberOfUV() ? _content.geometry.get() + start : nullptr;
}
const float* Buffer::GetTangentsReadOnly() const {
  return HasTangents() ? _content.attributes.get() : nullptr;
}
const float* Buffer::GetBinormalsReadOnly() const {
  return HasTangents() ? _content.attributes.get() + size_t{3} * _content.vertexCount : nullptr;
}
const float* Buffer::GetTexturesReadOnly() const {
  // Textures follow the tangents and binormals, if there are any: with 4 vertices they start at
  // float 24, otherwise at 0.
  return HasTextures() ? _content.attributes.get() + size_t{6} * GetNumberOfTangents() : nullptr;
}

HRESULT Buffer::ComputeTextures(const QORMappingOperator&, QORBaseUnknown*, const float*) {
  return E_FAIL;
}

HRESULT Buffer::ComputeTangentBinormal(QORViz3DFace* face) {
  if (!face || !GetTexturesReadOnly()) return S_OK;
  // Checked before anything is changed, as the tangents are written at the vertices that the face
  // names.
  if (face->GetMaxIndex() >= GetNumberOfVertices()) return E_FAIL;
  if (!HasTangents()) {
    const size_t count = _content.vertexCount;
    Block grown;
    // Room for tangents, binormals and textures. Zeros remain at vertices that this face does not
    // use.
    if (!NewBlock(9 * count, true, grown)) return E_FAIL;
    // Copied while hasTangents is still false: the flag shifts the place where the getter looks,
    // and the old block has its textures at 0.
    std::copy_n(GetTexturesReadOnly(), 3 * count, grown.get() + 6 * count);
    _content.attributes = std::move(grown);
    _content.hasTangents = true;
    // The old block is gone, so the texture set must be pointed to the new one.
    PlaceStandardSets();
  }
  face->Unpack();
  // Taken only after Unpack, so that it shows the indices in their final form.
  QORViz3DFaceView view;
  face->GetView(view);
  QORVizComputeTangents(view, QORVizFaceVertices(view, this), GetTextures(), GetTangents(), GetBinormals());
  return S_OK;
}

unsigned Buffer::GetSizeInBytes(int mode) const {
  // Mode 3 counts the object alone, 0 what the base class counts, and other modes the sum of both.
  if (mode == 3) return sizeof(Buffer);
  return QORVizVertexBuffer::GetSizeInBytes(0) + (mode ? sizeof(Buffer) : 0);
}

QORVizOptimizedMutableVertexBuffer::QORVizOptimizedMutableVertexBuffer() = default;

QORVizOptimizedMutableVertexBuffer::QORVizOptimizedMutableVertexBuffer(
    unsigned vertexCount, unsigned normalCount, const float* vertices, const float* normals,
    const float* textures, int textureDimension, const float* uv, const float* tangents)
    : Buffer(vertexCount, normalCount, vertices, normals, textures, textureDimension, uv, tangents) {}

l_QORVizVertexBufferEditHelper* QORVizOptimizedMutableVertexBuffer::GetEditHelper_Impl() {
  return new l_QORVizEditHelperOf(this);
}
