#include "Engine/VKLKernel.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <string>

namespace VKL {
namespace {

constinit std::atomic<bool> drawOrderActivated{false};
constinit std::atomic<bool> sse4Allowed{true};
constinit std::atomic<int> highestLevel{vLogLevel_Error};
constinit std::atomic<vLogSink> logSink{nullptr};

void Log(const char* log, int level, const char* format, va_list arguments) {
  const vLogSink sink = logSink;
  if (!sink && level > highestLevel) return;
  va_list again;
  va_copy(again, arguments);
  char line[512];
  const int length = std::vsnprintf(line, sizeof line, format, arguments);
  std::string longLine;
  const char* text = line;
  if (length >= static_cast<int>(sizeof line)) {
    longLine.resize(length);
    std::vsnprintf(longLine.data(), length + 1, format, again);
    text = longLine.c_str();
  }
  va_end(again);
  if (length < 0) return;
  if (sink)
    sink(log, level, text);
  else
    std::fprintf(stderr, "%s: %s\n", log, text);
}

}  // namespace

bool IsDrawOrderActivated() {
  return drawOrderActivated;
}
void SetDrawOrderActivated(bool activated) {
  drawOrderActivated = activated;
}

bool IsSSE4Supported() {
#if defined(__x86_64__) || defined(__i386__)
  return sse4Allowed && __builtin_cpu_supports("sse4.1");
#else
  return false;
#endif
}
void SetSSE4Allowed(bool allowed) {
  sse4Allowed = allowed;
}

void ParallelMemCpy(void* destination, const void* source, size_t size) {
  if (size) std::memcpy(destination, source, size);
}

void LogDefault(int level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Log("Default", level, format, arguments);
  va_end(arguments);
}

void LogKvfx(int level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Log("Kvfx", level, format, arguments);
  va_end(arguments);
}

void SetLogLevel(int highest) {
  highestLevel = highest;
}

vLogSink SetLogSink(vLogSink sink) {
  return logSink.exchange(sink);
}

}  // namespace VKL
