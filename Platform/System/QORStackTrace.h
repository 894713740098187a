#pragma once

#include <cstdio>

#include "System/QORExport.h"

// The calls that the current thread is in, innermost first.
class QOR_EXPORT QORStackTrace {
 public:
  QORStackTrace();

  int GetFrameCount() const { return _count; }
  // Text of a frame, cut to the buffer. False and an empty text outside.
  bool GetFrame(int index, char* buffer, size_t size) const;
  // A line for each frame.
  void Print(std::FILE* stream) const;

 private:
  static constexpr int kMost = 64;
  int _count;
  void* _frames[kMost];
};
