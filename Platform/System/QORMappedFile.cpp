#include "System/QORMappedFile.h"

#include <fcntl.h>
#include <limits>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "System/QORFiles.h"

uint64_t QORMappedFile::GetGranularity() {
  static const uint64_t granularity = [] {
    auto size = static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
    while (size < 10000000) size *= 2;
    return size;
  }();
  return granularity;
}

HRESULT QORMappedFile::Create(const QORUnicodeString& path) {
  Close(0);
  const std::string native = QORNativePath(path);
  const int file = open(native.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0600);
  if (file < 0) return E_FAIL;
  // Whose file it is must be clear before anything is cut: a planted one, or one in use, keeps its content.
  struct stat info, current;
  HRESULT result = E_FAIL;
  if (fstat(file, &info) == 0 && S_ISREG(info.st_mode) && info.st_uid == geteuid() && info.st_nlink == 1) {
    if (flock(file, LOCK_EX | LOCK_NB) != 0) {
      result = E_PENDING;
    } else if (stat(native.c_str(), &current) == 0 && current.st_ino == info.st_ino &&
               ftruncate(file, 0) == 0) {
      result = S_OK;
    }
  }
  if (FAILED(result)) {
    close(file);
    return result;
  }
  _file = file;
  return S_OK;
}

HRESULT QORMappedFile::Close(uint64_t size) {
  if (!IsOpen()) return S_FALSE;
  Unmap();
  const bool cut = size >= _capacity || ftruncate(_file, static_cast<off_t>(size)) == 0;
  const bool closed = close(_file) == 0;
  _file = -1;
  _capacity = 0;
  return cut && closed ? S_OK : E_FAIL;
}

HRESULT QORMappedFile::SetCapacity(uint64_t capacity) {
  if (!IsOpen() || capacity > static_cast<uint64_t>(std::numeric_limits<off_t>::max())) return E_FAIL;
  Unmap();
  if (ftruncate(_file, static_cast<off_t>(capacity)) != 0) return E_FAIL;
  _capacity = capacity;
  return S_OK;
}

HRESULT QORMappedFile::Map(uint64_t offset, size_t size) {
  Unmap();
  if (!IsOpen() || size == 0 || offset % GetGranularity() != 0 || offset > _capacity ||
      size > _capacity - offset)
    return E_FAIL;
  const auto start = static_cast<off_t>(offset);
  if (posix_fallocate(_file, start, static_cast<off_t>(size)) != 0) return E_FAIL;
  void* window = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, _file, start);
  if (window == MAP_FAILED) return E_FAIL;
  _window = static_cast<char*>(window);
  _windowOffset = offset;
  _windowSize = size;
  return S_OK;
}

HRESULT QORMappedFile::Unmap() {
  if (!_window) return E_FAIL;
  const int result = munmap(_window, _windowSize);
  _window = nullptr;
  _windowOffset = 0;
  _windowSize = 0;
  return result == 0 ? S_OK : E_FAIL;
}
