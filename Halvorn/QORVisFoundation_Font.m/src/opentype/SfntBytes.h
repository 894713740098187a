#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <type_traits>

// Element i of an array of big-endian numbers.
inline uint16_t readShort(const unsigned char* bytes, size_t i) {
  return static_cast<uint16_t>(bytes[2 * i] << 8 | bytes[2 * i + 1]);
}
inline uint32_t readThreeBytes(const unsigned char* bytes, size_t i) {
  return uint32_t{bytes[3 * i]} << 16 | readShort(bytes + 3 * i + 1, 0);
}
inline uint32_t readLong(const unsigned char* bytes, size_t i) {
  return uint32_t{readShort(bytes, 2 * i)} << 16 | readShort(bytes, 2 * i + 1);
}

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
  // The same for what may be left out: offset 0 stands for nothing.
  SfntBytes Subtable(size_t offset) const { return offset ? From(offset) : SfntBytes(); }

  uint8_t U8(size_t offset) const { return offset < _size ? _data[offset] : 0; }
  uint16_t U16(size_t offset) const { return Has(offset, 2) ? readShort(_data + offset, 0) : 0; }
  int16_t I16(size_t offset) const { return static_cast<int16_t>(U16(offset)); }
  uint32_t U32(size_t offset) const { return Has(offset, 4) ? readLong(_data + offset, 0) : 0; }

  // A number of 32 bits, or a record of numbers of 16 bits each.
  template <class T>
  T Read(size_t offset) const {
    if constexpr (std::is_same_v<T, uint32_t>) {
      return U32(offset);
    } else {
      static_assert(alignof(T) == 2);
      if (!Has(offset, sizeof(T))) return {};
      std::array<uint16_t, sizeof(T) / 2> words;
      for (size_t i = 0; i < words.size(); ++i) words[i] = readShort(_data + offset, i);
      return std::bit_cast<T>(words);
    }
  }

 private:
  const unsigned char* _data = nullptr;
  size_t _size = 0;
};

// An array where it stands in a font file, of what SfntBytes::Read reads. It ends where its table does,
// whatever count the file gives; beyond its end all is 0.
template <class T>
class SfntArray {
 public:
  constexpr SfntArray() = default;
  SfntArray(const SfntBytes& table, size_t offset, size_t count)
      : _bytes(table.From(offset, count * sizeof(T))) {}
  // An array that its count precedes.
  static SfntArray Counted(const SfntBytes& table, size_t offset) {
    return {table, offset + 2, table.U16(offset)};
  }

  size_t GetCount() const { return _bytes.GetSize() / sizeof(T); }
  bool IsEmpty() const { return GetCount() == 0; }
  T operator[](size_t i) const { return _bytes.Read<T>(i * sizeof(T)); }

  // In a sorted array: the place of the first element whose key is not below this one, or the count.
  template <class GetKey>
  size_t FindLowerBound(uint32_t key, const GetKey& getKey) const {
    size_t low = 0, high = GetCount();
    while (low < high) {
      const size_t middle = (low + high) / 2;
      if (getKey((*this)[middle]) < key) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    return low;
  }

 private:
  SfntBytes _bytes;
};

// Four characters that name a table, a script or a feature, as the number that the file holds.
constexpr uint32_t MakeSfntTag(const char* text) {
  uint32_t tag = 0;
  for (int i = 0; i < 4; ++i) tag = tag << 8 | static_cast<unsigned char>(*text ? *text++ : ' ');
  return tag;
}
