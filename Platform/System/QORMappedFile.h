#pragma once

#include <cstdio>
#include <span>

#include "System/QORExport.h"

// The bytes of a regular file, read when they are touched. Should somebody cut the file short meanwhile, what
// is gone reads as zeros. For that the first one installs a handler of SIGBUS, which passes all other faults
// on.
class QOR_EXPORT QORMappedFile {
 public:
  QORMappedFile() = default;
  ~QORMappedFile();
  QORMappedFile(const QORMappedFile&) = delete;
  QORMappedFile& operator=(const QORMappedFile&) = delete;

  // Once. Empty when that can't be done, as with 10,000 at a time: memory needs mappings, too, of which a
  // process has some 65,000. The bytes outlast the stream, but not this object.
  std::span<const unsigned char> Map(FILE* stream);

 private:
  struct Region;
  Region* _region = nullptr;
};
