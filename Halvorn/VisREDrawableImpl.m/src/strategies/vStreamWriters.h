#pragma once

#include <algorithm>
#include <span>

#include "drawinfo/vIndexBufferRange.h"
#include "strategies/vVertexArrays.h"

// Streams are filled long after they were sized, from reps that may have changed since. All writing goes
// through these two, which drop what doesn't fit.

inline constexpr uint32_t vRestartIndex = 0xFFFFFFFF;

// Writes the indices of one range.
class vIndexWriter {
 public:
  vIndexWriter(std::span<uint32_t> stream, const vIndexBufferRange& range)
      : _at(stream.data() + std::min<size_t>(range.first, stream.size())),
        _end(stream.data() + std::min(size_t{range.first} + range.count, stream.size())),
        _streamEnd(stream.data() + stream.size()) {}

  void Put(uint32_t index) {
    if (_at < _end) *_at++ = index;
  }
  void Put(uint32_t a, uint32_t b, uint32_t c) {
    if (_end - _at < 3) return;
    _at[0] = a, _at[1] = b, _at[2] = c;
    _at += 3;
  }
  // Into the place behind the range.
  void PutRestart() {
    if (_end < _streamEnd) *_end = vRestartIndex;
  }

 private:
  uint32_t *_at, *const _end, *const _streamEnd;
};

// Interleaves columns into vertices of a layout. What a column lacks becomes zero, and places in textures
// NaN. A layout of several buffers is written as one.
class QOR_EXPORT vVertexWriter {
 public:
  using VBDesc = vIDrawInfoStream::VBDesc;

  vVertexWriter(const VBDesc& layout, std::span<std::byte> destination,
                UnitVectorSetup unitVectors = UnitVectorSetup::Floats);

  unsigned GetStride() const { return _layout.GetStride(); }
  size_t GetCapacity() const { return _capacity; }
  // From this vertex of the destination on: all vertices, or those of these numbers.
  void Write(size_t first, const vVertexArrays& vertices) const;
  void Write(size_t first, const vVertexArrays& vertices, std::span<const uint32_t> numbers) const;

 private:
  void Write(size_t first, size_t count, const vVertexArrays& vertices, auto numberOf) const;

  VBDesc _layout;
  std::byte* _destination;
  size_t _capacity = 0;
  UnitVectorSetup _unitVectors;
};

// In one of the octahedral codes.
QOR_EXPORT uint32_t PackUnitVector(const float* vector, UnitVectorSetup setup);
