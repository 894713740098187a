#pragma once

#include <cstddef>
#include <cstdint>

#include "System/QORSysTypes.h"

class QORUnicodeString;

// A scratch file of this process with one window of it mapped into memory, to be read and written there.
class QOR_EXPORT QORMappedFile {
 public:
  // Windows start at multiples of this size: that of a memory page, doubled until it is at least 10,000,000.
  static uint64_t GetGranularity();

  QORMappedFile() = default;
  ~QORMappedFile() { Close(0); }
  QORMappedFile(const QORMappedFile&) = delete;
  QORMappedFile& operator=(const QORMappedFile&) = delete;

  // Creates the file anew, readable by this user only. E_PENDING when another process or object uses it,
  // E_FAIL when it is a link or can't be written.
  HRESULT Create(const QORUnicodeString& path);
  bool IsOpen() const { return _file >= 0; }
  // Cuts the file to its data and closes it.
  HRESULT Close(uint64_t size);

  // The size that windows may reach. It takes no space on disk before it is mapped.
  HRESULT SetCapacity(uint64_t capacity);
  uint64_t GetCapacity() const { return _capacity; }

  // Replaces the window. Its space on disk is reserved first, since writing to a mapping of a full disk would
  // end the process: E_FAIL instead, and no window.
  HRESULT Map(uint64_t offset, size_t size);
  HRESULT Unmap();
  char* GetWindow() const { return _window; }
  uint64_t GetWindowOffset() const { return _windowOffset; }
  size_t GetWindowSize() const { return _windowSize; }

 private:
  int _file = -1;
  uint64_t _capacity = 0;
  char* _window = nullptr;
  uint64_t _windowOffset = 0;
  size_t _windowSize = 0;
};
