/*
 * Holds the engine's process-wide switches and sends its log messages to the report sink.
 * LogDefault and LogKvfx differ only in the log name they pass to Log. The switches are atomic, so
 * threads may read and set them without a lock.
 */
#include "Engine/VKLKernel.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "System/QORReportSink.h"
#include "System/QORTrace.h"

namespace VKL {
namespace {

constinit std::atomic<bool> drawOrderActivated{false};
constinit std::atomic<bool> sse4Allowed{true};
constinit QORTrace information("VKL", "What the render engine does");

void Log(const char* log, int level, const char* format, va_list arguments) {
  // Lower levels are graver. Errors pass even when information is off; other messages return
  // before the cost of formatting.
  const bool isError = level <= vLogLevel_Error;
  if (!isError && !information.IsActive()) return;
  char text[1024];
  // Longer messages are cut to 1023 characters.
  std::vsnprintf(text, sizeof text, format, arguments);
  QORSendReport({isError ? QORReportKind::TraceError : QORReportKind::Trace, text, nullptr, 0, log});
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
  // memcpy must not get null pointers, even for 0 bytes.
  if (size) std::memcpy(destination, source, size);
}

void LogDefault(int level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Log("VKL", level, format, arguments);
  va_end(arguments);
}

void LogKvfx(int level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Log("Kvfx", level, format, arguments);
  va_end(arguments);
}

void SetInformationLogged(bool on) {
  information.SetActive(on);
}

}  // namespace VKL
