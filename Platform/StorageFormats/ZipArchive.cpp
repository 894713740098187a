/*
 * Reads and writes zip archives with libzip. For reading, Open checks the declared sizes against
 * the limits, and entries are then opened one at a time and read whole. For writing, AddFile and
 * AddBuffer only register entries; Close deflates large amounts on several threads, lets zip_close
 * write everything to the target's stream and commits the target. The registered bytes are not
 * copied by the library, so they must stay in place until Close. An instance holds one archive at
 * a time, and Open can be called again after Close.
 */
#include <cerrno>
#include <list>
#include <optional>
#include <zip.h>

#include "StorageFormats/QORStorageFormats.h"
#include "System/QORFiles.h"
#include "System/QORRunOnThreads.h"
#include "System/QORThreads.h"

namespace {

struct Discard {
  void operator()(zip_t* zip) const { zip_discard(zip); }
};
using Zip = std::unique_ptr<zip_t, Discard>;

struct ReleaseSource {
  void operator()(zip_source_t* source) const { zip_source_free(source); }
};

// An entry that is written, and later an archive in memory that holds it alone.
struct AddedEntry {
  // The library would deflate all entries one after the other.
  void Deflate();

  // The position in the archive that is written, which Deflate of the archive needs to replace the
  // entry's source.
  zip_uint64_t index;
  const void* bytes;
  size_t size;
  zip_uint32_t level;
  // Stays null when deflating failed; the entry then keeps its plain source.
  Zip deflated;
};

// Takes the source, also when there is no archive.
zip_t* OpenFrom(zip_source_t* source, int flags) {
  zip_t* const zip = source ? zip_open_from_source(source, flags, nullptr) : nullptr;
  // An opened archive owns the source, but a failed opening leaves it with the caller.
  if (!zip) zip_source_free(source);
  return zip;
}

// An archive that is written goes to a stream, which remembers failures.
zip_int64_t WriteTo(void* stream, void* data, zip_uint64_t size, zip_source_cmd_t command) {
  FILE* const file = static_cast<FILE*>(stream);
  switch (command) {
    case ZIP_SOURCE_SUPPORTS:
      return ZIP_SOURCE_SUPPORTS_WRITABLE;
    case ZIP_SOURCE_STAT:
      zip_stat_init(static_cast<zip_stat_t*>(data));
      return sizeof(zip_stat_t);
    case ZIP_SOURCE_WRITE:
      // A short write counts as a failure, so zip_close fails instead of leaving a truncated
      // archive behind.
      return fwrite(data, 1, size, file) == size ? static_cast<zip_int64_t>(size) : -1;
    case ZIP_SOURCE_SEEK_WRITE: {
      const auto& place = *static_cast<const zip_source_args_seek_t*>(data);
      return fseeko(file, place.offset, place.whence);
    }
    case ZIP_SOURCE_TELL_WRITE:
      return ftello(file);
    case ZIP_SOURCE_REMOVE:  // instead of an archive without entries
      errno = ENODATA;
      return -1;
    case ZIP_SOURCE_ERROR:
      return -1;
    // Beginning, committing and freeing need no work here: the stream belongs to the target, which
    // is committed in Store.
    default:
      return 0;
  }
}

// Adds the bytes without copying them. Level 0 stores the entry, a higher level deflates it.
bool AddTo(zip_t* zip, const char* name, const void* bytes, size_t size, zip_uint32_t level,
           zip_uint64_t& index) {
  zip_source_t* source = zip_source_buffer(zip, bytes, size, 0);
  const zip_int64_t added = source ? zip_file_add(zip, name, source, 0) : -1;
  // The archive takes the source only when the entry was added.
  if (added < 0) {
    zip_source_free(source);
    return false;
  }
  index = static_cast<zip_uint64_t>(added);
  return zip_set_file_compression(zip, index, level > 0 ? ZIP_CM_DEFLATE : ZIP_CM_STORE, level) == 0;
}

// Writes a small archive with this one entry into memory and opens it again for reading. It
// touches nothing but this entry and its own libzip objects, which is what lets several threads
// run it for different entries.
void AddedEntry::Deflate() {
  const std::unique_ptr<zip_source_t, ReleaseSource> memory(zip_source_buffer_create(nullptr, 0, 0, nullptr));
  const auto open = [&](int mode) {
    if (!memory) return Zip();
    // Each opening uses up one reference. The additional one keeps the memory alive from the
    // written archive to the one that reads it.
    zip_source_keep(memory.get());
    return Zip(OpenFrom(memory.get(), mode));
  };
  Zip written = open(ZIP_TRUNCATE);
  zip_uint64_t only;
  if (!written || !AddTo(written.get(), "entry", bytes, size, level, only) || zip_close(written.get()) != 0)
    return;
  // A successful zip_close has freed the archive already, while after a failure it is still there
  // to be discarded.
  static_cast<void>(written.release());
  deflated = open(ZIP_RDONLY);
}

class ZipArchive final : public QORZipArchive {
 public:
  ~ZipArchive() override {
    if (_entry) zip_fclose(_entry);
    // Goes before the members are destroyed, because the archive's sources point into _files,
    // _added and the stream of _target.
    if (_zip) zip_discard(_zip);
  }

