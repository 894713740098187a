/*
 * Keeps the vertex data of a mesh in plain float arrays and answers for it. Positions and normals
 * lie in two arrays of the buffer, tangents and texture coordinates in a separate block made on
 * demand. The owner bit decides whether arrays are freed or merely forgotten, so code that
 * replaces them frees first and sets the bit afterwards. A reader buffer can use the same
 * positions and normals; whatever frees them or hands them out for writing calls EndSharing first.
 * Texture coordinates computed for a frame take the place of the host's, which wait in hostSets
 * until HandleHostTextures brings them back or drops them.
 */
#include "mesh/QORViz3DFaceVertexBuffer.h"

#include <memory>
#include <utility>

#include "System/QORFatalError.h"
#include "System/QORReferenceCount.h"
#include "System/QORUnicodeString.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizAllocator.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizTangents.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"

using Set = QORVisTextureCoordinateSet;

namespace {

enum Flags : unsigned { CopyVertices = 1, CopyNormals = 4, CopyTextures = 16, TakeTextures = 32 };
// Positions in Extras::sets and in StandardNames alike, so both must keep this order. Extra sets
// start at StandardSetCount, which is 2.
enum StandardSet : size_t { UVSet, TextureSet, StandardSetCount };
constexpr const char* StandardNames[] = {Set::s_LegacyUVSet, Set::s_DefaultTCSet};

// What buffers answer for a standard set that was never filled.
const Set* GetEmptySet(size_t index) {
  // Made on the first call and kept for the whole run, so the pointers handed out stay valid after
  // the buffer that answered is gone.
  static const Set* const sets[] = {new Set(StandardNames[UVSet]), new Set(StandardNames[TextureSet])};
  return sets[index];
}

constexpr size_t VectorSize = 3 * sizeof(float);

// Positions and normals never leave the buffer, so they needn't come from malloc.
float* NewArray(unsigned vectorCount, bool zeroFill) {
  // VectorSize is a size_t, so the product is not cut to 32 bits. 100 vectors take 1200 bytes;
  // none take no array at all, and null is then no failure.
  const size_t size = VectorSize * vectorCount;
  void* const array = size ? QORVizAllocator::PermanentAllocate(size) : nullptr;
  if (!array && size != 0) throw std::bad_alloc();
  if (array && zeroFill) std::memset(array, 0, size);
  return static_cast<float*>(array);
}

float* CopyArray(const float* source, unsigned vectorCount) {
  float* const copy = source ? NewArray(vectorCount, false) : nullptr;
  if (copy) std::memcpy(copy, source, VectorSize * vectorCount);
  return copy;
}

// The content beyond the old one is undefined.
void GrowArray(float*& array, unsigned oldVectorCount, unsigned vectorCount) {
  void* const grown =
      QORVizAllocator::PermanentReallocate(VectorSize * oldVectorCount, VectorSize * vectorCount, array);
  // Thrown before the assignment, so the caller still holds its old array.
  if (!grown) throw std::bad_alloc();
  array = static_cast<float*>(grown);
}

}  // namespace

QORViz3DFaceVertexBuffer::QORViz3DFaceVertexBuffer() = default;

QORViz3DFaceVertexBuffer::QORViz3DFaceVertexBuffer(const QORViz3DFaceVertexBuffer& source)
    : QORVizVertexBuffer(source) {
  CopyFrom(source);
}

QORViz3DFaceVertexBuffer::QORViz3DFaceVertexBuffer(unsigned vertexCount, unsigned normalCount,
                                                   float* vertices, float* normals, float* textures,
                                                   int textureDimension, float* uv, float* tangents,
                                                   unsigned flags)
    : _vertexCount(vertexCount), _normalCount(normalCount), _vertices(vertices), _normals(normals) {
  _state.owner = flags != 0;
  // Without its copy flag an array is used as passed; the owner bit set above then decides whether
  // the buffer frees it later.
  if (flags & CopyVertices) _vertices = CopyArray(vertices, vertexCount);
  if (flags & CopyNormals) _normals = CopyArray(normals, normalCount);
  if (tangents) {
    NeedExtras().tangents = tangents;
    _extras->ownsTangents = flags != 0;
  }
  // Both setters compare the flags with the owner bit, which must therefore be set by now. SetUV
  // and SetTextures are named with their class because overrides can't run during construction.
  QORViz3DFaceVertexBuffer::SetUV(uv, flags);
  QORViz3DFaceVertexBuffer::SetTextures(textures, textureDimension, flags);
}

