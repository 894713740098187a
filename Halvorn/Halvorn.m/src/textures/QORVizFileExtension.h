#pragma once

#include "System/QORUnicodeString.h"

// Whether the name ends with the extension, in small letters or in capitals, and doesn't hold it before.
inline bool QORVizHasExtension(const QORUnicodeString& name, const char* small, const char* capital) {
  int position = name.FindPosition(small);
  if (position < 0) position = name.FindPosition(capital);
  return position >= 0 && position == name.GetLengthInChar() - 4;
}
