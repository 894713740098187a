#pragma once

#include "System/QORUnicodeString.h"

// Whether the name ends with the extension, which is given in small letters.
inline bool QORVizHasExtension(const QORUnicodeString& name, const char* extension) {
  QORUnicodeString small = name;
  small.ToLower();
  const QORUnicodeString wanted = extension;
  const int start = small.GetLengthInChar() - wanted.GetLengthInChar();
  return start >= 0 && small.GetSubString(start) == wanted;
}