QORViz3DFaceVertexBuffer::~QORViz3DFaceVertexBuffer() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1 && _references != 1) {
    QORFatalError("AssertionFailed:_refCount == 1", nullptr, __FILE__, __LINE__);
  }
  // Has to come before the extras are deleted: they hold the sets as plain pointers, which only
  // FreeSets deletes.
  QORViz3DFaceVertexBuffer::Empty();
  delete _extras;
}

unsigned QORViz3DFaceVertexBuffer::AddRef() {
  // Relaxed order is enough here, since the caller already holds a reference that keeps the buffer
  // alive.
  return _references.fetch_add(1, std::memory_order_relaxed) + 1;
}
unsigned QORViz3DFaceVertexBuffer::Release() {
  if (const uint32_t left = QORReleaseUnlessLast(_references)) return left;
  // The scheduler may take over the destruction. Only when it declines is the buffer deleted here.
  if (!QORVisualizationScheduler::DestroyVertexBuffer(this)) delete this;
  return 0;
}
unsigned QORViz3DFaceVertexBuffer::GetRefCount() const {
  return _references.load(std::memory_order_relaxed);
}

void QORViz3DFaceVertexBuffer::Swap(QORViz3DFaceVertexBuffer* other) {
  if (!other) return;
  std::swap(_vertexCount, other->_vertexCount);
  std::swap(_normalCount, other->_normalCount);
  std::swap(_state, other->_state);
  std::swap(_vertices, other->_vertices);
  std::swap(_normals, other->_normals);
  std::swap(_extras, other->_extras);
  // The reader must go with the arrays it shares, because EndSharing settles who frees the arrays
  // of the buffer that holds it.
  _reader = other->_reader.exchange(_reader);
}

void QORViz3DFaceVertexBuffer::CopyFrom(const QORViz3DFaceVertexBuffer& source) {
  const size_t vertexFloats = size_t{3} * source._vertexCount;
  // Frees the old arrays under the old owner bit, so it must precede the line that sets the bit.
  // It also marks the standard sets as gone, which the next line takes back.
  QORViz3DFaceVertexBuffer::Empty();
  _state.standardSetsGone = 0;
  _vertices = CopyArray(source._vertices, source._vertexCount);
  _normals = CopyArray(source._normals, source._normalCount);
  _vertexCount = source._vertexCount;
  _normalCount = source._normalCount;
  // The copies belong to this buffer even where the source uses arrays of its caller.
  _state.owner = 1;
  _state.textureDimensionInFile = source._state.textureDimensionInFile;
  _state.threeTextureComponents = source._state.threeTextureComponents;
  _state.texturesUpdated = source._state.texturesUpdated;
  if (!source._extras) return;
  // Tangents and binormals share one array, so 4 vertices need 2 * 12 = 24 floats.
  NeedExtras().tangents = QORVizCopyFloats(source._extras->tangents, 2 * vertexFloats);
  const auto copy = [](const Set& set, Set& target) {
    target.SetStreamable(set.GetStreamable());
    if (!set.HasCoordinates()) return;
    target.Allocate(set.GetNumberOfVertices(), set.GetDimension(), 0);
    target.SupplyCoordinates(set.GetNumberOfVertices(), set.GetDimension(), set.GetCoordinates(), TCCopy);
  };
  for (size_t i = 0; const Set* const set = source.FindSet(i); ++i) {
    // NeedSet has made both standard sets by the time i reaches 2, so the set pushed here lands at
    // index i, where the next line looks for it.
    if (i >= StandardSetCount) NeedExtras().sets.push_back(new Set(set->GetIdentifier()));
    copy(*set, i < StandardSetCount ? NeedSet(i) : *_extras->sets[i]);
  }
  // The order must survive the copy: GetHostTextures answers with the first of these.
  for (const auto& host : source._extras->hostSets)
    copy(*host, *_extras->hostSets.emplace_back(std::make_unique<Set>(host->GetIdentifier())));
}

// Arrays of their own.

void QORViz3DFaceVertexBuffer::FreeArray(float*& array) const {
  // For a borrowed array nothing is freed, but the pointer is cleared in either case.
  if (_state.owner) QORVizAllocator::PermanentDeallocate(array);
  array = nullptr;
}

void QORViz3DFaceVertexBuffer::FreeVectors() {
  // If somebody still holds the reader, this leaves the arrays to it and clears both pointers, so
  // that the lines below don't free what is still being read.
  EndSharing(false);
  FreeArray(_vertices);
  FreeArray(_normals);
}

