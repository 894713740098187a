/*
 * Moves the data of a scene into a growing buffer or out of given bytes. Many failures aren't
 * returned but mark the streamer as corrupted, which callers check later. Shared objects are
 * numbered in the order in which they are met, and reading has to meet them in the same order as
 * writing. Writing encloses a chunk in BeginPart and EndPart; reading first calls FindPart, which
 * skips the chunk and reserves its entries, and then EnterPart to read it, possibly in another
 * thread with a streamer that shares the list.
 */
#include "stream/QORStreamer.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <mutex>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORLargePages.h"
#include "System/QORMutex.h"
#include "System/QORUnicodeString.h"
#include "format/QORDescribeQmv.h"
#include "format/QORResourceQMVContainer.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DBoundingGP.h"
#include "reps/QOR3DRep.h"
#include "stream/QORSGPlayRepData.h"
#include "stream/QmvCharges.h"

namespace {

constexpr unsigned MaxLength = 0x7FFFFFFF;
constexpr unsigned MinCapacity = 256;
// Differs from 0, which is a part without objects: reading such a part, AddEntry refuses a new
// object, but outside of parts it lets the list grow.
constexpr int OutsideOfParts = -1;

}  // namespace

QORStreamer::QORStreamer() : _version(QORDescribeQmv::GetCurrentVersion()), _writing(true) {
  _part.objectCount = OutsideOfParts;
}

QORStreamer::QORStreamer(const void* data, unsigned length, int version)
    : _bytes(static_cast<const char*>(data)),
      _length(length),
      _limit(length),
      _version(version),
      _writing(false) {
  _part.objectCount = OutsideOfParts;
}

// Gives a streamer over other bytes that shares the objects of the first and takes over its
// settings, while its position and its corruption are its own.
QORStreamer::QORStreamer(const void* data, unsigned length, QORStreamer& first)
    : QORStreamer(data, length, first._version) {
  _writing = first._writing;
  _conversion = first._conversion;
  _lightData = first._lightData;
  _lightSceneGraph = first._lightSceneGraph;
  _smartLoading = first._smartLoading;
  _objects = first._objects;
  _objectCount = static_cast<int>(_objects->list.size());
  _settings = first._settings;
  _extendedData = first._extendedData;
  _context = first._context;
  _container = first._container;
  _uvOptions = first._uvOptions;
}

QORStreamer::~QORStreamer() {
  std::free(_written);
}

QORStreamer::SharedObjects::~SharedObjects() {
  converter.reset();
  *hasEnded = true;
  for (const SharedObject& shared : list) {
    if (shared.release) shared.release(shared.object);
  }
  for (const auto& [original, substitute] : substitutes) {
    if (substitute.release) substitute.release(substitute.object);
  }
}

// Makes room for length more bytes at the position and tells whether they fit. Small buffers
// double and large ones grow fourfold: 256 full bytes become 512, even for one byte more.
bool QORStreamer::Grow(uint64_t length) {
  // Room that is never filled costs nothing on that scale, unlike a copy.
  const uint64_t ample = uint64_t{_capacity} * (_capacity < QORLargePageSize ? 2 : 4);
  if (!_writing || length > MaxLength - _position) {
    SetCorrupted();
  } else {
    Reserve(static_cast<unsigned>(
        std::clamp<uint64_t>(std::max(ample, _position + length), MinCapacity, MaxLength)));
  }
  return _position + length <= _capacity;
}

void QORStreamer::Reserve(unsigned capacity) {
  if (!_writing || capacity <= _capacity) return;
  // The old block is freed only after the copy, so a failed allocation keeps what was written.
  // QORAllocateLargeBlock has to give memory that free accepts.
  char* const grown = static_cast<char*>(QORAllocateLargeBlock(capacity));
  if (!grown) return SetCorrupted();
  std::copy_n(_written, _length, grown);
  std::free(_written);
  _bytes = _written = grown;
  _capacity = capacity;
}

void QORStreamer::WriteData(const void* data, unsigned length) {
  char* const place = length ? Extend(length) : nullptr;
  if (place) std::memcpy(place, data, length);
}

