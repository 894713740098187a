/*
 * Forwards archive calls to an implementation that the constructor gets from a creation function,
 * looked up by name among the storage formats. Without that function _archive stays null:
 * SetLimits does nothing, IsConsistent answers false and the operations with a result code answer
 * E_FAIL.
 */
#include "System/QORSysZipFile.h"

#include "StorageFormats/QORStorageFormats.h"

QORSysZipFile::QORSysZipFile(int) {
  const auto create = QORStorageFormats.Find<decltype(QORCreateZipArchive)>("QORCreateZipArchive");
  if (create) _archive.reset(create());
}

// Defined here because unique_ptr needs the complete QORZipArchive to delete it, and the header
// only declares that class.
QORSysZipFile::~QORSysZipFile() = default;

void QORSysZipFile::SetLimits(uint32_t entries, uint64_t bytes) {
  if (_archive) _archive->SetLimits(entries, bytes);
}

HRESULT QORSysZipFile::OpenZip(const QORUnicodeString& path, int mode, int) {
  return _archive ? _archive->Open(path, mode) : E_FAIL;
}

bool QORSysZipFile::IsConsistent() const {
  return _archive && _archive->IsConsistent();
}

HRESULT QORSysZipFile::Close(int) {
  return _archive ? _archive->Close() : E_FAIL;
}

HRESULT QORSysZipFile::BrowseZip(std::vector<std::string>& names, std::vector<uint64_t>& sizes) {
  return _archive ? _archive->Browse(names, sizes) : E_FAIL;
}

HRESULT QORSysZipFile::OpenFileInZip(const char* name) {
  return _archive ? _archive->OpenEntry(name) : E_FAIL;
}

HRESULT QORSysZipFile::OpenEntry(uint32_t index) {
  return _archive ? _archive->OpenEntry(index) : E_FAIL;
}

HRESULT QORSysZipFile::ReadBufferInZip(void* bytes, size_t size) {
  return _archive ? _archive->ReadEntry(bytes, size) : E_FAIL;
}

HRESULT QORSysZipFile::CloseFileInZip() {
  return _archive ? _archive->CloseEntry() : E_FAIL;
}

HRESULT QORSysZipFile::AddFile(const QORUnicodeString& file, int, int level,
                               const QORUnicodeString& baseFolder, int) {
  // The unnamed numbers are dropped; level and base folder are passed on.
  return _archive ? _archive->AddFile(file, level, baseFolder) : E_FAIL;
}

HRESULT QORSysZipFile::AddBuffer(const char* name, const void* bytes, size_t size, int level) {
  return _archive ? _archive->AddBuffer(name, bytes, size, level) : E_FAIL;
}
