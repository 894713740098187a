/*
 * Writes one line such as `message: detail (file:12)` to standard error, then flushes it before
 * abort, which need not write out buffered streams.
 */
#include "System/QORFatalError.h"

#include <cstdio>
#include <cstdlib>

#include "System/QORReportSink.h"

void QORFatalError(const char* message, const char* detail, const char* sourceFile, int32_t line) {
  char buffer[512];
  const char* file = QORReportedSourceFile(sourceFile, buffer, sizeof buffer);
  std::fprintf(stderr, "%s%s%s (%s:%d)\n", message ? message : "", detail ? ": " : "", detail ? detail : "",
               file ? file : "", static_cast<int>(line));
  std::fflush(stderr);
  std::abort();
}