void QORStreamer::ReadBytes(void* values, unsigned count, unsigned width) {
  // Computed in 64 bits, because a product that wraps around at 32 bits could look small enough.
  // When the bytes don't suffice, the caller gets zeros and the position stays.
  const uint64_t size = uint64_t{count} * width;
  if (size > GetRemaining()) {
    std::memset(values, 0, size);
    SetCorrupted();
    return;
  }
  std::memcpy(values, _bytes + _position, size);
  _position += static_cast<unsigned>(size);
  if (!_conversion || width == 1) return;
  char* value = static_cast<char*>(values);
  // Turns round the bytes of each value for data of the other byte order: 01 02 03 04 becomes 04
  // 03 02 01.
  for (unsigned i = 0; i < count; ++i, value += width) std::reverse(value, value + width);
}

HRESULT QORStreamer::SetCurrentPosition(unsigned position) {
  if (position <= _length) _position = position;
  return S_OK;
}

void QORStreamer::Advance(int64_t count) {
  if (count < 0 || count > GetRemaining()) {
    SetCorrupted();
    return;
  }
  _position += static_cast<unsigned>(count);
}

void QORStreamer::Reset() {
  _position = 0;
  _corrupted = false;
  _bitsUsed = 32;
  if (_writing) _length = _limit = 0;
}

void QORStreamer::WriteIntAt(int v, int place) {
  const unsigned position = _position;
  // From ShortIntVersion on the value starts one byte after place. Its four bytes are overwritten,
  // so the integer there must have been written in full.
  SetCurrentPosition(place + (_version < ShortIntVersion ? 0 : 1));
  Write(v);
  _position = position;
}

// Reserves a word where the first of 32 bits is written and fills it in place later, whatever has
// been written since. The word is kept as an offset because Grow may move the buffer. Bit 9, for
// example, is the value 2 in the second byte of the word.
void QORStreamer::WriteBit(int v) {
  if (_bitsUsed == 32) {
    _bitWord = _position;
    _bitsUsed = 0;
    Write(0u);
  }
  if (v && !_corrupted) _written[_bitWord + _bitsUsed / 8] |= static_cast<char>(1 << _bitsUsed % 8);
  ++_bitsUsed;
}

// Here _bitWord holds the word itself, not its position as in WriteBit. Bits and other values have
// to be read in the order in which they were written, or the word is taken from the wrong place.
int QORStreamer::ReadBit() {
  if (_bitsUsed == 32) {
    ReadULong(_bitWord);
    _bitsUsed = 0;
  }
  return _bitWord >> _bitsUsed++ & 1;
}

void QORStreamer::WriteString(const char* text) {
  const int length = text ? static_cast<int>(std::strlen(text)) : 0;
  WriteInt(length);
  WriteChar(text, length);
}

void QORStreamer::ReadString(char*& text) {
  int length;
  ReadInt(length);
  // Tested before the allocation, so that a corrupt length can't ask for a huge block; the text is
  // then empty. The caller has to release it with free.
  if (!CheckCount(length, 1)) length = 0;
  text = static_cast<char*>(std::malloc(static_cast<size_t>(length) + 1));
  if (!text) return SetCorrupted();
  ReadChar(text, length);
  text[length] = 0;
}

QORUnicodeString QORStreamer::ReadString() {
  int length;
  ReadInt(length);
  if (!CheckCount(length, 1) || length == 0) return {};
  const std::string_view text(_bytes + _position, static_cast<size_t>(length));
  Advance(length);
  return QORUnicodeString(text.substr(0, text.find('\0')));
}

void QORStreamer::WriteAttribute(const QORGraphicAttributeSet& attributes) {
  Write(attributes.GetFirstWord());
  Write(attributes.GetSecondWord());
}

void QORStreamer::ReadAttribute(QORGraphicAttributeSet& attributes) {
  unsigned words[2];
  Read(words, 2);
  attributes = QORGraphicAttributeSet(words[0], words[1]);
}

// Bytes of a vertex number, highest first; 0 when it is written like any integer.
int QORStreamer::VertexWidth() const {
  if (_version < ShortIntVersion || _vertexCount <= 0 || _vertexCount >= 1 << 24) return 0;
  // A number takes 1 byte with 200 vertices, 2 with 256 and 3 with 65536. The width isn't stored,
  // so reading needs the same limits and the same _vertexCount as writing.
  return _vertexCount >= 1 << 16 ? 3 : _vertexCount >= 1 << 8 ? 2 : 1;
}