QORHolder<QORVizVertexBuffer> QORViz3DFaceVertexBuffer::ShareVectors() const {
  // Borrowed arrays may be changed by their owner, and those of a buffer in edition by its editor,
  // without EndSharing being called.
  if (!_state.owner || !_vertices || IsInEdition()) return nullptr;
  QORViz3DFaceVertexBuffer* reader = _reader;
  if (!reader) {
    // The reference it is created with belongs to _reader. While that stands, the reader can't die
    // and free the shared arrays, although its owner bit is set.
    QORViz3DFaceVertexBuffer* const made = new QORViz3DFaceMutableVertexBuffer;
    made->_vertexCount = _vertexCount, made->_vertices = _vertices;
    if (_normals) made->_normalCount = _normalCount, made->_normals = _normals;
    // Two threads may get here at once. One installs its reader; for the other the exchange fails
    // and puts the winner's into the local variable, which is returned below.
    if (_reader.compare_exchange_strong(reader, made)) {
      reader = made;
    } else {
      // Otherwise releasing the loser would free arrays that this buffer and the winner still use.
      made->_vertices = made->_normals = nullptr;
      made->Release();
    }
  }
  return QORHold<QORVizVertexBuffer>(reader);
}

// Settles who keeps the shared arrays. With nobody else holding the reader, this buffer does.
// Otherwise this buffer keeps them and the reader gets copies if keepsVectors is set, or the
// reader keeps them and this buffer forgets them.
void QORViz3DFaceVertexBuffer::EndSharing(bool keepsVectors) {
  QORViz3DFaceVertexBuffer* const reader = _reader.exchange(nullptr);
  if (!reader) return;
  // A count of 1 is the reference of _reader itself. Acquire order makes sure that what other
  // threads did before they let go has happened.
  if (reader->_references.load(std::memory_order_acquire) == 1) {
    // The reader is about to be deleted by Release and would free the arrays with it.
    reader->_vertices = reader->_normals = nullptr;
  } else if (keepsVectors) {
    // The arrays stay where they are: callers may have kept pointers to them.
    reader->_vertices = CopyArray(_vertices, _vertexCount);
    reader->_normals = CopyArray(_normals, _normalCount);
  } else {
    // The arrays now belong to the reader, and its last holder frees them.
    _vertices = _normals = nullptr;
  }
  reader->Release();
}

void QORViz3DFaceVertexBuffer::FreeTangents() {
  if (!_extras) return;
  // Tangents come from malloc and go back with free, unlike positions and normals, which use the
  // permanent allocator.
  if (_extras->ownsTangents) std::free(_extras->tangents);
  _extras->tangents = nullptr;
  // Whatever array comes next is taken as the buffer's own unless the constructor says otherwise.
  _extras->ownsTangents = true;
}

void QORViz3DFaceVertexBuffer::FreeArrays() {
  FreeVectors();
  FreeTangents();
  _vertexCount = _normalCount = 0;
}

// Makes the arrays fit for resizing and editing: ends the sharing, then replaces borrowed arrays
// with copies. The borrowed ones are left to their owner.
void QORViz3DFaceVertexBuffer::OwnArrays() {
  EndSharing(true);
  if (_state.owner) return;
  const size_t vertexFloats = size_t{3} * _vertexCount;
  _vertices = CopyArray(_vertices, _vertexCount);
  _normals = CopyArray(_normals, _normalCount);
  if (_extras && !_extras->ownsTangents) {
    _extras->tangents = QORVizCopyFloats(_extras->tangents, 2 * vertexFloats);
    _extras->ownsTangents = true;
  }
  _state.owner = 1;
}

HRESULT QORViz3DFaceVertexBuffer::Allocate(unsigned vertexCount, unsigned normalCount, int textures,
                                           int textureDimension, int uv, int tangents, int zeroFill) {
  // Must run while _vertexCount still has its old value, since it does nothing at 0, which is what
  // FreeArrays sets.
  QORViz3DFaceVertexBuffer::HandleHostTextures(QORHostTextures::ComeBack);
  FreeArrays();
  SetIsEmpty(false);
  _state.owner = 1;
  _state.texturesUpdated = 0;
  // After Empty a request for UV without textures is refused. Requests with textures get through
  // and clear the mark.
  if (uv && vertexCount && _state.standardSetsGone && !textures) return FailToAllocate();

  _vertices = NewArray(vertexCount, zeroFill != 0);
  _vertexCount = vertexCount;
  _normals = NewArray(normalCount, zeroFill != 0);
  _normalCount = normalCount;
  if (tangents && vertexCount) NeedExtras().tangents = QORVizNewFloats(size_t{6} * vertexCount, true);

  if (textures && vertexCount && textureDimension) {
    ResetTextCoordSets(true);
    // Textures are stored with 3 components whatever was asked for. A dimension of 2 is merely
    // remembered, as that of the file.
    _state.threeTextureComponents = 1;
    NeedSet(TextureSet).Allocate(vertexCount, 3, 1);
  }
  if (uv && vertexCount) NeedSet(UVSet).Allocate(vertexCount, 2, 1);
  _state.standardSetsGone = 0;
  // The field has two bits and holds 0 to 3.
  _state.textureDimensionInFile = static_cast<unsigned>(textureDimension);
  // What was left alone may be too short now.
  for (size_t i = 0; Set* const set = FindSet(i); ++i) {
    if (set->GetNumberOfVertices() != vertexCount) set->Empty(false);
  }
  return S_OK;
}

