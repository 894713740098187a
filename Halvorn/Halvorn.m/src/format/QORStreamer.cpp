/*
 * Turns numbers, bits, strings and vertex lists into a run of bytes and back, in the layout that
 * the file version asks for. A writer fills a buffer of its own, a reader walks over a block that
 * it was given and that must outlive it, and both move one position. Damage doesn't interrupt the
 * caller: what doesn't fit marks the streamer corrupted and comes out as zeros or empty. Frames
 * put a length before a part, which holds a reader within it. Shared objects go by the order in
 * which they were first met, so both sides must number them alike.
 */
#include "format/QORStreamer.h"

#include <algorithm>
#include <cstdlib>

#include "format/QORDescribeQmv.h"
#include "rep/QORGraphicAttributeSet.h"

namespace {

// First versions with integers of one byte, signed and unsigned.
constexpr int ShortIntVersion = 1100600;
// Unsigned integers became short later than signed ones: version 1101000 has one byte for a small
// int and still four for a small unsigned.
constexpr int ShortUIntVersion = 1101410;
// Values from 0 to 254 are a byte of their own; 255 is the mark, so 255 itself takes five bytes.
constexpr unsigned char FourBytesFollow = 255;
constexpr unsigned MaxLength = 0x7FFFFFFF;

}  // namespace

QORStreamer::QORStreamer() : _version(QORDescribeQmv::GetCurrentVersion()), _writing(true) {}

QORStreamer::QORStreamer(const void* data, unsigned length, int version)
    : _bytes(static_cast<const char*>(data)),
      _length(length),
      _limit(length),
      _version(version),
      _writing(false) {}

QORStreamer::~QORStreamer() {
  for (const SharedObject& shared : _shared) {
    if (shared.release) shared.release(shared.object);
  }
}

void QORStreamer::WriteData(const void* data, unsigned length) {
  if (!_writing || length > MaxLength - _position) {
    SetCorrupted();
    return;
  }
  const unsigned end = _position + length;
  if (end > _length) {
    _written.resize(end);
    _bytes = _written.data();
    _length = _limit = end;
  }
  if (length) std::memcpy(_written.data() + _position, data, length);
  _position = end;
}

// All or nothing: with 8 bytes left, three values of 4 bytes come out as zeros and the position
// stays. The size is taken in 64 bits, as a count from a damaged file could overflow 32.
void QORStreamer::ReadBytes(void* values, unsigned count, unsigned width) {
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
  if (!_writing) return;
  _written.clear();
  _length = _limit = 0;
}

// Guards allocations and loops whose count comes from the file. Dividing avoids a product that
// could overflow: with 39 bytes left and 4 for each, 9 pass and 10 don't.
bool QORStreamer::CheckCount(int64_t count, unsigned minimumBytes) {
  if (count >= 0 && (minimumBytes == 0 || count <= GetRemaining() / minimumBytes)) return true;
  SetCorrupted();
  return false;
}

unsigned char QORStreamer::ReadBoolean() {
  unsigned char value;
  ReadUChar(value);
  return value != 0;
}

void QORStreamer::WriteInt(int v, int force) {
  if (_version < ShortIntVersion) return Write(v);
  if (!force && static_cast<unsigned>(v) < FourBytesFollow) return Write(static_cast<unsigned char>(v));
  Write(FourBytesFollow);
  Write(v);
}

void QORStreamer::WriteUInt(unsigned v) {
  if (_version < ShortUIntVersion) return Write(v);
  if (v < FourBytesFollow) return Write(static_cast<unsigned char>(v));
  Write(FourBytesFollow);
  Write(v);
}

void QORStreamer::WriteIntAt(int v, int place) {
  const unsigned position = _position;
  // Steps over the mark, so the integer must have been written with `force`. One in the short form
  // has no room for four bytes, and what follows it would be overwritten.
  SetCurrentPosition(place + (_version < ShortIntVersion ? 0 : 1));
  Write(v);
  _position = position;
}

void QORStreamer::ReadInt(int& v) {
  if (_version < ShortIntVersion) return Read(&v, 1);
  ReadCompact(v);
}

void QORStreamer::ReadUInt(unsigned& v) {
  if (_version < ShortUIntVersion) return Read(&v, 1);
  ReadCompact(v);
}

template <class T>
void QORStreamer::ReadCompact(T& v) {
  unsigned char first = 0;
  Read(&first, 1);
  v = first;
  if (first == FourBytesFollow) Read(&v, 1);
}

// Reserves a whole word at the first bit and fills it in place, so other data may come in between.
// Here _bitWord is the place of that word, in ReadBit the word itself. Bit 10, counted from 0, is
// bit 2 of byte 1.
void QORStreamer::WriteBit(int v) {
  if (_bitsUsed == 32) {
    _bitWord = _position;
    _bitsUsed = 0;
    Write(0u);
  }
  if (v) _written[_bitWord + _bitsUsed / 8] |= static_cast<char>(1 << _bitsUsed % 8);
  ++_bitsUsed;
}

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
  if (!CheckCount(length, 1)) length = 0;
  text = static_cast<char*>(std::malloc(static_cast<size_t>(length) + 1));
  if (!text) return SetCorrupted();
  ReadChar(text, length);
  text[length] = 0;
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
  // The width isn't stored, so both sides need the same vertex count beforehand: 200 vertices take
  // 1 byte, 300 take 2 and 70000 take 3.
  if (_version < ShortIntVersion || _vertexCount <= 0 || _vertexCount >= 1 << 24) return 0;
  return _vertexCount >= 1 << 16 ? 3 : _vertexCount >= 1 << 8 ? 2 : 1;
}

