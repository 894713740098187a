/*
 * Appends buffers to scratch files and answers URIs with the offset and size under which Load
 * finds them again. The files are opened on first use and stay in _files; Load reads only from
 * those, so a path that wasn't saved to gives an empty buffer. One mutex covers the map, the cache
 * path and the files.
 */
#include "io/QORIOMemoryMappedFileHandler.h"

#include <algorithm>
#include <limits>
#include <string>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "io/QORIOAtomicLocks.h"
#include "io/QORIOManager.h"
#include "io/QORResourceUri.h"

namespace {

constexpr char kPrefix[] = "mappedFile://";
constexpr char kError[] = "error://";

}  // namespace

QORIOMemoryMappedFileHandler::~QORIOMemoryMappedFileHandler() {
  if (!_cachePath.IsEmpty()) QORDeleteFile(_cachePath);
}

QORUnicodeString QORIOMemoryMappedFileHandler::ProtocolPrefix() {
  return kPrefix;
}

QORIOMemoryMappedFile* QORIOMemoryMappedFileHandler::GetFile(const QORUnicodeString& path) {
  const auto [entry, isNew] = _files.try_emplace(path);
  if (!isNew || SUCCEEDED(entry->second.Open(path))) return &entry->second;
  // A failed entry must go, or the next call would take it for an open file.
  _files.erase(entry);
  return nullptr;
}

// Other processes, users and handlers may have the usual name.
const QORUnicodeString& QORIOMemoryMappedFileHandler::GetCachePath() {
  const char* const folder = QORGetEnv("QORTemp");
  const QORUnicodeString directory = folder ? folder : QORGetTempDirectory();
  std::string name = "GlobalQORRepCache.ccg";
  for (int i = 0; _cachePath.IsEmpty() && i < 100; ++i) {
    QORUnicodeString path;
    QORMakePath(directory, QORUnicodeString(name), path);
    // A path already in the map was named by a URI, so the cache doesn't share it.
    if (!_files.contains(path) && GetFile(path)) _cachePath = path;
    // For process 4711 the second attempt uses "GlobalQORRepCache4711-0.ccg".
    name = "GlobalQORRepCache" + std::to_string(QORGetProcessId()) + "-" + std::to_string(i) + ".ccg";
  }
  return _cachePath;
}

QORUnicodeString QORIOMemoryMappedFileHandler::Save(BufferPtr buffer, const QORUnicodeString& uri) {
  const QORIOAtomicStackLock lock(_mutex);
  QORUnicodeString path = QORResourceUri(uri, kPrefix).path;
  if (path.IsEmpty()) path = GetCachePath();
  QORIOMemoryMappedFile* const file = path.IsEmpty() ? nullptr : GetFile(path);
  uint64_t offset;
  if (!file || !buffer || buffer->GetLength() == 0 ||
      FAILED(file->Append(buffer->GetData(), buffer->GetLength(), offset)))
    return kError;
  return CreateUri(kPrefix, path, offset, buffer->GetLength());
}

QORUnicodeString QORIOMemoryMappedFileHandler::Append(BufferPtr buffer, const QORUnicodeString& uri) {
  return Save(buffer, uri);
}

QORIOMemoryMappedFileHandler::BufferPtr QORIOMemoryMappedFileHandler::Load(const QORUnicodeString& uri) {
  const QORIOAtomicStackLock lock(_mutex);
  BufferPtr buffer = _manager ? _manager->GetIOBuffer() : nullptr;
  if (!buffer) return buffer;
  const QORResourceUri resource(uri, kPrefix);
  const auto entry = _files.find(resource.path);
  if (entry == _files.end() || resource.offset >= entry->second.GetSize()) return buffer;
  const uint64_t left = entry->second.GetSize() - resource.offset;
  // With 100 bytes in the file, 90:20 gives the last 10, and a size of 0 gives all from the offset
  // on.
  const uint64_t size = resource.size == 0 ? left : std::min(resource.size, left);
  if (size > std::numeric_limits<uint32_t>::max() || FAILED(buffer->SetLength(static_cast<uint32_t>(size))))
    return buffer;
  // Drops the length that was set before, so that a failed read doesn't pass for data.
  if (FAILED(entry->second.Retrieve(resource.offset, buffer->GetData(), size))) buffer->Attach(nullptr, 0);
  return buffer;
}