HRESULT QORViz3DFaceVertexBuffer::FailToAllocate() {
  FreeArrays();
  // This also clears standardSetsGone, so a later request for UV is not refused for that reason.
  ResetTextCoordSets(false);
  return E_FAIL;
}

HRESULT QORViz3DFaceVertexBuffer::EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures,
                                                 int textureDimension, int uv, int tangents) {
  // First, because the arrays are reallocated below, which can't be done to those of a caller or
  // of a reader.
  OwnArrays();
  _state.standardSetsGone = 0;
  _state.texturesUpdated = 0;
  if (textures && vertexCount) NeedSet(TextureSet).EnsureCapacity(vertexCount, 3);
  if (uv && vertexCount) NeedSet(UVSet).EnsureCapacity(vertexCount, 2);
  for (size_t i = 0; Set* const set = FindSet(i); ++i) {
    if (set->HasCoordinates()) set->EnsureCapacity(vertexCount, set->GetDimension());
  }
  // The sets put aside return to their places later and must then match the vertex count as well.
  // If the host's UV are aside, new UV are made there, because that is where GetUVReadOnly looks.
  for (size_t i = 0; _extras && i < _extras->hostSets.size(); ++i) {
    Set& host = *_extras->hostSets[i];
    if (host.HasCoordinates())
      host.EnsureCapacity(vertexCount, host.GetDimension());
    else if (uv && vertexCount && host.GetIdentifier() == StandardNames[UVSet])
      host.Allocate(vertexCount, 2, 1);
  }
  // Arrays grow but don't shrink: going from 10 vertices to 6 lowers only the count.
  if (vertexCount > _vertexCount) GrowArray(_vertices, _vertexCount, vertexCount);
  if (normalCount > _normalCount) GrowArray(_normals, _normalCount, normalCount);
  const bool hasTangents = HasTangents();
  // Unlike positions, tangents are also resized when the count falls, because the binormals start
  // right behind them. From 4 to 6 vertices their start moves from float 12 to float 18.
  if ((tangents && !hasTangents) || (hasTangents && vertexCount != _vertexCount)) {
    float*& frame = NeedExtras().tangents;
    float* const resized = QORVizResizeBlocks(frame, 2, size_t{3} * _vertexCount, size_t{3} * vertexCount);
    std::free(std::exchange(frame, resized));
  }
  // The counts change last, since the steps above need the old ones to know how much to keep.
  _vertexCount = vertexCount;
  _normalCount = normalCount;
  _state.textureDimensionInFile = static_cast<unsigned>(textureDimension);
  if (textures && vertexCount) _state.threeTextureComponents = 1;
  return S_OK;
}

void QORViz3DFaceVertexBuffer::Empty() {
  FreeArrays();
  FreeSets();
  // Until something clears this mark, SetUV fails, SetTextures accepts only copies, and
  // GetTextureCoordinateSetConst gives null for the standard names.
  _state.standardSetsGone = 1;
  _state.textureDimensionInFile = 0;
  _state.texturesUpdated = 0;
}

void QORViz3DFaceVertexBuffer::EmptyVBO(unsigned& released) {
  released = 0;
}

void QORViz3DFaceVertexBuffer::DropUploadedArrays() {
  FreeVectors();
  FreeTangents();
  // Only after the arrays are freed: with the bit cleared earlier they would be forgotten instead.
  _state.owner = 0;
  SetIsEmpty(true);
}

// Sets of texture coordinates. The two standard ones are made when somebody fills them.

QORViz3DFaceVertexBuffer::Extras& QORViz3DFaceVertexBuffer::NeedExtras() {
  if (!_extras) _extras = new Extras;
  return *_extras;
}

// Null past the end, which is what stops the loops over all sets.
Set* QORViz3DFaceVertexBuffer::FindSet(size_t index) const {
  return _extras && index < _extras->sets.size() ? _extras->sets[index] : nullptr;
}

Set* QORViz3DFaceVertexBuffer::FindSet(const QORUnicodeString& identifier) const {
  for (size_t i = 0; i < StandardSetCount; ++i) {
    // A standard name stands for its fixed place, so the extra sets need no search even if that
    // place is still vacant.
    if (identifier == StandardNames[i]) return FindSet(i);
  }
  for (size_t i = StandardSetCount; Set* const set = FindSet(i); ++i) {
    if (set->GetIdentifier() == identifier) return set;
  }
  return nullptr;
}

