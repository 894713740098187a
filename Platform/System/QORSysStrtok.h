#pragma once

#include <cstring>

// Cuts `text` in place at runs of separators: the first call passes the text, further ones null. Null when no
// token is left. `rest` remembers the place, so that several texts can be cut at a time.
inline char* QORSysStrtok(char* text, const char* separators, char** rest) {
  return strtok_r(text, separators, rest);
}
