#pragma once

#include <cstdint>

#include "System/QORUnicodeString.h"

// URIs of parts of files: prefix, path, "/", offset, ":" and size. Without the numbers the whole file is
// meant, and the URI ends with the "/".
QOR_EXPORT QORUnicodeString CreateUri(const QORUnicodeString& prefix, const QORUnicodeString& path,
                                      uint64_t offset, uint64_t size);
QOR_EXPORT QORUnicodeString CreateUri(const QORUnicodeString& prefix, const QORUnicodeString& directory,
                                      const QORUnicodeString& file, uint64_t offset, uint64_t size);

// Such a URI, taken apart.
struct QOR_EXPORT QORResourceUri {
  QORResourceUri(const QORUnicodeString& uri, const QORUnicodeString& prefix);

  QORUnicodeString path;
  uint64_t offset = 0;
  uint64_t size = 0;  // 0 for the whole file
};