Set& QORViz3DFaceVertexBuffer::NeedSet(size_t index) {
  auto& sets = NeedExtras().sets;
  if (sets.size() < StandardSetCount) {
    // With the room reserved, adding can't fail and lose a set that was just made.
    sets.reserve(StandardSetCount);
    // All buffers share the texts of the names.
    static const auto& names =
        *new std::vector<QORUnicodeString>(std::begin(StandardNames), std::end(StandardNames));
    while (sets.size() < StandardSetCount) sets.push_back(new Set(names[sets.size()]));
  }
  return *sets[index];
}

void QORViz3DFaceVertexBuffer::FreeSets() {
  if (!_extras) return;
  for (Set* set : _extras->sets) delete set;
  _extras->sets.clear();
  _extras->hostSets.clear();
}

void QORViz3DFaceVertexBuffer::ResetTextCoordSets(bool keep) {
  _state.standardSetsGone = 0;
  _state.textureDimensionInFile = 0;
  _state.threeTextureComponents = 0;
  // Without keep, the UV, the extra sets and those put aside go too. With it, only the textures
  // are emptied.
  if (!keep) return FreeSets();
  if (Set* const textures = FindSet(TextureSet)) textures->Empty(false);
}

HRESULT QORViz3DFaceVertexBuffer::SetUV(const float* uv, unsigned flags) {
  if (_state.owner && flags == 0) return E_FAIL;
  if (_state.standardSetsGone) return E_FAIL;
  // Setting the current array again changes nothing. It has to be caught here, before making room
  // for a copy could free the source.
  if (uv == GetUVReadOnly()) return S_OK;
  if (_extras) {
    // New UV replace the host's as well. If its old set stayed aside, GetUVReadOnly would go on
    // answering with it.
    std::erase_if(_extras->hostSets,
                  [](const auto& host) { return host->GetIdentifier() == StandardNames[UVSet]; });
  }
  Set& set = NeedSet(UVSet);
  if (!uv || !(flags & CopyVertices)) return set.SupplyCoordinates(uv ? _vertexCount : 0, 2, uv, TCReference);
  if (FAILED(set.Allocate(_vertexCount, 2, 0))) return E_FAIL;
  return set.SupplyCoordinates(_vertexCount, 2, uv, TCCopy);
}

HRESULT QORViz3DFaceVertexBuffer::SetTextures(const float* textures, int textureDimension, unsigned flags) {
  // An owner takes only flags other than 0, and a buffer with borrowed arrays only 0, as one bit
  // speaks for both.
  if (_state.owner != (flags != 0)) return E_FAIL;
  // Drops host textures that were put aside, since the new ones replace them, and brings the other
  // sets back.
  QORViz3DFaceVertexBuffer::HandleHostTextures(QORHostTextures::Replace);
  if (!textures) {
    ResetTextCoordSets(true);
    return S_OK;
  }
  const bool copy = (flags & CopyTextures) != 0;
  // An array that is used as it stands must have 3 components; only a copy can start from 1 or 2.
  if (textureDimension != 3 && (!copy || flags & TakeTextures)) return E_FAIL;
  if (_state.standardSetsGone && !copy) return E_FAIL;

  Set& set = NeedSet(TextureSet);
  if (copy) {
    const unsigned dimension = static_cast<unsigned>(textureDimension);
    if (dimension < 1 || dimension > 3) return E_FAIL;
    std::vector<float> own;
    if (textures == set.GetCoordinates()) {  // they go as room is made
      own.assign(textures, textures + size_t{dimension} * _vertexCount);
      textures = own.data();
    }
    if (FAILED(set.Allocate(_vertexCount, 3, 0))) return E_FAIL;
    set.SupplyCoordinates(_vertexCount, dimension, textures, TCCopy);
  } else {
    set.SupplyCoordinates(_vertexCount, 3, textures, flags & TakeTextures ? TCAdopt : TCReference);
  }
  _state.standardSetsGone = 0;
  _state.textureDimensionInFile = static_cast<unsigned>(textureDimension);
  _state.threeTextureComponents = 1;
  return S_OK;
}

HRESULT QORViz3DFaceVertexBuffer::AddTextureCoordinateSet(const Set* set) {
  if (!set) return E_INVALIDARG;
  // The standard sets must hold places 0 and 1 before an extra one is appended. This also makes
  // sure that _extras exists.
  NeedSet(UVSet);
  for (size_t i = 0; const Set* const other = FindSet(i); ++i) {
    // Identifiers are unique, so a set with a standard name is refused too. On failure the set
    // stays with the caller; once added, it is deleted by the buffer.
    if (other == set || other->GetIdentifier() == set->GetIdentifier()) return E_FAIL;
  }
  _state.standardSetsGone = 0;
  _extras->sets.push_back(const_cast<Set*>(set));
  return S_OK;
}

