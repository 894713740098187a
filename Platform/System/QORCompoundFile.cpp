#include "System/QORCompoundFile.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <gsf/gsf.h>
#include <mutex>
#include <new>
#include <set>

#include "System/QORFiles.h"
#include "System/QORILockBytes2.h"

namespace {

constexpr int maxDepth = 8;
constexpr int maxEntries = 1000;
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

// The library follows the entries of a directory by recursion, and allocates by some sizes without a doubt.
// On a forged file it would run out of stack or memory: so these are looked at first.
class HeaderCheck {
 public:
  explicit HeaderCheck(std::span<const char> file) : _file(file), _shift(Word(SectorShift) & 0xFFFF) {}

  bool IsSound() const {
    constexpr uint32_t sizeInEntry = 30;
    const bool isUsual =
        (_shift == 9 || _shift == 12) && Word(SectorShift) >> 16 == 6 && Word(SmallStreamLimit) == 4096;
    return isUsual && Word(Word(FirstDirectorySector), sizeInEntry) <= _file.size() && HasShortDirectory();
  }

 private:
  enum HeaderField {
    SectorShift = 30,
    FirstDirectorySector = 48,
    SmallStreamLimit = 56,
    FirstListSector = 68,
    TableSectors = 76
  };
  static constexpr uint32_t tableSectorsInHeader = 109, endOfChain = 0xFFFFFFFE, none = 0xFFFFFFFF;

  bool HasShortDirectory() const {
    constexpr uint64_t entrySize = 128;
    uint32_t sector = Word(FirstDirectorySector);
    for (uint64_t size = 0; size <= (maxEntries + 1) * entrySize; size += uint64_t{1} << _shift) {
      sector = GetNext(sector);
      if (sector == endOfChain) return true;
    }
    return false;
  }

  uint32_t Word(uint64_t offset) const {
    uint32_t word = none;
    if (offset + sizeof word <= _file.size()) std::memcpy(&word, &_file[offset], sizeof word);
    return word;
  }
  uint32_t Word(uint32_t sector, uint32_t index) const {
    return Word(((uint64_t{sector} + 1) << _shift) + 4 * index);
  }

  // The table of successors lies in sectors that the header lists, and then a chain of further lists.
  uint32_t GetNext(uint32_t sector) const {
    if (sector >= _file.size() >> _shift) return none;
    const uint32_t words = (1u << _shift) / 4;
    uint32_t place = sector / words;
    if (place < tableSectorsInHeader) return Word(Word(TableSectors + 4 * place), sector % words);
    uint32_t list = Word(FirstListSector);
    for (place -= tableSectorsInHeader; place >= words - 1; place -= words - 1) list = Word(list, words - 1);
    return Word(Word(list, place), sector % words);
  }

  const std::span<const char> _file;
  const uint32_t _shift;
};

// Finds a file's tree, within limits: damaged files can hold cycles and claim any size.
class Loader {
 public:
  Loader(std::span<const char> file, std::deque<std::unique_ptr<char[]>>& fragments)
      : _file(file), _fragments(fragments), _bytesLeft(file.size()) {}

  bool Load(GsfInfile* source, QORCompoundFile::Storage& storage, int depth) {
    const int count = gsf_infile_num_children(source);
    for (int i = 0; i < count; ++i) {
      const char* name = gsf_infile_name_by_index(source, i);
      const Handle<GsfInput> child(gsf_infile_child_by_index(source, i));
      if (!name || !child || depth >= maxDepth || ++_entries > maxEntries) return false;
      if (GSF_IS_INFILE(child.get()) && gsf_infile_num_children(GSF_INFILE(child.get())) >= 0) {
        storage.storages.push_back({name, {}, {}});
        if (!Load(GSF_INFILE(child.get()), storage.storages.back(), depth + 1)) return false;
      } else {
        storage.streams.push_back({name, {}});
        if (!LoadStream(child.get(), storage.streams.back().content)) return false;
      }
    }
    return true;
  }

