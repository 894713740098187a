#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

// A part of a font file. Its numbers are big-endian; beyond its end they are 0, so that damaged tables need
// no road of their own.
class SfntBytes {
 public:
  constexpr SfntBytes() = default;
  constexpr SfntBytes(const unsigned char* data, size_t size) : _data(data), _size(size) {}

  size_t GetSize() const { return _size; }
  bool IsEmpty() const { return _size == 0; }
  bool Has(size_t offset, size_t count) const { return offset <= _size && count <= _size - offset; }
  const unsigned char* GetData() const { return _data; }

  // What lies inside.
  SfntBytes From(size_t offset, size_t count = SIZE_MAX) const {
    if (offset >= _size) return {};
    return {_data + offset, std::min(count, _size - offset)};
  }

  uint8_t U8(size_t offset) const { return offset < _size ? _data[offset] : 0; }
  uint16_t U16(size_t offset) const {
    return Has(offset, 2) ? static_cast<uint16_t>(_data[offset] << 8 | _data[offset + 1]) : 0;
  }
  int16_t I16(size_t offset) const { return static_cast<int16_t>(U16(offset)); }
  uint32_t U32(size_t offset) const {
    return Has(offset, 4) ? uint32_t{U16(offset)} << 16 | U16(offset + 2) : 0;
  }

 private:
  const unsigned char* _data = nullptr;
  size_t _size = 0;
};

// Finds the record of a sorted array that a number belongs to. Records of `width` bytes start with the first
// number that they stand for; the last one lies at `last`. Answers the record's offset, or -1.
inline ptrdiff_t FindSfntRange(const SfntBytes& bytes, size_t array, size_t count, size_t width,
                               unsigned number, size_t last = 2) {
  size_t low = 0, high = count;
  while (low < high) {
    const size_t middle = (low + high) / 2, record = array + middle * width;
    if (!bytes.Has(record, last + 2) || number < bytes.U16(record)) {
      high = middle;
    } else if (number > bytes.U16(record + last)) {
      low = middle + 1;
    } else {
      return static_cast<ptrdiff_t>(record);
    }
  }
  return -1;
}

// The same for records that stand for one number.
inline ptrdiff_t FindSfntRecord(const SfntBytes& bytes, size_t array, size_t count, size_t width,
                                unsigned number) {
  return FindSfntRange(bytes, array, count, width, number, 0);
}

// The class of a glyph in a table of classes, 0 for those that it leaves out.
inline unsigned FindSfntClass(const SfntBytes& classes, unsigned glyph) {
  if (classes.U16(0) == 1) {
    const unsigned first = classes.U16(2);
    return glyph >= first && glyph - first < classes.U16(4) ? classes.U16(6 + 2 * size_t{glyph - first}) : 0;
  }
  const ptrdiff_t range = classes.U16(0) == 2 ? FindSfntRange(classes, 4, classes.U16(2), 6, glyph) : -1;
  return range < 0 ? 0 : classes.U16(static_cast<size_t>(range) + 4);
}
