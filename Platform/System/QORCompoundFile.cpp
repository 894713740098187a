#include "System/QORCompoundFile.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <gsf/gsf.h>
#include <new>
#include <set>

#include "System/QORCompoundFileReader.h"
#include "System/QORFiles.h"
#include "System/QORILockBytes2.h"
#include "System/QORLargePages.h"

namespace {

constexpr int maxNameLength = 31;
constexpr size_t maxStreamSize = 0x7FFFFFFF;

struct Unref {
  void operator()(void* object) const { g_object_unref(object); }
};
template <class T>
using Handle = std::unique_ptr<T, Unref>;

void Initialise() {
  static const bool initialised = (gsf_init(), true);  // never shut down: other libraries may use it
  static_cast<void>(initialised);
}

// Whether Load would take the tree back.
bool IsStorable(const QORCompoundFile::Storage& storage, int depth, int& entries) {
  std::set<std::string> names;
  const auto add = [&](const std::string& name) {
    const bool valid = !name.empty() && name.find_first_of(std::string_view("/\\:!\0", 5)) == name.npos &&
                       g_utf8_validate(name.data(), static_cast<gssize>(name.size()), nullptr) &&
                       QORUnicodeString(name).GetLengthInChar() <= maxNameLength;
    return valid && names.insert(name).second && depth < QORCompoundFile::MaxDepth &&
           ++entries <= QORCompoundFile::MaxEntries;
  };
  return std::all_of(storage.streams.begin(), storage.streams.end(),
                     [&](const auto& stream) {
                       return add(stream.name) && stream.content.size() <= maxStreamSize;
                     }) &&
         std::all_of(storage.storages.begin(), storage.storages.end(), [&](const auto& child) {
           return add(child.name) && IsStorable(child, depth + 1, entries);
         });
}

// One stream must be closed before the next is opened, and a storage behind its content.
bool SaveStorage(const QORCompoundFile::Storage& storage, GsfOutfile* target) {
  for (const auto& stream : storage.streams) {
    if (stream.content.empty()) continue;
    const Handle<GsfOutput> output(gsf_outfile_new_child(target, stream.name.c_str(), FALSE));
    const auto* bytes = reinterpret_cast<const guint8*>(stream.content.data());
    if (!output || !gsf_output_write(output.get(), stream.content.size(), bytes) ||
        !gsf_output_close(output.get()))
      return false;
  }
  for (const auto& child : storage.storages) {
    const Handle<GsfOutput> output(gsf_outfile_new_child(target, child.name.c_str(), TRUE));
    if (!output || !SaveStorage(child, GSF_OUTFILE(output.get())) || !gsf_output_close(output.get()))
      return false;
  }
  return true;
}

// The size of the file, 0 when it fails. The stream stays open.
size_t SaveTree(const QORCompoundFile::Storage& root, FILE* stream) {
  int entries = 0;
  if (!IsStorable(root, 0, entries)) return 0;
  const Handle<GsfOutput> sink(gsf_output_stdio_new_FILE("", stream, TRUE));
  const Handle<GsfOutfile> file(sink ? gsf_outfile_msole_new(sink.get()) : nullptr);
  const bool isSaved = file && SaveStorage(root, file.get()) && gsf_output_close(GSF_OUTPUT(file.get()));
  return isSaved && !std::ferror(stream) ? static_cast<size_t>(gsf_output_size(sink.get())) : 0;
}

// No less than the storage takes in a file: a stream is filled up to whole sectors, and the tables grow with
// it.
size_t GetRoomFor(const QORCompoundFile::Storage& storage) {
  constexpr size_t roomForEntry = 8192;
  size_t room = roomForEntry;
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
  _root = {};
  if (FAILED(store.OpenAccess())) return E_FAIL;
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
  return FAILED(result) ? result : Load({_bytes.get(), size});
}

HRESULT QORCompoundFile::Load(std::span<const char> file) {
  _root = {};
  _fragments.clear();
  HRESULT result = E_FAIL;
  try {
    if (QORCompoundFileReader(file, _fragments).Read(_root)) result = S_OK;
  } catch (const std::bad_alloc&) {
    result = E_OUTOFMEMORY;
  }
  if (FAILED(result)) _root = {};
  return result;
}

HRESULT QORCompoundFile::Save(const QORUnicodeString& path) const {
  Initialise();
  QORFileReplacement replacement(path);
  if (!replacement.GetStream() || SaveTree(_root, replacement.GetStream()) == 0) return E_FAIL;
  return replacement.Commit() == 0 ? S_OK : E_FAIL;
}

HRESULT QORCompoundFile::Save(char*& file, size_t& size) const {
  Initialise();
  file = nullptr;
  const size_t room = GetRoomFor(_root);
  char* const block = static_cast<char*>(QORAllocateLargeBlock(room));
  FILE* const stream = block ? fmemopen(block, room, "w") : nullptr;
  size = stream ? SaveTree(_root, stream) : 0;
  if (stream) std::fclose(stream);
  if (size == 0) {
    std::free(block);
    return stream ? E_FAIL : E_OUTOFMEMORY;
  }
  char* const cut = static_cast<char*>(std::realloc(block, size));
  file = cut ? cut : block;
  return S_OK;
}