  void SetLimits(uint32_t entries, uint64_t bytes) override { _maxEntries = entries, _maxBytes = bytes; }
  HRESULT Open(const QORUnicodeString& path, int mode) override;
  bool IsConsistent() const override { return _isConsistent; }
  HRESULT Close() override;
  HRESULT Browse(std::vector<std::string>& names, std::vector<uint64_t>& sizes) override;
  HRESULT OpenEntry(const char* name) override;
  HRESULT OpenEntry(uint32_t index) override;
  HRESULT ReadEntry(void* bytes, size_t size) override;
  HRESULT CloseEntry() override;
  HRESULT AddFile(const QORUnicodeString& file, int level, const QORUnicodeString& baseFolder) override;
  HRESULT AddBuffer(const char* name, const void* bytes, size_t size, int level) override;

 private:
  HRESULT Add(const char* name, const void* bytes, size_t size, int level);
  void Deflate();
  bool Store();

  zip_t* _zip = nullptr;
  QORUnicodeString _path;
  // Also tells the modes apart: it is set for an archive that is written and empty for one that is
  // read.
  std::optional<QORFileReplacement> _target;  // while it is written
  bool _failed = false;                       // an entry is missing
  bool _isConsistent = true;
  std::vector<AddedEntry> _added;
  zip_file_t* _entry = nullptr;  // open for reading
  uint64_t _entrySize = 0;
  // A list, and not a vector, so that contents stay at their address while more files are added.
  std::list<std::vector<char>> _files;  // that the archive is made of

