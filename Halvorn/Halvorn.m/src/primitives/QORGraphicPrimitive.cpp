/*
 * Holds what primitives have in common: counted references with a possibly delayed end, the answer
 * to interface requests, an id and a decoration, and their place in streams. The decoration
 * pointer is null, the address of a shared marker for unknown, or a block of its own that begins
 * with its length. Only such a block may be read, copied or freed, so HasOwnDecoration is asked
 * first. Stream, UnStream and Skip must agree on fields and versions.
 */
#include "primitives/QORGraphicPrimitive.h"

#include <cstring>

#include "System/QORFatalError.h"
#include "System/QORNewOrThrow.h"
#include "System/QORReferenceCount.h"
#include "adapters/VisSGAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizMetaClass.h"
#include "base/SGLifeTracker.h"
#include "primitives/QORIGPVisitor.h"
#include "stream/QORStreamer.h"

QORImplementClass(QORGraphicPrimitive, QORBaseUnknown);

constinit char QORGraphicPrimitive::_gpUnknownDecoration = 0;

namespace {

// Versions of streams from which on a field is there.
constexpr int PackedIdVersion = 1100200;
constexpr int IdVersion = 1100700;
constexpr int DecorationVersion = 1100800;
constexpr uint16_t UnknownDecorationLength = 65535;
constexpr unsigned char NoPrimitiveTag = 255;

// Copied out bytewise, so the block needs no alignment for a uint16_t.
uint16_t LengthOf(const char* decoration) {
  uint16_t length;
  std::memcpy(&length, decoration, sizeof length);
  return length;
}

// Five bytes of decoration take a block of seven, the length first. Without bytes the content is
// left for the caller to fill, as UnStream does.
char* NewDecoration(const char* bytes, uint16_t length) {
  char* const block = static_cast<char*>(QOROrThrow(QORVizArrayPool::AllocateArray(sizeof length + length)));
  std::memcpy(block, &length, sizeof length);
  if (bytes) std::memcpy(block + sizeof length, bytes, length);
  return block;
}

}  // namespace

QORGraphicPrimitive::QORGraphicPrimitive() {
  SGLifeTracker::Tell(this, SGLifeTracker::Created);
}

// Goes through the default constructor, so the copy starts with counts of its own and takes over
// just the id and the decoration. A block is duplicated because each primitive frees its own; null
// and the marker can be shared.
QORGraphicPrimitive::QORGraphicPrimitive(const QORGraphicPrimitive& source) : QORGraphicPrimitive() {
  _zrwId = source._zrwId;
  if (source.HasOwnDecoration()) {
    _decoration = NewDecoration(source._decoration + sizeof(uint16_t), LengthOf(source._decoration));
  } else {
    _decoration = source._decoration;
  }
}

QORGraphicPrimitive::~QORGraphicPrimitive() {
  // With the check switched on, a count above 1 means that somebody still holds the primitive.
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(m_cRef <= 1);
  FreeDecoration();
  SGLifeTracker::Tell(this, SGLifeTracker::Destroyed);
}

// As this is noexcept, a null result makes the new expression yield null without running a
// constructor. The memory has to go back through VisSGFree, as operator delete does.
void* QORGraphicPrimitive::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSGPrimitive, QORGraphicPrimitive>>(size);
}

void QORGraphicPrimitive::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QORGraphicPrimitive::QueryInterface(const IID& iid, void** out) {
  if (iid != IID_IVisSGPrimitive && iid != IID_IVisSG3DPrimitive && iid != IID_IVisSG2DPrimitive) {
    // The base answers into a local, so the caller's pointer is only written on success.
    void* found = nullptr;
    if (!out || FAILED(QORBaseUnknown::QueryInterface(iid, &found))) return E_FAIL;
    *out = found;
    return S_OK;
  }
  return AnswerInterface(out);
}