void QORStreamer::packc(int vertex) {
  const int width = VertexWidth();
  if (width == 0) return WriteInt(vertex);
  const unsigned char bytes[3] = {static_cast<unsigned char>(vertex >> 16),
                                  static_cast<unsigned char>(vertex >> 8),
                                  static_cast<unsigned char>(vertex)};
  Write(bytes + 3 - width, width);
}

void QORStreamer::unpackc(int& vertex) {
  Unpack(&vertex, 1, 1);
}

template <class T>
void QORStreamer::Unpack(T* vertices, int count, int factor) {
  const int width = VertexWidth();
  if (width && !CheckCount(count, width)) {
    std::fill_n(vertices, std::max(count, 0), T{0});
    return;
  }
  const unsigned char* bytes = reinterpret_cast<const unsigned char*>(_bytes) + _position;
  for (int i = 0; i < count; ++i) {
    int vertex = 0;
    if (width == 0) ReadInt(vertex);
    for (int b = 0; b < width; ++b) vertex = vertex << 8 | *bytes++;
    // Unsigned, as a damaged number could overflow the product. Factor 3 turns vertex 5 into 15,
    // where its triple starts in a flat array.
    vertices[i] = static_cast<T>(static_cast<unsigned>(vertex) * static_cast<unsigned>(factor));
  }
  Advance(int64_t{width} * count);
}
template void QORStreamer::Unpack(unsigned char*, int, int);
template void QORStreamer::Unpack(unsigned short*, int, int);
template void QORStreamer::Unpack(int*, int, int);

void QORStreamer::WriteTexturesArray(const float* v, int vertices, int components, int writtenComponents) {
  if (!v || components < 1 || components > 3 || writtenComponents < 1 || writtenComponents > components)
    return;
  if (components == writtenComponents) return Write(v, vertices * components);
  for (int i = 0; i < vertices; ++i) Write(v + i * components, writtenComponents);
}

void QORStreamer::ReadTexturesArray(float* v, int vertices, int components, int writtenComponents) {
  for (int i = 0; i < vertices; ++i, v += components) {
    float written[3] = {};
    Read(written, std::min(writtenComponents, 3));
    for (int c = 0; c < components; ++c) v[c] = c < 3 ? written[c] : 0;
  }
}

int QORStreamer::BeginFrame() {
  const int frame = GetCurrentPosition();
  Write(0);
  _bitsUsed = 32;
  return frame;
}

void QORStreamer::EndFrame(int frame) {
  const unsigned end = _position;
  _position = frame;
  // Four less, as the length doesn't count itself: a frame at 100 that ends at 150 stores 46.
  Write(end - frame - 4);
  _position = end;
  _bitsUsed = 32;
}

void QORStreamer::EnterFrame(Frame& frame) {
  unsigned length;
  ReadULong(length);
  if (!CheckCount(length, 1)) length = GetRemaining();
  frame = {_position + length, _limit};
  _limit = frame.end;
  _bitsUsed = 32;
}

// Goes to the end whatever was read, so content that a reader doesn't know is skipped. Nested
// frames are left in reverse order, as each restores the limit outside it.
void QORStreamer::LeaveFrame(const Frame& frame) {
  _position = frame.end;
  _limit = frame.outerLimit;
  _bitsUsed = 32;
}

int QORStreamer::FindIndex(const void* object) const {
  const auto found = _indices.find(object);
  return found == _indices.end() ? -1 : found->second;
}

int QORStreamer::Register(const SharedObject& shared) {
  _shared.push_back(shared);
  const int index = static_cast<int>(_shared.size()) - 1;
  if (shared.object) _indices.emplace(shared.object, index);
  return index;
}

// A new index gets an empty place at once, so that objects met inside the new one are numbered
// after it; Store fills the place later. With three objects known, 2 answers 1, 3 is new and 5 is
// damage.
int QORStreamer::IsValidIndex(int index) {
  const int count = static_cast<int>(_shared.size());
  if (index < count) return 1;
  if (index > count) SetCorrupted();
  _shared.emplace_back();
  return 0;
}

// Takes over the reference in `shared`. After the swap, the former content of the place is
// released; without such a place, the object itself is.
void QORStreamer::Store(SharedObject shared, int index) {
  if (static_cast<unsigned>(index) < _shared.size()) {
    std::swap(_shared[index], shared);
    if (_shared[index].object) _indices.insert_or_assign(_shared[index].object, index);
  } else {
    SetCorrupted();
  }
  if (shared.release) shared.release(shared.object);
}