 private:
  bool LoadStream(GsfInput* source, std::span<const char>& content) {
    const gsf_off_t length = gsf_input_size(source);
    if (length < 0 || static_cast<uint64_t>(length) > _bytesLeft) return false;
    const size_t size = static_cast<size_t>(length);
    _bytesLeft -= size;
    if (size == 0) return true;
    const auto* bytes = reinterpret_cast<const char*>(gsf_input_read(source, size, nullptr));
    if (!bytes) return false;
    const std::less_equal<const char*> isBefore;
    if (!isBefore(_file.data(), bytes) || !isBefore(bytes + size, _file.data() + _file.size())) {
      _fragments.push_back(std::make_unique_for_overwrite<char[]>(size));
      bytes = static_cast<const char*>(std::memcpy(_fragments.back().get(), bytes, size));
    }
    content = {bytes, size};
    return true;
  }

  std::span<const char> _file;
  std::deque<std::unique_ptr<char[]>>& _fragments;
  uint64_t _bytesLeft;
  int _entries = 0;
};

// Whether Load would take the tree back.
bool IsStorable(const QORCompoundFile::Storage& storage, int depth, int& entries) {
  std::set<std::string> names;
  const auto add = [&](const std::string& name) {
    const bool valid = !name.empty() && name.find_first_of(std::string_view("/\\:!\0", 5)) == name.npos &&
                       g_utf8_validate(name.data(), static_cast<gssize>(name.size()), nullptr) &&
                       QORUnicodeString(name).GetLengthInChar() <= maxNameLength;
    return valid && names.insert(name).second && depth < maxDepth && ++entries <= maxEntries;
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

// Closes the sink too.
bool SaveTree(const QORCompoundFile::Storage& root, GsfOutput* sink) {
  int entries = 0;
  if (!sink || !IsStorable(root, 0, entries)) return false;
  const Handle<GsfOutfile> file(gsf_outfile_msole_new(sink));
  return file && SaveStorage(root, file.get()) && gsf_output_close(GSF_OUTPUT(file.get()));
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
    result = _bytes ? store.ReadAt(0, _bytes.get(), statistics.size, &size) : E_OUTOFMEMORY;
  }
  store.CloseAccess();
  return FAILED(result) ? result : Load({_bytes.get(), size});
}

HRESULT QORCompoundFile::Load(std::span<const char> file) {
  // Files opened at once would take blocks from one allocator in ways that checks for data races don't
  // follow. It is a matter of moments: the content stays where it is.
  static constinit std::mutex mutex;
  const std::lock_guard lock(mutex);
  Initialise();
  _root = {};
  _fragments.clear();
  if (!HeaderCheck(file).IsSound()) return E_FAIL;
  const Handle<GsfInput> input(gsf_input_memory_new(reinterpret_cast<const guint8*>(file.data()),
                                                    static_cast<gsf_off_t>(file.size()), FALSE));
  const Handle<GsfInfile> tree(input ? gsf_infile_msole_new(input.get(), nullptr) : nullptr);
  HRESULT result = E_FAIL;
  try {
    if (tree && Loader(file, _fragments).Load(tree.get(), _root, 0)) result = S_OK;
  } catch (const std::bad_alloc&) {
    result = E_OUTOFMEMORY;
  }
  if (FAILED(result)) _root = {};
  return result;
}

HRESULT QORCompoundFile::Save(const QORUnicodeString& path) const {
  Initialise();
  QORFileReplacement replacement(path);
  if (!replacement.GetStream()) return E_FAIL;
  const Handle<GsfOutput> sink(gsf_output_stdio_new_FILE("", replacement.GetStream(), TRUE));
  if (!SaveTree(_root, sink.get())) return E_FAIL;
  return replacement.Commit() == 0 ? S_OK : E_FAIL;
}

HRESULT QORCompoundFile::Save(char*& file, size_t& size) const {
  Initialise();
  file = nullptr;
  const Handle<GsfOutput> sink(gsf_output_memory_new());
  if (!SaveTree(_root, sink.get())) return E_FAIL;
  size = static_cast<size_t>(gsf_output_size(sink.get()));
  file = static_cast<char*>(std::malloc(size));
  if (!file) return E_OUTOFMEMORY;
  std::memcpy(file, gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(sink.get())), size);
  return S_OK;
}
