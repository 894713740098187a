#pragma once

#include <cstdio>

#include "System/QORCompoundFile.h"
#include "System/QORFormatLibrary.h"
#include "System/QORSysZipFile.h"
#include "System/QORXMLPullReader.h"

// The entries of libQORStorageFormats. Nothing links against it: the classes that are included here load it.
inline constexpr QORFormatLibrary QORStorageFormats{"QORStorageFormats", "libgsf, libzip and libxml2"};

// Does what QORSysZipFile says.
class QORZipArchive {
 public:
  virtual ~QORZipArchive() = default;
  virtual void SetLimits(uint32_t entries, uint64_t bytes) = 0;
  virtual HRESULT Open(const QORUnicodeString& path, int mode) = 0;
  virtual bool IsConsistent() const = 0;
  virtual HRESULT Close() = 0;
  virtual HRESULT Browse(std::vector<std::string>& names, std::vector<uint64_t>& sizes) = 0;
  virtual HRESULT OpenEntry(const char* name) = 0;
  virtual HRESULT OpenEntry(uint32_t index) = 0;
  virtual HRESULT ReadEntry(void* bytes, size_t size) = 0;
  virtual HRESULT CloseEntry() = 0;
  virtual HRESULT AddFile(const QORUnicodeString& file, int level, const QORUnicodeString& baseFolder) = 0;
  virtual HRESULT AddBuffer(const char* name, const void* bytes, size_t size, int level) = 0;
};

class QORXMLParser {
 public:
  virtual ~QORXMLParser() = default;
  // As QORXMLPullReader::Next, into the event that the parser was created with.
  virtual HRESULT Next() = 0;
};

extern "C" {
// The size of the file, 0 when it fails. The stream stays open.
QOR_EXPORT size_t QORSaveCompoundFile(const QORCompoundFile::Storage& root, FILE* stream);
// To be deleted.
QOR_EXPORT QORZipArchive* QORCreateZipArchive();
QOR_EXPORT QORXMLParser* QORCreateXMLParser(const QORUnicodeString& path, QORXMLEvent& event);
}
