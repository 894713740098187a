#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "System/QORSysTypes.h"

class QORUnicodeString;
class QORZipArchive;

// A zip archive that is read or written as a whole. Names in an archive come from outside: never use them as
// paths.
class QOR_EXPORT QORSysZipFile {
 public:
  enum Mode { Read = 0, Write = 1 };

  explicit QORSysZipFile(int = 0);
  ~QORSysZipFile();  // without Close, what was written is dropped

  // Reading refuses archives beyond these limits; the second counts the inflated bytes of all entries.
  void SetLimits(uint32_t entries, uint64_t bytes);

  // Writing replaces an existing file, not before Close.
  HRESULT OpenZip(const QORUnicodeString& path, int mode, int = 0);
  // Whether the entries that are read are what the directory says. They aren't after damage to a name; some
  // programs write such archives, too.
  bool IsConsistent() const;
  // Writes the archive. Fails also without an entry, and when one could not be added before; the others are
  // stored.
  HRESULT Close(int = 0);

  // All entries in their order.
  HRESULT BrowseZip(std::vector<std::string>& names, std::vector<uint64_t>& sizes);
  // One entry at a time; by index where two may have the same name.
  HRESULT OpenFileInZip(const char* name);
  HRESULT OpenEntry(uint32_t index);
  // Succeeds only when the entry has exactly this many bytes and is undamaged.
  HRESULT ReadBufferInZip(void* bytes, size_t size);
  HRESULT CloseFileInZip();

  // Names are relative to the base folder, use '/' and can't lead out of the archive.
  HRESULT AddFile(const QORUnicodeString& file, int, int level, const QORUnicodeString& baseFolder, int = 0);
  // The bytes are read by Close and must live until then.
  HRESULT AddBuffer(const char* name, const void* bytes, size_t size, int level = 9);

 private:
  std::unique_ptr<QORZipArchive> _archive;  // null when its library is missing: all fails then
};
