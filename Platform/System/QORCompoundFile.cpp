/*
 * Moves a tree of storages and streams between compound files and memory. Loading narrows step by
 * step from a path to a store to plain bytes, from which QORCompoundFileReader builds the tree;
 * its streams then point into those bytes or into _fragments. Saving hands the tree to a writer
 * that is looked up by name, and directs its output to a replacement file or to a memory block.
 */
#include "System/QORCompoundFile.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "StorageFormats/QORStorageFormats.h"
#include "System/QORCompoundFileReader.h"
#include "System/QORFiles.h"
#include "System/QORILockBytes2.h"
#include "System/QORLargePages.h"

namespace {

size_t SaveTree(const QORCompoundFile::Storage& root, FILE* stream) {
  // Without the writer the answer is 0, which both Save methods take as a failure.
  const auto save = QORStorageFormats.Find<decltype(QORSaveCompoundFile)>("QORSaveCompoundFile");
  return save ? save(root, stream) : 0;
}

// No less than the storage takes in a file: a stream is filled up to whole sectors, and the tables grow with
// it.
size_t GetRoomFor(const QORCompoundFile::Storage& storage) {
  constexpr size_t roomForEntry = 8192;
  size_t room = roomForEntry;
  // A stream of 6400 bytes counts as 8192 + 6400 + 100 = 14692 bytes.
  for (const auto& stream : storage.streams)
    room += roomForEntry + stream.content.size() + stream.content.size() / 64;
  for (const auto& child : storage.storages) room += GetRoomFor(child);
  return room;
}

template <class Children>
auto* Find(Children& children, const char* name) {
  const auto found =
      std::find_if(children.begin(), children.end(), [&](const auto& child) { return child.name == name; });
  return found == children.end() ? nullptr : &*found;
}

}  // namespace

QORCompoundFile::Storage* QORCompoundFile::Storage::FindStorage(const char* storageName) {
  return Find(storages, storageName);
}

QORCompoundFile::Stream* QORCompoundFile::Storage::FindStream(const char* streamName) {
  return Find(streams, streamName);
}

HRESULT QORCompoundFile::Load(const QORUnicodeString& path) {
  QORILockBytes2* const store = QORCreateFileLockBytes(path);
  if (!store) {
    _root = {};
    return E_FAIL;
  }
  const HRESULT result = Load(*store);
  store->Release();
  return result;
}

HRESULT QORCompoundFile::Load(QORILockBytes2& store) {
  // The old tree goes first, since its streams may refer to the bytes that are replaced below.
  _root = {};
  if (FAILED(store.OpenAccess())) return NoAccess;
  QORILockBytes2::Statistics statistics;
  size_t size = 0;
  HRESULT result = store.Stat(&statistics);
  if (SUCCEEDED(result)) {
    // Not filled with zeros first: files may be large.
    _bytes.reset(new (std::nothrow) char[statistics.size]);
    QORPreferLargePages(_bytes.get(), statistics.size);
    result = _bytes ? store.ReadAt(0, _bytes.get(), statistics.size, &size) : E_OUTOFMEMORY;
  }
  store.CloseAccess();
  if (FAILED(result)) return result == E_OUTOFMEMORY ? result : NoAccess;
  // Only the bytes that ReadAt delivered are parsed, which may be fewer than Stat announced.
  return Load({_bytes.get(), size});
}

HRESULT QORCompoundFile::Load(std::span<const char> file) {
  _root = {};
  _fragments.clear();
  HRESULT result = E_FAIL;
  try {
    if (QORCompoundFileReader(file, _fragments).Read(_root)) result = S_OK;
  } catch (const std::bad_alloc&) {
    // The containers of the tree and the fragments can run out of memory at any depth; callers get
    // a code instead of the exception.
    result = E_OUTOFMEMORY;
  }
  if (FAILED(result)) _root = {};
  return result;
}

HRESULT QORCompoundFile::Save(const QORUnicodeString& path) const {
  QORFileReplacement replacement(path);
  // Nothing is committed unless the whole tree has been written.
  if (!replacement.GetStream() || SaveTree(_root, replacement.GetStream()) == 0) return E_FAIL;
  return replacement.Commit() == 0 ? S_OK : E_FAIL;
}

HRESULT QORCompoundFile::Save(char*& file, size_t& size) const {
  file = nullptr;
  const size_t room = GetRoomFor(_root);
  char* const block = static_cast<char*>(QORAllocateLargeBlock(room));
  FILE* const stream = block ? fmemopen(block, room, "w") : nullptr;
  size = stream ? SaveTree(_root, stream) : 0;
  // Closing flushes what is still buffered into the block, so it must come before the block is
  // used or freed.
  if (stream) std::fclose(stream);
  if (size == 0) {
    std::free(block);
    return stream ? E_FAIL : E_OUTOFMEMORY;
  }
  // When shrinking fails, the old block is still valid and is handed out in its full size.
  char* const cut = static_cast<char*>(std::realloc(block, size));
  file = cut ? cut : block;
  return S_OK;
}
