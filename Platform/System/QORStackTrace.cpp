#include "System/QORStackTrace.h"

#include <algorithm>
#include <cstdlib>
#include <execinfo.h>

// Not inlined: the first frame is this constructor, which nobody asks for.
[[gnu::noinline]] QORStackTrace::QORStackTrace() {
  void* frames[kMost + 1];
  _count = std::max(backtrace(frames, kMost + 1) - 1, 0);
  std::copy_n(frames + 1, _count, _frames);
}

bool QORStackTrace::GetFrame(int index, char* buffer, size_t size) const {
  if (!buffer || size == 0) return false;
  *buffer = '\0';
  if (index < 0 || index >= _count) return false;
  char** const text = backtrace_symbols(&_frames[index], 1);
  if (!text) return false;
  std::snprintf(buffer, size, "%s", *text);
  std::free(text);
  return true;
}

void QORStackTrace::Print(std::FILE* stream) const {
  char text[1024];
  for (int i = 0; i < _count; ++i) {
    if (GetFrame(i, text, sizeof text)) std::fprintf(stream, "%s\n", text);
  }
}
