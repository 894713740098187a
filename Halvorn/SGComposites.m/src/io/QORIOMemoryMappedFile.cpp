/*
 * Stores blocks at the end of a file and reads them back by the offset that Append gave out.
 * _size, not the length on disk, decides where the next block goes, so cutting the file from
 * outside doesn't shift later offsets. Append and Retrieve need a successful Open before them.
 */
#include "io/QORIOMemoryMappedFile.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "System/QORFiles.h"

HRESULT QORIOMemoryMappedFile::Open(const QORUnicodeString& path) {
  Dispose();
  QORUnicodeString directory, name;
  if (QORSplitPath(path, directory, name) == 0 && !directory.IsEmpty()) QORCreateDirectoryR(directory);
  const std::string native = QORNativePath(path);
  // O_NONBLOCK keeps a FIFO at this path from blocking the call. O_TRUNC is absent because the
  // checks come first.
  const int file = open(native.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0600);
  if (file < 0) return E_FAIL;
  // Whose file it is must be clear before anything is cut: a planted one, or one in use, keeps its content.
  struct stat info, current;
  HRESULT result = E_FAIL;
  if (fstat(file, &info) == 0 && S_ISREG(info.st_mode) && info.st_uid == geteuid() && info.st_nlink == 1) {
    if (flock(file, LOCK_EX | LOCK_NB) != 0) {
      // Between opening and locking, the path may have got another file; the inode must still be
      // the same.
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

void QORIOMemoryMappedFile::Dispose() {
  if (_file >= 0) close(_file);
  _file = -1;
  _size = 0;
  _lost.clear();
}

HRESULT QORIOMemoryMappedFile::Append(const void* data, size_t size, uint64_t& offset) {
  const off_t end = lseek(_file, 0, SEEK_END);
  if (end < 0) return E_FAIL;
  // With an end of 60 and a _size of 100, the range from 60 to 100 is noted, and writing at 100
  // leaves zeros there.
  if (static_cast<uint64_t>(end) < _size) _lost.emplace_back(end, _size);
  size_t written = 0;
  while (written < size) {
    const ssize_t count = pwrite(_file, static_cast<const char*>(data) + written, size - written,
                                 static_cast<off_t>(_size + written));
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) {
      [[maybe_unused]] const int cut = ftruncate(_file, static_cast<off_t>(_size));  // for the full disk
      return E_FAIL;
    }
    written += static_cast<size_t>(count);
  }
  offset = _size;
  _size += size;
  return S_OK;
}

HRESULT QORIOMemoryMappedFile::Retrieve(uint64_t offset, void* destination, size_t size) const {
  for (const auto& [from, to] : _lost) {
    // The ends are exclusive: a block from 40 to 60 is still readable when the loss begins at 60.
    if (offset < to && offset + size > from) return E_FAIL;
  }
  size_t read = 0;
  while (read < size) {
    const ssize_t count =
        pread(_file, static_cast<char*>(destination) + read, size - read, static_cast<off_t>(offset + read));
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return E_FAIL;
    read += static_cast<size_t>(count);
  }
  return S_OK;
}
