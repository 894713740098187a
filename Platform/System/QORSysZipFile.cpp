#include "System/QORSysZipFile.h"

#include <fcntl.h>
#include <list>
#include <unistd.h>
#include <zip.h>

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

  zip_uint64_t index;
  const void* bytes;
  size_t size;
  zip_uint32_t level;
  Zip deflated;
};

bool AddTo(zip_t* zip, const char* name, const void* bytes, size_t size, zip_uint32_t level,
           zip_uint64_t& index) {
  zip_source_t* source = zip_source_buffer(zip, bytes, size, 0);
  const zip_int64_t added = source ? zip_file_add(zip, name, source, 0) : -1;
  if (added < 0) {
    zip_source_free(source);
    return false;
  }
  index = static_cast<zip_uint64_t>(added);
  return zip_set_file_compression(zip, index, level > 0 ? ZIP_CM_DEFLATE : ZIP_CM_STORE, level) == 0;
}

void AddedEntry::Deflate() {
  const std::unique_ptr<zip_source_t, ReleaseSource> memory(zip_source_buffer_create(nullptr, 0, 0, nullptr));
  const auto open = [&](int mode) {
    if (!memory) return Zip();
    zip_source_keep(memory.get());
    Zip zip(zip_open_from_source(memory.get(), mode, nullptr));
    if (!zip) zip_source_free(memory.get());
    return zip;
  };
  Zip written = open(ZIP_TRUNCATE);
  zip_uint64_t only;
  if (!written || !AddTo(written.get(), "entry", bytes, size, level, only) || zip_close(written.get()) != 0)
    return;
  static_cast<void>(written.release());
  deflated = open(ZIP_RDONLY);
}

}  // namespace

struct QORSysZipFile::Archive {
  ~Archive() {
    if (entry) zip_fclose(entry);
    if (zip) zip_discard(zip);
  }

  HRESULT Add(const char* name, const void* bytes, size_t size, int level);
  void Deflate();

  zip_t* zip = nullptr;
  bool writing = false;
  bool failed = false;  // an entry is missing
  std::vector<AddedEntry> added;
  zip_file_t* entry = nullptr;  // open for reading
  uint64_t entrySize = 0;
  std::list<std::vector<char>> files;  // that the archive is made of

  uint32_t maxEntries = 65535;
  uint64_t maxBytes = uint64_t{4} << 30;
};

HRESULT QORSysZipFile::Archive::Add(const char* name, const void* bytes, size_t size, int level) {
  if (!zip || !writing) return E_UNEXPECTED;
  if (!QORIsInnerPath(name) || std::string_view(name).find('\\') != std::string_view::npos) return E_FAIL;
  AddedEntry entry{0, bytes, size, static_cast<zip_uint32_t>(std::max(level, 0)), nullptr};
  if (!AddTo(zip, name, bytes, size, entry.level, entry.index)) return E_FAIL;
  added.push_back(std::move(entry));
  return S_OK;
}

// On several threads. What they don't get done is left to `zip_close`.
void QORSysZipFile::Archive::Deflate() {
  constexpr size_t BytesPerThread = 1 << 18;
  std::erase_if(added, [](const AddedEntry& each) { return each.level == 0; });
  size_t size = 0;
  for (const AddedEntry& each : added) size += each.size;
  const size_t threadCount = std::min<size_t>(QORThreads::GetProcessorsNumber(), size / BytesPerThread);
  if (added.size() < 2 || threadCount < 2) return;
  QORForEachOnThreads(added.size(), threadCount, [&](size_t i) { added[i].Deflate(); });
  for (const AddedEntry& each : added) {
    zip_source_t* const source =
        each.deflated ? zip_source_zip(zip, each.deflated.get(), 0, ZIP_FL_COMPRESSED, 0, -1) : nullptr;
    if (source && zip_file_replace(zip, each.index, source, 0) != 0) zip_source_free(source);
  }
}

QORSysZipFile::QORSysZipFile(int) : _archive(new Archive) {}

QORSysZipFile::~QORSysZipFile() = default;

void QORSysZipFile::SetLimits(uint32_t entries, uint64_t bytes) {
  _archive->maxEntries = entries;
  _archive->maxBytes = bytes;
}

namespace {

// The archive is created behind everything else, at Close: what will prevent that must show before.
bool CanReplace(const QORUnicodeString& path) {
  QORFileInfo info;
  if (QORGetFileInfo(path, info) == 0 && ((info.mode & 0xF000) != 0x8000 || QORFileAccess(path, 2) != 0))
    return false;
  QORUnicodeString directory, file;
  QORSplitPath(path, directory, file);
  return !file.IsEmpty() && QORFileAccess(directory.IsEmpty() ? "." : directory, 2) == 0;
}

}  // namespace

