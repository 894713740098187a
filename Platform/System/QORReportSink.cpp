/*
 * Delivers a report in one of three ways: this thread's QORReportsAfterLock keeps it, or else the
 * sink gets it, or else it becomes a line on standard error. The sink is one atomic pointer, which
 * can be exchanged while other threads report.
 */
#include "System/QORReportSink.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstring>

#include "System/QORReportsAfterLock.h"

namespace {

constinit std::atomic<QORReportSink> theSink{nullptr};

const char* Prefix(QORReportKind kind) {
  switch (kind) {
    case QORReportKind::CheckTrue:
      return "Check failed: ";
    case QORReportKind::CheckPointer:
      return "Null pointer: ";
    case QORReportKind::TraceWarning:
      return "warning: ";
    case QORReportKind::TraceError:
      return "error: ";
    default:
      return "";
  }
}

bool IsTrace(QORReportKind kind) {
  // Relies on the trace kinds standing last in the enumeration.
  return kind >= QORReportKind::Trace;
}

}  // namespace

QORReportSink QORSetReportSink(QORReportSink sink) {
  return theSink.exchange(sink);
}

void QORSendReport(const QORReport& report) {
  if (QORReportsAfterLock::Keep(report)) return;
  if (const QORReportSink sink = theSink.load()) {
    sink(report);
    return;
  }
  // One buffer and one call, so that the lines of several threads stay whole.
  char line[2048];
  int length = 0;
  const auto append = [&](const char* format, auto... values) {
    length += std::snprintf(line + length, sizeof line - length, format, values...);
    // snprintf answers the length that the whole text would need, so it is cut back. A text of
    // 3000 characters gives 2046; the line feed then goes to index 2046, and 2047 bytes are
    // written.
    length = std::min<int>(length, sizeof line - 2);
  };
  const char* detail = report.detail ? report.detail : "";
  if (IsTrace(report.kind)) {
    append("%s: %s%s", detail, Prefix(report.kind), report.text);
  } else {
    append("%s%s%s%s", Prefix(report.kind), report.text, *detail ? ": " : "", detail);
  }
  if (report.sourceFile) append(" (%s:%d)", report.sourceFile, static_cast<int>(report.line));
  line[length++] = '\n';
  std::fwrite(line, 1, length, stderr);
}

const char* QORReportedSourceFile(const char* sourceFile, char* buffer, uint32_t size) {
  if (!sourceFile) return nullptr;
  const char* begin = sourceFile;
  // Each name is sought from the place found so far, and its last match wins:
  // "/src/Halvorn/Platform/System/QORRecord.cpp" moves on from "Halvorn/" to "Platform/".
  for (const char* const top : {"Halvorn/", "Platform/", "Driver/", "Plugins/"}) {
    for (const char* at = begin; (at = std::strstr(at, top)); ++at) {
      // Counts only at the start of a folder name: "MyDriver/" is no match for "Driver/".
      if (at == sourceFile || at[-1] == '/') begin = at;
    }
  }
  const char* slash = std::strrchr(begin, '/');
  // Sought after the last slash, since folders such as "Halvorn.m" contain dots too.
  const char* dot = std::strrchr(slash ? slash : begin, '.');
  const size_t length = std::min<size_t>(dot ? dot - begin : std::strlen(begin), size - 1);
  std::memcpy(buffer, begin, length);
  buffer[length] = '\0';
  return buffer;
}