void QORStreamer::packc(int vertex) {
  const int width = VertexWidth();
  if (width == 0) return WriteInt(vertex);
  if (vertex >> 8 * width != 0) SetCorrupted();
  const unsigned char bytes[3] = {static_cast<unsigned char>(vertex >> 16),
                                  static_cast<unsigned char>(vertex >> 8),
                                  static_cast<unsigned char>(vertex)};
  Write(bytes + 3 - width, width);
}

void QORStreamer::unpackc(int& vertex) {
  Unpack(&vertex, 1, 1);
}

// Reads vertex numbers and multiplies them by factor, which turns them into offsets: the bytes 01
// 02 with a factor of 3 give 258 * 3 = 774. T has to be wide enough for the product.
template <class T>
void QORStreamer::Unpack(T* vertices, int count, int factor) {
  const int width = VertexWidth();
  if (width == 0) {
    for (int i = 0; i < count; ++i) {
      int vertex;
      ReadInt(vertex);
      // Its offset would wrap around, to the middle of another vertex.
      if (factor > 1 && (vertex < 0 || vertex > INT32_MAX / factor)) SetCorrupted();
      vertices[i] = static_cast<T>(static_cast<unsigned>(vertex) * static_cast<unsigned>(factor));
    }
    return;
  }
  if (!CheckCount(count, width)) {
    std::fill_n(vertices, std::max(count, 0), T{0});
    return;
  }
  // The test above has covered all the bytes, so the loops need none. Passing the width as a type
  // fixes the length of the inner loop at compile time.
  const auto unpack = [&](auto bytesPerVertex) {
    const unsigned char* byte = reinterpret_cast<const unsigned char*>(_bytes) + _position;
    for (int i = 0; i < count; ++i) {
      unsigned vertex = 0;
      for (int b = 0; b < bytesPerVertex; ++b) vertex = vertex << 8 | *byte++;
      vertices[i] = static_cast<T>(vertex * static_cast<unsigned>(factor));
    }
  };
  if (width == 1) unpack(std::integral_constant<int, 1>());
  if (width == 2) unpack(std::integral_constant<int, 2>());
  if (width == 3) unpack(std::integral_constant<int, 3>());
  _position += static_cast<unsigned>(width * count);
}
template void QORStreamer::Unpack(unsigned char*, int, int);
template void QORStreamer::Unpack(unsigned short*, int, int);
template void QORStreamer::Unpack(int*, int, int);

void QORStreamer::WriteTexturesArray(const float* v, int vertices, int components, int writtenComponents) {
  if (!v || components < 1 || components > 3 || writtenComponents < 1 || writtenComponents > components)
    return;
  if (components == writtenComponents) return Write(v, vertices * components);
  // With 3 components of which 2 are written, the third of each vertex is skipped, and
  // ReadTexturesArray sets it to 0.
  for (int i = 0; i < vertices; ++i) Write(v + i * components, writtenComponents);
}

void QORStreamer::ReadTexturesArray(float* v, int vertices, int components, int writtenComponents) {
  for (int i = 0; i < vertices; ++i, v += components) {
    float written[3] = {};
    Read(written, std::min(writtenComponents, 3));
    for (int c = 0; c < components; ++c) v[c] = c < 3 ? written[c] : 0;
  }
}

// Shared objects. Parts that other threads read don't touch the list itself, only their own entries.

int QORStreamer::FindIndex(const void* object) {
  const auto found = _objects->indices.find(object);
  if (found == _objects->indices.end()) return -1;
  // Using an object from before the part puts the part at least one stage above it: an object of
  // stage 0 makes it 1 or more. Parts of the same stage thus don't depend on each other.
  if (found->second < _part.firstObject)
    _part.stage = std::max(_part.stage, _objects->list[found->second].stage + 1);
  return found->second;
}

// False when the part has no room for one.
bool QORStreamer::AddEntry() {
  // While a part is read, its entries exist already, made by FindPart, and only the count moves
  // on. Growing the list here would move it away under other threads.
  if (_part.objectCount == OutsideOfParts || _writing) {
    _objects->list.emplace_back();
  } else if (_objectCount >= _part.firstObject + _part.objectCount) {
    SetCorrupted();
    return false;
  }
  ++_objectCount;
  return true;
}

int QORStreamer::Register(const SharedObject& shared) {
  const int index = _objectCount;
  if (AddEntry()) {
    Store(shared, index);
  } else if (shared.release) {
    shared.release(shared.object);
  }
  return index;
}

