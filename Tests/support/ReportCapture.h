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
// One at a time.
class ReportCapture {
 public:
  struct Entry {
    QORReportKind kind;
    std::string text, sourceFile, detail;
    int line;
  };

  ReportCapture() {
    Entries().clear();
    _previous = QORSetReportSink(&Receive);
  }
  ~ReportCapture() { QORSetReportSink(_previous); }
  ReportCapture(const ReportCapture&) = delete;
  ReportCapture& operator=(const ReportCapture&) = delete;

  std::vector<Entry> Take() {
    const std::lock_guard lock(Mutex());
    return std::exchange(Entries(), {});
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
    const std::lock_guard lock(Mutex());
    Entries().push_back(
        {report.kind, text(report.text), text(report.sourceFile), text(report.detail), report.line});
  }
  static std::mutex& Mutex() {
    static std::mutex mutex;
    return mutex;
  }
  static std::vector<Entry>& Entries() {
    static std::vector<Entry> entries;
    return entries;
  }

  QORReportSink _previous;
};