HRESULT QORGraphicPrimitive::AnswerInterface(void** out) {
  if (!out) return E_INVALIDARG;
  *out = GetInterface();
  if (!*out) return E_FAIL;
  // The reference is counted on the primitive itself, on behalf of the interface handed out.
  AddRef();
  return S_OK;
}

IVisSGObject* QORGraphicPrimitive::GetInterface() const {
  return VisSGInterfaceOf(this);
}

IVisSGPrimitive* QORGraphicPrimitive::GetIVisSGPrimitive() const {
  return static_cast<IVisSGPrimitive*>(GetInterface());
}

uint32_t QORGraphicPrimitive::AddRef() {
  const uint32_t count = QORBaseUnknown::AddRef();
  SGLifeTracker::Tell(this, SGLifeTracker::Referenced);
  return count;
}

uint32_t QORGraphicPrimitive::Release() {
  // Gives a reference back unless it is the last. The last one stays in place for the scheduler to
  // take over or for the base to release.
  if (const uint32_t left = QORReleaseUnlessLast(m_cRef)) {
    SGLifeTracker::Tell(this, SGLifeTracker::Released);
    return left;
  }
  // A frame under way may still draw it: then it goes with the cache, which finds it with its last reference.
  if (QORVisualizationScheduler::DestroyGP(this)) return 0;
  return QORBaseUnknown::Release();
}

void QORGraphicPrimitive::Destroy(QORGraphicPrimitive* gp) {
  if (gp) gp->Release();
}

int QORGraphicPrimitive::IsAKindOf(const QORVizMetaClassList& kinds) const {
  return MetaClass().IsAKindOf(kinds);
}
int QORGraphicPrimitive::IsAKindOf(const QORVizMetaClass& kind) const {
  return MetaClass().IsAKindOf(kind);
}
const QORVizMetaClass& QORGraphicPrimitive::MetaClass() const {
  return QORVizMetaPrimitive;
}
const char* QORGraphicPrimitive::VizIsA() const {
  return "QORGraphicPrimitive";
}

int QORGraphicPrimitive::DetailCulling(QORRender*) {
  return 1;
}
void QORGraphicPrimitive::Visit(QORIGPVisitor& visitor) const {
  visitor.VisitGraphicPrimitive(*this);
}
void QORGraphicPrimitive::ComputeTextureCoordinates(const QORMappingOperator&) {}
bool QORGraphicPrimitive::HandleHostTextures(QORHostTextures) {
  return false;
}
void QORGraphicPrimitive::Empty() {}
void QORGraphicPrimitive::ResetDLs() {}
QORVizPrimitive* QORGraphicPrimitive::GetVizPrimitive(int&) const {
  return nullptr;
}
void QORGraphicPrimitive::SetVizPrimitive(QORVizPrimitive*, int) {}

unsigned QORGraphicPrimitive::GetSizeInBytes(int mode) const {
  const size_t decoration = HasOwnDecoration() ? sizeof(uint16_t) + LengthOf(_decoration) : 0;
  return QORSizeInBytes(mode, sizeof(QORGraphicPrimitive), decoration, 0, [](int) { return 0; });
}

HRESULT QORGraphicPrimitive::GetDecoration(char*& bytes, int& length) const {
  bytes = nullptr;
  length = 0;
  // No decoration is a failure, while the marker and an empty block succeed with null and length
  // 0. Otherwise the caller gets a copy from malloc, which it has to free.
  if (!_decoration) return E_FAIL;
  const uint16_t own = HasOwnDecoration() ? LengthOf(_decoration) : 0;
  if (own == 0) return S_OK;
  bytes = static_cast<char*>(std::malloc(own));
  if (!bytes) return E_OUTOFMEMORY;
  std::memcpy(bytes, _decoration + sizeof own, own);
  length = own;
  return S_OK;
}