  uint32_t _maxEntries = 65535;
  uint64_t _maxBytes = uint64_t{4} << 30;
};

// The caller's bytes are read only at Close and must remain unchanged until then.
HRESULT ZipArchive::Add(const char* name, const void* bytes, size_t size, int level) {
  if (!_zip || !_target) return E_UNEXPECTED;
  // Checked before anything is registered, so a refused name leaves the archive as it was.
  if (!QORIsInnerPath(name) || std::string_view(name).find('\\') != std::string_view::npos) return E_FAIL;
  // Negative levels count as 0, which stores the entry.
  AddedEntry entry{0, bytes, size, static_cast<zip_uint32_t>(std::max(level, 0)), nullptr};
  if (!AddTo(_zip, name, bytes, size, entry.level, entry.index)) return E_FAIL;
  _added.push_back(std::move(entry));
  return S_OK;
}

// On several threads. What they don't get done is left to `zip_close`.
void ZipArchive::Deflate() {
  constexpr size_t BytesPerThread = 1 << 18;
  // Stored entries gain nothing from threads. The others keep their index in the archive, whatever
  // their new place in this vector.
  std::erase_if(_added, [](const AddedEntry& each) { return each.level == 0; });
  size_t size = 0;
  for (const AddedEntry& each : _added) size += each.size;
  // One thread for each full 256 KiB, up to the number of processors. 600000 bytes allow two
  // threads; less than 524288 bytes allow at most one, and the work is left to zip_close.
  const size_t threadCount = std::min<size_t>(QORThreads::GetProcessorsNumber(), size / BytesPerThread);
  if (_added.size() < 2 || threadCount < 2) return;
  QORForEachOnThreads(_added.size(), threadCount, [&](size_t i) { _added[i].Deflate(); });
  for (const AddedEntry& each : _added) {
    // ZIP_FL_COMPRESSED passes the deflated bytes on as they are, so zip_close needn't deflate
    // them again. They are read only then, so the small archives must live that long.
    zip_source_t* const source =
        each.deflated ? zip_source_zip(_zip, each.deflated.get(), 0, ZIP_FL_COMPRESSED, 0, -1) : nullptr;
    // If the replacement fails, the source still belongs to this code and the entry keeps its
    // plain one.
    if (source && zip_file_replace(_zip, each.index, source, 0) != 0) zip_source_free(source);
  }
}

HRESULT ZipArchive::Open(const QORUnicodeString& path, int mode) {
  if (_zip) return E_UNEXPECTED;
  _failed = false;
  if (mode == QORSysZipFile::Write) {
    _path = path;
    FILE* const target = _target.emplace(path).GetStream();
    if (target) _zip = OpenFrom(zip_source_function_create(WriteTo, target, nullptr), ZIP_TRUNCATE);
    // Without an archive the target must go too, since Add and Close take it as the sign of
    // writing.
    if (!_zip) _target.reset();
    return _zip ? S_OK : E_FAIL;
  }

  // Opens the file anew each time, because a failed attempt has used up its source, and the stream
  // with it.
  const auto open = [&](int flags) {
    FILE* const stream = QOROpenFile(path, "r");
    zip_source_t* const source = stream ? zip_source_filep_create(stream, 0, -1, nullptr) : nullptr;
    // Only a created source takes over the stream.
    if (stream && !source) fclose(stream);
    return OpenFrom(source, flags);
  };
  _zip = open(ZIP_RDONLY | ZIP_CHECKCONS);
  // Tells whether the strict attempt succeeded; the lenient one below doesn't change it.
  _isConsistent = _zip;
  if (!_zip) _zip = open(ZIP_RDONLY);  // other programs aren't as strict
  if (!_zip) return E_FAIL;

  const zip_int64_t count = zip_get_num_entries(_zip, 0);
  // Counts down instead of adding up, so that huge declared sizes can't overflow the sum. With a
  // limit of 100, sizes of 60 and 50 leave 40 after the first, and the second is refused.
  uint64_t bytesLeft = _maxBytes;
  bool acceptable = count <= _maxEntries;
  for (zip_int64_t i = 0; acceptable && i < count; ++i) {
    zip_stat_t info;
    // An entry that doesn't declare its size is refused as well, since it can't be counted.
    acceptable = zip_stat_index(_zip, static_cast<zip_uint64_t>(i), 0, &info) == 0 &&
                 (info.valid & ZIP_STAT_SIZE) && info.size <= bytesLeft;
    if (acceptable) bytesLeft -= info.size;
  }
  if (acceptable) return S_OK;
  zip_discard(_zip);
  _zip = nullptr;
  return E_FAIL;
}

HRESULT ZipArchive::Close() {
  if (!_zip) return E_UNEXPECTED;
  CloseEntry();
  const bool isStored = !_target || Store();
  // Does nothing after a successful Store, which has set _zip to null. The entries and files are
  // released only after the archive that refers to them.
  zip_discard(_zip);
  _zip = nullptr;
  _target.reset();
  _added.clear();
  _files.clear();
  // An entry that couldn't be added makes Close fail even when the archive was written.
  return isStored && !_failed ? S_OK : E_FAIL;
}

bool ZipArchive::Store() {
  Deflate();
  // Frees the archive only when it succeeds; otherwise Close discards it.
  if (zip_close(_zip) == 0) {
    _zip = nullptr;
    return _target->Commit() == 0;
  }
  if (!ferror(_target->GetStream())) QORReportNotWritten(_path);  // the target reports its own failures
  return false;
}

// The position in both lists is the index that OpenEntry takes. After a failure the lists hold the
// entries before the one that failed.
HRESULT ZipArchive::Browse(std::vector<std::string>& names, std::vector<uint64_t>& sizes) {
  names.clear();
  sizes.clear();
  if (!_zip) return E_UNEXPECTED;
  const auto count = static_cast<zip_uint64_t>(zip_get_num_entries(_zip, 0));
  for (zip_uint64_t i = 0; i < count; ++i) {
    zip_stat_t info;
    if (zip_stat_index(_zip, i, 0, &info) != 0) return E_FAIL;
    names.emplace_back(info.valid & ZIP_STAT_NAME ? info.name : "");
    sizes.push_back(info.size);
  }
  return S_OK;
}

HRESULT ZipArchive::OpenEntry(const char* name) {
  const zip_int64_t index = _zip && name ? zip_name_locate(_zip, name, 0) : -1;
  // Fits into 32 bits, because Open accepts no more than _maxEntries entries.
  return index < 0 ? E_FAIL : OpenEntry(static_cast<uint32_t>(index));
}

HRESULT ZipArchive::OpenEntry(uint32_t index) {
  // Only one entry is open at a time, so a previous one is closed even if this call fails.
  CloseEntry();
  zip_stat_t info;
  if (!_zip || _target || zip_stat_index(_zip, index, 0, &info) != 0) return E_FAIL;
  _entry = zip_fopen_index(_zip, index, 0);
  _entrySize = info.size;
  return _entry ? S_OK : E_FAIL;
}

HRESULT ZipArchive::ReadEntry(void* bytes, size_t size) {
  constexpr size_t MostAtOnce = 1 << 30;  // the library miscounts from 4 GiB on
  // An entry is read whole or not at all: the size must be exactly the declared one.
  if (!_entry || size != _entrySize) return E_FAIL;
  for (size_t done = 0; done < size;) {
    const zip_int64_t read =
        zip_fread(_entry, static_cast<char*>(bytes) + done, std::min(size - done, MostAtOnce));
    // Reading nothing here means that the entry ends before its declared size.
    if (read <= 0) return E_FAIL;
    done += static_cast<size_t>(read);
  }
  // The check sum is compared at the end, which only the next read meets.
  char more;
  // Expects 0. A wrong check sum gives -1, and an entry longer than declared gives 1.
  return zip_fread(_entry, &more, 1) == 0 ? S_OK : E_FAIL;
}

HRESULT ZipArchive::CloseEntry() {
  if (!_entry) return S_FALSE;
  const int result = zip_fclose(_entry);
  _entry = nullptr;
  return result == 0 ? S_OK : E_FAIL;
}

HRESULT ZipArchive::AddFile(const QORUnicodeString& file, int level, const QORUnicodeString& baseFolder) {
  std::string name = QORNativePath(file), base = QORNativePath(baseFolder);
  if (!base.empty() && !base.ends_with('/')) base += '/';
  // Taken at once, because callers delete the file right afterwards.
  std::vector<char>& content = _files.emplace_back();
  if (!name.starts_with(base) || QORReadFile(file, content) != 0) {
    _failed = true;
    return E_FAIL;
  }
  name.erase(0, base.size());
  return AddBuffer(name.c_str(), content.data(), content.size(), level);
}

HRESULT ZipArchive::AddBuffer(const char* name, const void* bytes, size_t size, int level) {
  const HRESULT result = Add(name ? name : "", bytes, size, level);
  // Remembered until Close, so a caller may skip checking each addition.
  if (FAILED(result)) _failed = true;
  return result;
}

}  // namespace

QORZipArchive* QORCreateZipArchive() {
  return new ZipArchive;
}
