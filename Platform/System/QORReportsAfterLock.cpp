/*
 * Holds back a thread's reports in its outermost keeper, whose destructor sends them in order;
 * inner ones stay idle.
 */
#include "System/QORReportsAfterLock.h"

#include <new>

namespace {

constinit thread_local QORReportsAfterLock* keeper = nullptr;

}  // namespace

QORReportsAfterLock::QORReportsAfterLock() {
  if (!keeper) keeper = this;
}

QORReportsAfterLock::~QORReportsAfterLock() {
  if (keeper != this) return;
  // Must come before the sending, or QORSendReport would give the reports back to Keep.
  keeper = nullptr;
  for (Kept& kept : _kept) {
    // Set only now, because growth of `_kept` can move the strings and their characters.
    kept.report.text = kept.text.c_str();
    if (kept.report.sourceFile) kept.report.sourceFile = kept.sourceFile.c_str();
    if (kept.report.detail) kept.report.detail = kept.detail.c_str();
    try {
      QORSendReport(kept.report);
    } catch (...) {  // of the sink: it must neither end the process nor keep it from the other reports
    }
  }
}

bool QORReportsAfterLock::Keep(const QORReport& report) try {
  if (!keeper) return false;
  const auto copy = [](const char* text) { return std::string(text ? text : ""); };
  keeper->_kept.push_back({report, copy(report.text), copy(report.sourceFile), copy(report.detail)});
  return true;
} catch (const std::bad_alloc&) {
  // Makes QORSendReport deliver the report at once.
  return false;
}