// An index equal to the count announces a new object: its entry is added, and 0 tells the caller
// to read the object and Store it. A higher index would leave a gap and is an error.
int QORStreamer::IsValidIndex(int index) {
  if (index < _objectCount) return 1;
  if (index > _objectCount) SetCorrupted();
  AddEntry();
  return 0;
}

void QORStreamer::Store(SharedObject shared, int index) {
  if (index >= _part.firstObject && index < _objectCount) {
    SharedObject& entry = _objects->list[index];
    shared.stage = entry.stage;
    // After the swap, shared holds the former content of the entry, which is released below; on
    // failure it is the new object that goes. The stage stays with the entry.
    std::swap(entry, shared);
    if (_writing && entry.object) _objects->indices.insert_or_assign(entry.object, index);
  } else {
    SetCorrupted();
  }
  if (shared.release) shared.release(shared.object);
}

const QORStreamer::SharedObject* QORStreamer::Shared(int index) const {
  if (index < 0 || index >= _objectCount) return nullptr;
  const SharedObject& shared = _objects->list[index];
  // An object from before the part is given out only if its stage is lower; one of the same stage
  // may still be in the making in another thread.
  return index >= _part.firstObject || shared.stage < _part.stage ? &shared : nullptr;
}

int QORStreamer::BeginPart() {
  _part = {0, 0, _objectCount, 0, 0};
  _hasRepBox = false;
  return BeginFrame();
}

void QORStreamer::EndPart(int frame) {
  EndFrame(frame);
  // The stage is final only now, after the last lookup of the part, so it is written behind the
  // content, where FindPart expects it.
  for (int i = _part.firstObject; i < _objectCount; ++i) _objects->list[i].stage = _part.stage;
  WriteUInt(static_cast<unsigned>(_objectCount - _part.firstObject));
  WriteUInt(_part.stage);
  Charge(QmvCharges::SharedObject * static_cast<unsigned>(_objectCount - _part.firstObject));
  _part = {0, 0, 0, OutsideOfParts, 0};
}

void QORStreamer::FindPart(Part& part) {
  // No object takes less than this, so that a small file can't ask for a long list.
  constexpr unsigned MinObjectSize = 2;
  unsigned length, objectCount;
  ReadULong(length);
  part.begin = _position;
  Advance(length);
  part.end = _position;
  ReadUInt(objectCount);
  ReadUInt(part.stage);
  if (objectCount > length / MinObjectSize) SetCorrupted();
  if (IsCorrupted() || !Charge(QmvCharges::SharedObject * objectCount)) objectCount = 0;
  part.firstObject = _objectCount;
  part.objectCount = static_cast<int>(objectCount);
  if (objectCount == 0) return;
  _objectCount += part.objectCount;
  // This can move the entries, so all parts have to be found before any is read in another thread.
  _objects->list.resize(static_cast<size_t>(_objectCount));
  for (int i = part.firstObject; i < _objectCount; ++i) _objects->list[i].stage = part.stage;
}

void QORStreamer::EnterPart(const Part& part) {
  _part = part;
  // Counts again from the first object of the part, so that objects get the same indices as in
  // writing.
  _objectCount = part.firstObject;
  _position = part.begin;
  _limit = part.end;
  _hasRepBox = false;
  _bitsUsed = 32;
}

// The file and its reps.

bool QORStreamer::SettleCharges() {
  // Costs are gathered in _charged and taken from the container's budget in one go; without a
  // container nothing is limited here.
  if (_container && !_container->Spend(_charged)) SetCorrupted();
  _charged = 0;
  return !IsCorrupted();
}

QORResourceQMVContainer* QORStreamer::GetResourceQMVContainer() {
  return _container ? QORResourceQMVContainer::Find(*_container) : nullptr;
}

int QORStreamer::RepToSave(const QORRep* rep) const {
  if (_objects->repsToSave.empty()) return 1;
  const auto found = _objects->repsToSave.find(rep);
  return found == _objects->repsToSave.end() ? 1 : found->second;
}

void QORStreamer::SetRepToSave(const QORRep& rep, int isSaved) {
  _objects->repsToSave.insert_or_assign(&rep, isSaved);
}

void QORStreamer::SetCurrentRepBoundingBox(const float min[3], const float max[3], int flag, int propagate) {
  std::copy_n(min, 3, _repBox);
  std::copy_n(max, 3, _repBox + 3);
  _hasRepBox = flag != 0;
  if (propagate && _container) _container->PropagateCurrentRepBBox(*this);
}