HRESULT QORViz3DFaceVertexBuffer::ComputeTextures(const QORMappingOperator& mapping, QORBaseUnknown* context,
                                                  const float* normal) {
  return ComputeTextures(mapping, Set::s_DefaultTCSet, context, normal);
}

HRESULT QORViz3DFaceVertexBuffer::ComputeTextures(const QORMappingOperator& mapping,
                                                  const QORUnicodeString& identifier, QORBaseUnknown* context,
                                                  const float* normal) {
  if (_vertexCount == 0) return S_OK;
  // Without this, the search below could find nothing, and the new set made for the name would be
  // refused by AddTextureCoordinateSet as a duplicate.
  if (identifier == StandardNames[TextureSet]) NeedSet(TextureSet);
  const bool isForFrame = GetHostTextures();
  if (isForFrame) SetAside(identifier);
  Set* set = FindSet(identifier);
  const bool isNew = !set;
  if (!set || set->GetDimension() != 3 || !set->HasCoordinates()) {
    // A buffer with borrowed arrays gets no new coordinates, except for a frame, whose sets are
    // exchanged again afterwards.
    if (!_state.owner && !isForFrame) return E_FAIL;
    if (isNew) {
      set = new Set(identifier);
      if (FAILED(AddTextureCoordinateSet(set))) {
        delete set;
        return E_FAIL;
      }
    }
    set->Allocate(_vertexCount, 3, 1);
    if (set == FindSet(TextureSet)) {
      _state.textureDimensionInFile = 3;
      _state.threeTextureComponents = 1;
    }
  }

  // A normal passed in goes to the mapping as an array of one and takes precedence over those of
  // the vertices.
  const float* const normals = normal ? normal : _normals;
  const int normalCount = normal ? 1 : static_cast<int>(_normalCount);
  const int vertexCount = static_cast<int>(_vertexCount);
  const float* const uv = GetUVReadOnly();
  float* const textures = set->GetCoordinates();
  if (context) {
    mapping.ComputeTextureCoordinates(_vertices, vertexCount, normals, normalCount, uv, uv ? vertexCount : 0,
                                      textures, context);
  } else {
    mapping.ComputeTextureCoordinates(_vertices, vertexCount, normals, normalCount, uv, uv ? vertexCount : 0,
                                      textures);
  }
  // The coordinates were rewritten in place, so what the GPU stores for this set is out of date
  // and is let go.
  if (!isNew && set->StorageIDisValid()) {
    QORVisGPUStorageManager::sFreeStorageInAllManagers(set->GetStorageID(), 0);
    set->SetStorageID(0);
  }
  return S_OK;
}

void QORViz3DFaceVertexBuffer::SetAside(const QORUnicodeString& identifier) {
  const auto isIt = [&](const auto& set) { return set->GetIdentifier() == identifier; };
  auto& aside = _extras->hostSets;
  // A second computation in the same frame finds computed coordinates in place, which must not be
  // taken for the host's.
  if (std::ranges::any_of(aside, isIt)) return;
  std::unique_ptr<Set>& host = aside.emplace_back(std::make_unique<Set>(identifier));
  const auto current = std::ranges::find_if(_extras->sets, isIt);
  // The new empty set and the current one change places. If there was no current one, the empty
  // set stays aside as a sign that the name was unknown before the frame.
  if (current != _extras->sets.end()) host.reset(std::exchange(*current, host.release()));
}

bool QORViz3DFaceVertexBuffer::HandleHostTextures(QORHostTextures step) {
  if (_vertexCount == 0 || (!GetHostTextures() && step != QORHostTextures::SetAside)) return false;
  NeedSet(TextureSet);
  auto& sets = _extras->sets;
  // Also before a frame sets some aside: the last one may have computed others.
  for (auto& host : std::exchange(_extras->hostSets, {})) {
    const auto computed = std::ranges::find(sets, host->GetIdentifier(), &Set::GetIdentifier);
    const size_t place = static_cast<size_t>(computed - sets.begin());
    // The host's set is dropped if its name is no longer there, or if new textures are about to
    // replace it.
    if (place == sets.size() || (place == TextureSet && step == QORHostTextures::Replace)) continue;
    delete std::exchange(*computed, host.release());
    // An extra set that comes back empty did not exist for the host or held nothing, so it is
    // removed. The two standard sets stay, since their places are fixed.
    if (place < StandardSetCount || (*computed)->HasCoordinates()) continue;
    delete *computed;
    sets.erase(computed);
  }
  if (step == QORHostTextures::Replace) return false;
  if (step == QORHostTextures::SetAside) {
    // hostSets was emptied above, so the default set becomes its first entry, which
    // GetHostTextures reports.
    SetAside(StandardNames[TextureSet]);
    // They show until others are computed, which may go to another set.
    if (const Set& host = *_extras->hostSets[0]; host.HasCoordinates()) {
      sets[TextureSet]->Allocate(_vertexCount, 3, 0);
      sets[TextureSet]->SupplyCoordinates(_vertexCount, host.GetDimension(), host.GetCoordinates(), TCCopy);
    }
  }
  // The state must describe the set that is in place now, be it the host's or the copy shown to
  // the frame.
  const bool hasCoordinates = sets[TextureSet]->HasCoordinates();
  _state.threeTextureComponents = hasCoordinates;
  _state.textureDimensionInFile = hasCoordinates ? 3 : 0;
  return true;
}

