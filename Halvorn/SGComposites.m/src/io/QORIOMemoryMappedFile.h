#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "System/QORSysTypes.h"

class QORUnicodeString;

// A scratch file of this process, written at its end and read anywhere. Despite its name it isn't mapped:
// touching a mapping whose file somebody cuts, or whose disk is full, ends the process. Here that fails.
class QOR_EXPORT QORIOMemoryMappedFile {
 public:
  QORIOMemoryMappedFile() = default;
  ~QORIOMemoryMappedFile() { Dispose(); }
  QORIOMemoryMappedFile(const QORIOMemoryMappedFile&) = delete;
  QORIOMemoryMappedFile& operator=(const QORIOMemoryMappedFile&) = delete;

  // Creates the file anew, readable by this user only. E_PENDING when another process or object uses it,
  // E_FAIL when it is a link or can't be written.
  HRESULT Open(const QORUnicodeString& path);
  void Dispose();

  uint64_t GetSize() const { return _size; }
  HRESULT Append(const void* data, size_t size, uint64_t& offset);
  // Fails for what somebody cut off, also when more was appended since.
  HRESULT Retrieve(uint64_t offset, void* destination, size_t size) const;

 private:
  int _file = -1;
  uint64_t _size = 0;
  std::vector<std::pair<uint64_t, uint64_t>> _lost;  // from and to; the file has zeros there
};