int QORStreamer::GetCurrentRepBoundingBox(float min[3], float max[3]) const {
  std::copy_n(_repBox, 3, min);
  std::copy_n(_repBox + 3, 3, max);
  return _hasRepBox;
}

const QORSGPlayRepData* QORStreamer::GetPlayRepData() const {
  return _extendedData ? _extendedData->SafeCastToQORSGPlayRepData() : nullptr;
}

bool QORStreamer::ReportLoss(const char* text, const char* detail) {
  static constinit QORMutex mutex;  // several threads read a scene
  std::string loss = std::string(text) + detail;
  {
    const std::lock_guard lock(mutex);
    if (std::ranges::count(_objects->losses, loss)) return false;
    _objects->losses.push_back(std::move(loss));
  }
  // Reported after the lock is released, so that other threads don't wait for it. The same text
  // and detail are reported once for all streamers that share the objects.
  CheckFailure__(text, __FILE__, __LINE__, detail);
  return true;
}

QORSGVisuData* QORStreamer::GetVisuData() const {
  return _extendedData ? _extendedData->SafeCastToQORSGVisuData() : nullptr;
}

int QORStreamer::IsBBOXCompressionAllowed(QOR3DRep& rep) const {
  const QORSGPlayRepData* const data = GetPlayRepData();
  return data && data->Compresses() && !rep.GetChildren();
}

void QORStreamer::ComputeCurrentRepBoundingBox(QOR3DRep& rep, float min[3], float max[3]) {
  constexpr float Infinity = std::numeric_limits<float>::infinity();
  // An inverted box takes on the first point, wherever it lies. If it is still inverted at the
  // end, there were no points and it becomes zero.
  std::fill_n(min, 3, Infinity);
  std::fill_n(max, 3, -Infinity);
  const auto add = [&](const float* points, size_t floatCount) {
    for (size_t k = 0; points && k < floatCount; ++k) {
      min[k % 3] = std::min(min[k % 3], points[k]);
      max[k % 3] = std::max(max[k % 3], points[k]);
    }
  };
  if (rep.GetMetaObject()->IsAKindOf(QORVizVertexBufferRep::MetaObject())) {
    if (const QORVizVertexBuffer* const buffer = static_cast<QORVizVertexBufferRep&>(rep).GetVertexBuffer())
      add(buffer->GetVerticesReadOnly(), size_t{3} * buffer->GetNumberOfVertices());
  }
  for (int i = 0; QORGraphicPrimitive* const gp = rep.GetGeomElement(i); ++i) {
    if (!gp->GetMetaObject()->IsAKindOf(QOR3DBoundingGP::MetaObject())) continue;
    const float* points;
    int allocated = 0, count;
    static_cast<QOR3DBoundingGP*>(gp)->GetVerticesReadOnly(&allocated, &points, &count);
    // This count is in floats already, unlike that of the vertex buffer, which is multiplied by 3.
    add(points, static_cast<size_t>(count));
    QOR3DBoundingGP::ClearVertices(&allocated, &points, &count);
  }
  if (min[0] <= max[0]) return;
  std::fill_n(min, 3, 0.f);
  std::fill_n(max, 3, 0.f);
}

const char* QORStreamer::ReadClassName(int& isNew) {
  // Older versions hold the name as text, which the caller has to free when isNew is set. Later
  // ones hold a code whose name comes from QORStreamerClassNames and must not be freed.
  isNew = _version < ShortIntVersion;
  if (isNew) {
    char* name;
    ReadString(name);
    return name;
  }
  unsigned char code;
  ReadUChar(code);
  return QORStreamerClassNames::GetClassName(code);
}

void QORStreamer::ReadClassName(char*& name) {
  int isNew;
  const char* const read = ReadClassName(isNew);
  name = isNew || !read ? const_cast<char*>(read) : strdup(read);
}

void* QORStreamer::CreateTemporaryBuffer(size_t size) {
  // The list may move its pointers when it grows, but not the blocks, so earlier addresses stay
  // valid until they are released or the streamer ends.
  return _temporaryBuffers.emplace_back(std::make_unique_for_overwrite<char[]>(size)).get();
}

void QORStreamer::ReleaseTemporaryBuffer(void* buffer) {
  std::erase_if(_temporaryBuffers, [=](const auto& held) { return held.get() == buffer; });
}
