/*
 * Offers two kinds of byte store behind one interface: one reads an open stream on demand, the
 * other serves a span over its own vector or a mapped file. The create functions pick the kind,
 * and QORReadLockBytes copies any store whole between OpenAccess and CloseAccess.
 */
#include "System/QORILockBytes2.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <new>
#include <span>
#include <sys/stat.h>
#include <unistd.h>

#include "System/QORFiles.h"
#include "System/QORMappedFile.h"

QORImplementInterface(QORILockBytes2, "{1DAC5A90-F45D-4D9F-8D7F-56D398C555A1}");

namespace {

class FileLockBytes : public QORILockBytes2 {
 public:
  explicit FileLockBytes(FILE* stream) : _stream(stream) {}
  ~FileLockBytes() override { fclose(_stream); }

  HRESULT ReadAt(uint64_t offset, void* block, size_t size, size_t* bytesRead) override {
    size_t done = 0;
    while (done < size) {
      // pread takes its own offset and leaves the file position alone, so reads at different
      // places do not disturb each other. It may deliver less than asked, hence the loop.
      const ssize_t read = pread(fileno(_stream), static_cast<char*>(block) + done, size - done,
                                 static_cast<off_t>(offset + done));
      if (read < 0 && errno == EINTR) continue;
      if (read < 0) return E_FAIL;
      // End of file: what was read so far is a success with a smaller count.
      if (read == 0) break;
      done += static_cast<size_t>(read);
    }
    if (bytesRead) *bytesRead = done;
    return S_OK;
  }

  HRESULT Stat(Statistics* statistics, uint32_t) override {
    struct stat info;
    if (!statistics || fstat(fileno(_stream), &info) != 0) return E_FAIL;
    statistics->size = static_cast<uint64_t>(info.st_size);
    return S_OK;
  }

 private:
  FILE* _stream;
};

class MemoryLockBytes : public QORILockBytes2 {
 public:
  explicit MemoryLockBytes(std::vector<char> content) : _own(std::move(content)), _content(_own) {}
  // Nothing remains of a file that can't be mapped.
  explicit MemoryLockBytes(FILE* file) {
    posix_fadvise(fileno(file), 0, 0, POSIX_FADV_WILLNEED);
    const std::span<const unsigned char> bytes = _mapping.Map(file);
    _content = {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
  }
  bool IsEmpty() const { return _content.empty(); }

  HRESULT ReadAt(uint64_t offset, void* block, size_t size, size_t* bytesRead) override {
    // Clamping the offset first keeps the subtraction from wrapping. With 10 bytes, offset 8 and
    // size 5 give start 8 and count 2; offset 20 gives start 10 and count 0.
    const size_t start = static_cast<size_t>(std::min<uint64_t>(offset, _content.size()));
    const size_t count = std::min(size, _content.size() - start);
    if (count > 0) std::memcpy(block, _content.data() + start, count);
    if (bytesRead) *bytesRead = count;
    return S_OK;
  }

  HRESULT Stat(Statistics* statistics, uint32_t) override {
    if (!statistics) return E_INVALIDARG;
    statistics->size = _content.size();
    return S_OK;
  }

 private:
  std::vector<char> _own;
  QORMappedFile _mapping;
  // Views _own or _mapping, and must be declared after _own, from which one constructor
  // initialises it.
  std::span<const char> _content;
};

}  // namespace

QORILockBytes2* QORCreateFileLockBytes(const QORUnicodeString& path) {
  FILE* stream = QOROpenFile(path, "r");
  return stream ? new FileLockBytes(stream) : nullptr;
}

QORILockBytes2* QORCreateMappedLockBytes(const QORUnicodeString& path) {
  const QORFileHolder file(QOROpenFile(path, "r"));
  auto* const store = file ? new MemoryLockBytes(file.get()) : nullptr;
  // An empty span means a failed mapping or an empty file; both end as null.
  if (!store || !store->IsEmpty()) return store;
  store->Release();
  return nullptr;
}

QORILockBytes2* QORCreateMemoryLockBytes(std::vector<char> content) {
  return new MemoryLockBytes(std::move(content));
}

HRESULT QORReadLockBytes(QORILockBytes2& store, std::vector<char>& content) {
  content.clear();
  if (FAILED(store.OpenAccess())) return E_FAIL;
  QORILockBytes2::Statistics statistics;
  size_t read = 0;
  HRESULT result = store.Stat(&statistics);
  // The resize may throw for a huge size; catching it here lets CloseAccess still run.
  try {
    if (SUCCEEDED(result)) {
      content.resize(statistics.size);
      result = store.ReadAt(0, content.data(), content.size(), &read);
    }
  } catch (const std::exception&) {  // more than memory holds
    result = E_OUTOFMEMORY;
  }
  store.CloseAccess();
  // ReadAt calls a short read a success, but here the whole content is wanted.
  if (SUCCEEDED(result) && read < content.size()) result = E_FAIL;
  if (FAILED(result)) content = {};
  return result;
}