const Set& QORViz3DFaceVertexBuffer::GetHostSet(const Set& shown) const {
  if (!GetHostTextures()) return shown;
  const auto host = std::ranges::find(_extras->hostSets, shown.GetIdentifier(),
                                      [](const auto& set) { return set->GetIdentifier(); });
  // A set put aside without coordinates has nothing to offer, so the one shown is the answer then.
  return host != _extras->hostSets.end() && (*host)->HasCoordinates() ? **host : shown;
}

HRESULT QORViz3DFaceVertexBuffer::ComputeTangentBinormal(QORViz3DFace* face) {
  const float* textures = GetTexturesReadOnly();
  if (!face || !textures || !_vertices || _vertexCount == 0 || GetNumberOfTextures() < _vertexCount)
    return S_OK;
  // Checked before the computation, which would otherwise read and write past the vertices.
  if (face->GetMaxIndex() >= _vertexCount) return E_FAIL;
  // The textures of a derived buffer may have fewer components.
  std::unique_ptr<Set> padded;
  if (const unsigned dimension = GetNumberOfTextureCoordinates(); dimension == 1 || dimension == 2) {
    // padded must live until the tangents are computed, as textures points into it from here on.
    padded.reset(Set::Build(_vertexCount, dimension, 3, textures, TCCopy));
    textures = padded->GetCoordinates();
  }
  // Before GetView, so that the view describes the unpacked indices.
  face->Unpack();
  QORViz3DFaceView view;
  face->GetView(view);
  Extras& extras = NeedExtras();
  // An array that is there already is reused and written over.
  if (!extras.tangents) {
    extras.tangents = QORVizNewFloats(size_t{6} * _vertexCount, true);
    extras.ownsTangents = true;
  }
  QORVizComputeTangents(view, QORVizFaceVertices(view, this), textures, GetTangents(), GetBinormals());
  return S_OK;
}

unsigned QORViz3DFaceVertexBuffer::GetNumberOfExtraTextureCoordinateSets() const {
  return HasExtraTCsets() ? static_cast<unsigned>(_extras->sets.size() - StandardSetCount) : 0;
}
const Set* QORViz3DFaceVertexBuffer::GetExtraTextureCoordinateSetConst(unsigned index) const {
  return FindSet(size_t{index} + StandardSetCount);
}
const Set* QORViz3DFaceVertexBuffer::GetTextureCoordinateSetConst(const QORUnicodeString& identifier) const {
  const Set* const set = FindSet(identifier);
  // A standard set that nobody filled is answered with a shared empty one, but after Empty the
  // answer is null.
  if (set || _state.standardSetsGone) return set;
  for (size_t i = 0; i < StandardSetCount; ++i) {
    if (identifier == StandardNames[i]) return GetEmptySet(i);
  }
  return nullptr;
}

// What there is.

unsigned QORViz3DFaceVertexBuffer::GetNumberOfVertices() const {
  return _vertexCount;
}
unsigned QORViz3DFaceVertexBuffer::GetNumberOfNormals() const {
  return _normalCount;
}
unsigned QORViz3DFaceVertexBuffer::GetNumberOfTextures() const {
  return HasTextures() ? _vertexCount : 0;
}
unsigned QORViz3DFaceVertexBuffer::GetNumberOfTextureCoordinates() const {
  return _state.threeTextureComponents ? 3 : 0;
}
unsigned QORViz3DFaceVertexBuffer::GetNumberOfTextureCoordinatesInFile() const {
  return _state.textureDimensionInFile;
}
unsigned QORViz3DFaceVertexBuffer::GetNumberOfUV() const {
  return HasUV() ? _vertexCount : 0;
}
unsigned QORViz3DFaceVertexBuffer::GetNumberOfTangents() const {
  return HasTangents() ? _vertexCount : 0;
}
unsigned QORViz3DFaceVertexBuffer::GetNumberOfBinormals() const {
  return GetNumberOfTangents();
}
int QORViz3DFaceVertexBuffer::TCsHaveBeenUpdated() const {
  return _state.texturesUpdated;
}
void QORViz3DFaceVertexBuffer::SetTCsHaveBeenUpdated(int updated) {
  _state.texturesUpdated = updated != 0;
}

