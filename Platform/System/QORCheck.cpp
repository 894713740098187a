/*
 * Turns failed checks into reports for QORSendReport. The public functions differ only in the kind
 * and the texts they pass on; all of them go through Report, whose constant false becomes the
 * value of the failed check.
 */
#include "System/QORCheck.h"

#include "System/QORReportSink.h"

namespace {

bool Report(QORReportKind kind, const char* text, const char* sourceFile, int32_t line, const char* detail) {
  char buffer[512];
  // The buffer must outlive this call, as the reported file name may lie in it.
  QORSendReport(
      {kind, text ? text : "", QORReportedSourceFile(sourceFile, buffer, sizeof buffer), line, detail});
  return false;
}

}  // namespace

bool Check_TRUE_Failed__(const char* expression, const char* sourceFile, int32_t line, const char* message) {
  return Report(QORReportKind::CheckTrue, expression, sourceFile, line, message);
}

bool Check_Pointer_Failed__(const char* name, const char* sourceFile, int32_t line, const char* message) {
  return Report(QORReportKind::CheckPointer, name, sourceFile, line, message);
}

bool CheckFailure__(const char* text, const char* sourceFile, int32_t line, const char* detail) {
  return Report(QORReportKind::CheckFailure, text, sourceFile, line, detail);
}

bool QORSysCheckFailure(const char* message, const char* sourceFile, int32_t line) {
  return Report(QORReportKind::CheckFailure, message, sourceFile, line, nullptr);
}
