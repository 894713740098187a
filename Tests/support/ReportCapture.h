#pragma once

#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "System/QORReportSink.h"

// While it lives, failed checks, abend entries and trace lines go here in place of standard error:
//   ReportCapture reports;
//   rep.AddChild(nullptr);
//   EXPECT_EQ(reports.Texts(), std::vector<std::string>{"ipChild"});
// Of several threads each may have one, and gets its own reports. Those of threads that have none go to all.
class ReportCapture {
 public:
  struct Entry {
    QORReportKind kind;
    std::string text, sourceFile, detail;
    int line;
  };

  ReportCapture() : _outer(own) {
    const std::lock_guard lock(mutex);
    if (all.empty()) sink = QORSetReportSink(&Receive);
    all.push_back(own = this);
  }
  ~ReportCapture() {
    const std::lock_guard lock(mutex);
    own = _outer;
    std::erase(all, this);
    if (all.empty()) QORSetReportSink(sink);
  }
  ReportCapture(const ReportCapture&) = delete;
  ReportCapture& operator=(const ReportCapture&) = delete;

  std::vector<Entry> Take() {
    const std::lock_guard lock(mutex);
    return std::exchange(_entries, {});
  }
  // The texts of all reports so far, which are then forgotten.
  std::vector<std::string> Texts() {
    std::vector<std::string> texts;
    for (const Entry& entry : Take()) texts.push_back(entry.text);
    return texts;
  }

 private:
  static void Receive(const QORReport& report) {
    const auto text = [](const char* value) { return std::string(value ? value : ""); };
    const std::lock_guard lock(mutex);
    for (ReportCapture* const each : own ? std::vector{own} : all)
      each->_entries.push_back(
          {report.kind, text(report.text), text(report.sourceFile), text(report.detail), report.line});
  }

  static inline std::mutex mutex;
  static inline std::vector<ReportCapture*> all;
  static inline QORReportSink sink = nullptr;  // that was there before
  static inline thread_local ReportCapture* own = nullptr;

  ReportCapture* const _outer;
  std::vector<Entry> _entries;
};