int QORViz3DFaceVertexBuffer::HasVertices() const {
  return _vertices != nullptr;
}
int QORViz3DFaceVertexBuffer::HasNormals() const {
  return _normals != nullptr;
}
int QORViz3DFaceVertexBuffer::HasTextures() const {
  return GetTexturesReadOnly() != nullptr;
}
int QORViz3DFaceVertexBuffer::HasUV() const {
  return GetUVReadOnly() != nullptr;
}
int QORViz3DFaceVertexBuffer::HasTangents() const {
  return GetTangentsReadOnly() != nullptr;
}
int QORViz3DFaceVertexBuffer::HasBinormals() const {
  return HasTangents();
}
int QORViz3DFaceVertexBuffer::HasExtraTCsets() const {
  return FindSet(StandardSetCount) != nullptr;
}

const float* QORViz3DFaceVertexBuffer::GetVerticesReadOnly() const {
  return _vertices;
}
const float* QORViz3DFaceVertexBuffer::GetNormalsReadOnly() const {
  return _normals;
}
const float* QORViz3DFaceVertexBuffer::GetTexturesReadOnly() const {
  const Set* const set = FindSet(TextureSet);
  return set ? set->GetCoordinates() : nullptr;
}
const float* QORViz3DFaceVertexBuffer::GetUVReadOnly() const {
  const Set* const set = FindSet(UVSet);
  return set ? GetHostSet(*set).GetCoordinates() : nullptr;  // what a frame computes has 3 components
}
const float* QORViz3DFaceVertexBuffer::GetTangentsReadOnly() const {
  return _extras ? _extras->tangents : nullptr;
}
const float* QORViz3DFaceVertexBuffer::GetBinormalsReadOnly() const {
  const float* const tangents = GetTangentsReadOnly();
  // With 4 vertices the binormals begin at float 12. The offset follows _vertexCount, so the array
  // must be resized whenever that changes.
  return tangents ? tangents + size_t{3} * _vertexCount : nullptr;
}

float* QORViz3DFaceVertexBuffer::GetVertices() {
  // The caller may write through the pointer, so a reader that is still held gets copies first.
  // This buffer keeps its arrays, and earlier pointers stay valid.
  EndSharing(true);
  return _vertices;
}
float* QORViz3DFaceVertexBuffer::GetNormals() {
  EndSharing(true);
  return _normals;
}
float* QORViz3DFaceVertexBuffer::GetTextures() {
  // Texture sets are not shared with a reader, so there is no sharing to end here.
  return const_cast<float*>(GetTexturesReadOnly());
}
float* QORViz3DFaceVertexBuffer::GetUV() {
  return const_cast<float*>(GetUVReadOnly());
}
float* QORViz3DFaceVertexBuffer::GetTangents() {
  return const_cast<float*>(GetTangentsReadOnly());
}
float* QORViz3DFaceVertexBuffer::GetBinormals() {
  return const_cast<float*>(GetBinormalsReadOnly());
}

unsigned QORViz3DFaceVertexBuffer::GetSizeInBytes(int mode) const {
  // Mode 3 asks for the bare object, 0 for what the base class counts, and other modes for the sum
  // of both.
  if (mode == 3) return sizeof(QORViz3DFaceVertexBuffer);
  return QORVizVertexBuffer::GetSizeInBytes(0) + (mode ? sizeof(QORViz3DFaceVertexBuffer) : 0);
}

QORViz3DFaceMutableVertexBuffer::QORViz3DFaceMutableVertexBuffer(const QORViz3DFaceVertexBuffer& source)
    : QORViz3DFaceVertexBuffer(source) {}

QORViz3DFaceMutableVertexBuffer::QORViz3DFaceMutableVertexBuffer(unsigned vertexCount, unsigned normalCount,
                                                                 float* vertices, float* normals,
                                                                 float* textures, int textureDimension,
                                                                 float* uv, float* tangents, unsigned flags)
    : QORViz3DFaceVertexBuffer(vertexCount, normalCount, vertices, normals, textures, textureDimension, uv,
                               tangents, flags) {}

l_QORVizVertexBufferEditHelper* QORViz3DFaceMutableVertexBuffer::GetEditHelper_Impl() {
  return new l_QORVizEditHelperOf(this);
}
