#pragma once

#include <cstdint>
#include <cstring>
#include <limits>
#include <vector>

#include "Engine/VKLHash.h"

// The blocks of bytes that clipping volumes export: plain values, one behind the other, without alignment.
// A sealed block opens with a zero word and the hash of all that follows.

inline constexpr uint64_t QORVisSealSize = 8;
inline constexpr uint64_t QORVisMaxBlockSize = std::numeric_limits<int32_t>::max();

inline uint32_t QORVisHashBlock(const void* data, uint64_t size, uint32_t seed = 0) {
  uint32_t hash = 0;
  VKL::MurmurHash3_x86_32(data, static_cast<int>(size), seed, &hash);
  return hash;
}

class QORVisBlockWriter {
 public:
  explicit QORVisBlockWriter(unsigned char* out) : _begin(out), _next(out) {}

  void Write(const auto&... values) { (WriteBytes(&values, sizeof values), ...); }
  void WriteWords(auto... values) { Write(static_cast<uint32_t>(values)...); }
  template <class T>
  void WriteArray(const std::vector<T>& values) {
    if (!values.empty()) WriteBytes(values.data(), values.size() * sizeof(T));
  }
  // Room for somebody else to fill.
  unsigned char* Skip(uint64_t size) { return (_next += size) - size; }
  unsigned char* GetPosition() const { return _next; }
  // Fills the room that was skipped at the beginning.
  void Seal() {
    QORVisBlockWriter(_begin).WriteWords(
        0, QORVisHashBlock(_begin + QORVisSealSize, _next - _begin - QORVisSealSize));
  }

 private:
  void WriteBytes(const void* data, size_t size) { std::memcpy(Skip(size), data, size); }

  unsigned char *_begin, *_next;
};

// Every read answers false, or null, when the block is too short for it.
class QORVisBlockReader {
 public:
  QORVisBlockReader(const unsigned char* data, uint64_t size)
      : _begin(data), _next(data), _left(data ? size : 0) {}

  bool Read(auto&... values) { return (ReadBytes(&values, sizeof values) && ...); }
  template <class T>
  bool ReadArray(std::vector<T>& values, uint32_t count) {
    if (count > _left / sizeof(T)) return false;
    values.resize(count);
    return count == 0 || ReadBytes(values.data(), count * sizeof(T));
  }
  const unsigned char* Take(uint64_t size) {
    if (size > _left) return nullptr;
    _left -= size;
    return (_next += size) - size;
  }
  uint64_t GetBytesLeft() const { return _left; }
  // Whether the block ends so many bytes from here at the earliest, and is sealed up to there.
  bool IsSealed(uint64_t rest) const {
    const uint64_t size = _next - _begin + rest;
    uint32_t seed, hash;
    return rest <= _left && size <= QORVisMaxBlockSize && QORVisBlockReader(_begin, size).Read(seed, hash) &&
           seed == 0 && hash == QORVisHashBlock(_begin + QORVisSealSize, size - QORVisSealSize);
  }

 private:
  bool ReadBytes(void* out, size_t size) {
    const unsigned char* const bytes = Take(size);
    if (bytes) std::memcpy(out, bytes, size);
    return bytes;
  }

  const unsigned char *_begin, *_next;
  uint64_t _left;
};