HRESULT QORSysZipFile::OpenZip(const QORUnicodeString& path, int mode, int) {
  Archive& archive = *_archive;
  if (archive.zip) return E_UNEXPECTED;
  archive.failed = false;
  archive.writing = mode == Write;
  if (archive.writing) {
    if (!CanReplace(path)) return E_FAIL;
    archive.zip = zip_open(QORNativePath(QORGetRealPath(path)).c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    return archive.zip ? S_OK : E_FAIL;
  }

  FILE* stream = QOROpenFile(path, "r");
  if (!stream) return E_FAIL;
  zip_source_t* source = zip_source_filep_create(stream, 0, -1, nullptr);
  if (!source) {
    fclose(stream);
    return E_FAIL;
  }
  archive.zip = zip_open_from_source(source, ZIP_RDONLY, nullptr);
  if (!archive.zip) {
    zip_source_free(source);
    return E_FAIL;
  }

  const zip_int64_t count = zip_get_num_entries(archive.zip, 0);
  uint64_t bytesLeft = archive.maxBytes;
  bool acceptable = count <= archive.maxEntries;
  for (zip_int64_t i = 0; acceptable && i < count; ++i) {
    zip_stat_t info;
    acceptable = zip_stat_index(archive.zip, static_cast<zip_uint64_t>(i), 0, &info) == 0 &&
                 (info.valid & ZIP_STAT_SIZE) && info.size <= bytesLeft;
    if (acceptable) bytesLeft -= info.size;
  }
  if (acceptable) return S_OK;
  zip_discard(archive.zip);
  archive.zip = nullptr;
  return E_FAIL;
}

HRESULT QORSysZipFile::Close(int) {
  Archive& archive = *_archive;
  if (!archive.zip) return E_UNEXPECTED;
  CloseFileInZip();
  if (archive.writing) archive.Deflate();
  const bool stored = !archive.writing || zip_close(archive.zip) == 0;
  if (!archive.writing || !stored) zip_discard(archive.zip);
  archive.zip = nullptr;
  archive.added.clear();
  archive.files.clear();
  return stored && !archive.failed ? S_OK : E_FAIL;
}

HRESULT QORSysZipFile::BrowseZip(std::vector<std::string>& names, std::vector<uint64_t>& sizes) {
  names.clear();
  sizes.clear();
  if (!_archive->zip) return E_UNEXPECTED;
  const auto count = static_cast<zip_uint64_t>(zip_get_num_entries(_archive->zip, 0));
  for (zip_uint64_t i = 0; i < count; ++i) {
    zip_stat_t info;
    if (zip_stat_index(_archive->zip, i, 0, &info) != 0) return E_FAIL;
    names.emplace_back(info.valid & ZIP_STAT_NAME ? info.name : "");
    sizes.push_back(info.size);
  }
  return S_OK;
}

HRESULT QORSysZipFile::OpenFileInZip(const char* name) {
  const zip_int64_t index = _archive->zip && name ? zip_name_locate(_archive->zip, name, 0) : -1;
  return index < 0 ? E_FAIL : OpenEntry(static_cast<uint32_t>(index));
}

HRESULT QORSysZipFile::OpenEntry(uint32_t index) {
  Archive& archive = *_archive;
  CloseFileInZip();
  zip_stat_t info;
  if (!archive.zip || archive.writing || zip_stat_index(archive.zip, index, 0, &info) != 0) return E_FAIL;
  archive.entry = zip_fopen_index(archive.zip, index, 0);
  archive.entrySize = info.size;
  return archive.entry ? S_OK : E_FAIL;
}

HRESULT QORSysZipFile::ReadBufferInZip(void* bytes, size_t size) {
  constexpr size_t MostAtOnce = 1 << 30;  // the library miscounts from 4 GiB on
  if (!_archive->entry || size != _archive->entrySize) return E_FAIL;
  for (size_t done = 0; done < size;) {
    const zip_int64_t read =
        zip_fread(_archive->entry, static_cast<char*>(bytes) + done, std::min(size - done, MostAtOnce));
    if (read <= 0) return E_FAIL;
    done += static_cast<size_t>(read);
  }
  // The check sum is compared at the end, which only the next read meets.
  char more;
  return zip_fread(_archive->entry, &more, 1) == 0 ? S_OK : E_FAIL;
}

HRESULT QORSysZipFile::CloseFileInZip() {
  if (!_archive->entry) return S_FALSE;
  const int result = zip_fclose(_archive->entry);
  _archive->entry = nullptr;
  return result == 0 ? S_OK : E_FAIL;
}

HRESULT QORSysZipFile::AddFile(const QORUnicodeString& file, int, int level,
                               const QORUnicodeString& baseFolder, int) {
  std::string name = QORNativePath(file), base = QORNativePath(baseFolder);
  if (!base.empty() && !base.ends_with('/')) base += '/';
  // Taken at once, because callers delete the file right afterwards.
  std::vector<char>& content = _archive->files.emplace_back();
  if (!name.starts_with(base) || QORReadFile(file, content) != 0) {
    _archive->failed = true;
    return E_FAIL;
  }
  name.erase(0, base.size());
  return AddBuffer(name.c_str(), content.data(), content.size(), level);
}

HRESULT QORSysZipFile::AddBuffer(const char* name, const void* bytes, size_t size, int level) {
  const HRESULT result = _archive->Add(name ? name : "", bytes, size, level);
  if (FAILED(result)) _archive->failed = true;
  return result;
}
