/*
 * Formats trace messages and sends them to the report sink, for names that the environment
 * variable QORSysTraces lists. QORTrace remembers the answer in _state and asks IsActive before it
 * prints. ZMOSysTrace has no such check: ZMOSysTraceCreate__ asks once and leaves the handle null
 * when the name is off.
 */
#include "System/QORTrace.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string_view>

#include "System/QORNumericLocale.h"
#include "System/QORReportSink.h"

namespace {

bool IsSwitchedOn(const char* name) {
  const char* const variable = std::getenv("QORSysTraces");
  std::string_view names = variable ? variable : "";
  while (!names.empty()) {
    const size_t comma = names.find(',');
    // Names must match whole: in "QORSysBftier,X" the comma is at 12, so the first 12 characters
    // are compared and 13 removed. Without a comma the rest is one name.
    if (names.substr(0, comma) == name) return true;
    names.remove_prefix(comma == names.npos ? names.size() : comma + 1);
  }
  return false;
}

void Send(QORReportKind kind, const char* name, const char* sourceFile, int32_t line, const char* format,
          va_list arguments) {
  const QORNumericLocaleC numeric;
  // Longer messages are cut to 1023 characters.
  char text[1024];
  std::vsnprintf(text, sizeof text, format, arguments);
  // The sink ends the line itself.
  const size_t length = std::strlen(text);
  if (length && text[length - 1] == '\n') text[length - 1] = '\0';
  QORSendReport({kind, text, sourceFile, line, name});
}

}  // namespace

bool QORTrace::AskEnvironment() const {
  const bool active = IsSwitchedOn(_name);
  _state = active ? On : Off;
  return active;
}

void QORTrace::Print(const char* format, ...) const {
  if (!IsActive()) return;
  va_list arguments;
  va_start(arguments, format);
  Send(QORReportKind::Trace, _name, nullptr, 0, format, arguments);
  va_end(arguments);
}

// The copy lets the caller's text go; strdup allocates with malloc, hence the free in the
// destructor.
ZMOSysTrace::ZMOSysTrace(const char* name) : _name(strdup(name)) {}

ZMOSysTrace::~ZMOSysTrace() {
  std::free(_name);
}

void ZMOSysTrace::Info(const char* format, ...) const {
  va_list arguments;
  va_start(arguments, format);
  Send(QORReportKind::Trace, _name, nullptr, 0, format, arguments);
  va_end(arguments);
}

void ZMOSysTrace::Warning(const char* format, ...) const {
  va_list arguments;
  va_start(arguments, format);
  Send(QORReportKind::TraceWarning, _name, nullptr, 0, format, arguments);
  va_end(arguments);
}

void ZMOSysTrace::Error(const char* sourceFile, int32_t line, const char* format, ...) const {
  // Declared here so that a name written into it lasts until Send returns.
  char buffer[512];
  va_list arguments;
  va_start(arguments, format);
  Send(QORReportKind::TraceError, _name, QORReportedSourceFile(sourceFile, buffer, sizeof buffer), line,
       format, arguments);
  va_end(arguments);
}

void ZMOSysTraceCreate__(ZMOSysTrace*& handle, const char* name) {
  // Null also when memory for the object runs out, so callers must test the handle.
  handle = name && IsSwitchedOn(name) ? new (std::nothrow) ZMOSysTrace(name) : nullptr;
}

void ZMOSysTraceDestroy__(ZMOSysTrace*& handle) {
  delete handle;
  handle = nullptr;
}

void QORSysBftier(int step, const char* operation, int) {
  // Static, so the looked-up state lasts between calls.
  static constinit QORTrace trace("QORSysBftier");
  trace.Print("%s failed at step %d", operation ? operation : "", step);
}