void QORGraphicPrimitive::SetDecoration(const char* bytes, int length) {
  char* decoration = &_gpUnknownDecoration;
  // The marker is known by its address, and the length is ignored with it. Other decorations may
  // have up to 65534 bytes; a length out of range leaves the present one as it is.
  if (bytes != &_gpUnknownDecoration) {
    // The largest length stands for the unknown decoration in streams.
    if (length < 0 || length >= UnknownDecorationLength) return;
    // Made before the old block is freed, so the bytes may lie within the present decoration.
    decoration = NewDecoration(bytes, static_cast<uint16_t>(length));
  }
  FreeDecoration();
  _decoration = decoration;
}

void QORGraphicPrimitive::FreeDecoration() {
  if (HasOwnDecoration()) QORVizArrayPool::FreeArray(sizeof(uint16_t) + LengthOf(_decoration), _decoration);
  _decoration = nullptr;
}

void QORGraphicPrimitive::SetInEdition(int on) {
  if (on) {
    // The flag shares its word with the share count and the slot flag, so only its own bit may be
    // touched, in one atomic step.
    _share.fetch_or(InEdition, std::memory_order_relaxed);
  } else {
    _share.fetch_and(~InEdition, std::memory_order_relaxed);
  }
}

void QORGraphicPrimitive::Stream(QORStreamer& streamer, int writeTag) {
  // With a tag asked for, this writes just the tag for no primitive and none of the fields. A
  // derived class that writes its own tag passes 0 to have the common fields follow.
  if (writeTag) {
    streamer.WriteUChar(NoPrimitiveTag);
    return;
  }
  const int version = streamer.GetCurrentVersion();
  // Version 1100500 writes the id with WriteInt and no decoration, 1100700 writes it with
  // WriteLong, and 1100800 adds the decoration. Older than 1100200 there is neither.
  if (version >= IdVersion) {
    streamer.WriteLong(static_cast<int>(_zrwId));
  } else if (version >= PackedIdVersion) {
    streamer.WriteInt(static_cast<int>(_zrwId));
  }
  if (version < DecorationVersion) return;
  // The length also carries the state: 65535 is the marker, with no bytes behind it, and 0 is
  // none. An empty block is written as 0 too and comes back as null.
  const uint16_t length = HasOwnDecoration() ? LengthOf(_decoration)
                          : _decoration      ? UnknownDecorationLength
                                             : 0;
  streamer.WriteUShort(length);
  if (HasOwnDecoration()) streamer.WriteChar(_decoration + sizeof length, length);
}

void QORGraphicPrimitive::UnStream(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  if (version >= IdVersion) {
    streamer.ReadULong(_zrwId);
  } else if (version >= PackedIdVersion) {
    int id;
    streamer.ReadInt(id);
    _zrwId = static_cast<uint32_t>(id);
  }
  if (version < DecorationVersion) return;
  uint16_t length;
  streamer.ReadUShort(length);
  // Leaves the pointer null, which is also the result for length 0 or a count that the streamer
  // refuses.
  FreeDecoration();
  if (length == 1 || length == UnknownDecorationLength) {
    // Length 1 is read as unknown as well, but its byte is in the stream and must be passed for
    // the next field to be found.
    if (length == 1) streamer.Advance(1);
    _decoration = &_gpUnknownDecoration;
  } else if (length != 0 && streamer.CheckCount(length, 1)) {
    // The streamer has accepted the length before memory is asked for.
    _decoration = NewDecoration(nullptr, length);
    streamer.ReadChar(_decoration + sizeof length, length);
  }
}

// Leaves the stream where UnStream would, without changing a primitive.
void QORGraphicPrimitive::Skip(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  if (version >= IdVersion) {
    // The later id takes four bytes; the earlier one is passed by reading it.
    streamer.Advance(4);
  } else if (version >= PackedIdVersion) {
    int id;
    streamer.ReadInt(id);
  }
  if (version < DecorationVersion) return;
  uint16_t length;
  streamer.ReadUShort(length);
  // Length 1 needs no case of its own here, since its byte is passed like others. The marker has
  // no bytes to pass.
  if (length != UnknownDecorationLength) streamer.Advance(length);
}
