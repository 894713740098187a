#pragma once

#include <cstdint>

#include "System/QORExport.h"

enum class QORReportKind { CheckTrue, CheckPointer, CheckFailure, Abend, Trace, TraceWarning, TraceError };

// What a failed check, an abend entry or a trace line says. The texts live as long as the call of the sink.
struct QORReport {
  QORReportKind kind;
  const char* text;        // failed condition, name of the null pointer, or the message itself
  const char* sourceFile;  // from the top of the library's sources on, without extension; may be null
  int32_t line;
  const char* detail;  // message beside it, or the name of the trace; may be null
};

using QORReportSink = void (*)(const QORReport&);

// Sends all further reports to `sink` in place of standard error; null restores that. Returns the previous
// sink. A sink may be called from any thread, also by destructors: it should not throw. It may ask for
// settings and measure texts, and wait for threads that do. Some reports come within a frame, or while a file
// is read: it must not wait for a thread that works with scenes.
QOR_EXPORT QORReportSink QORSetReportSink(QORReportSink sink);

// Hands a report to the sink, or writes it as one line on standard error.
QOR_EXPORT void QORSendReport(const QORReport& report);

// The source file as reports name it, in a buffer of the caller: "…/Halvorn/Halvorn.m/src/rep/QORRep.cpp"
// gives "Halvorn/Halvorn.m/src/rep/QORRep", wherever the library was built.
QOR_EXPORT const char* QORReportedSourceFile(const char* sourceFile, char* buffer, uint32_t size);
