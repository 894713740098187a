#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "System/QORReportSink.h"

// Keeps what this thread reports, and sends it at its end; the outermost one does. It begins before a lock
// that reports are made under: a sink may wait for a thread that wants the same lock, or want it itself.
class QOR_EXPORT QORReportsAfterLock {
 public:
  QORReportsAfterLock();
  QORReportsAfterLock(const QORReportsAfterLock&) = delete;
  QORReportsAfterLock& operator=(const QORReportsAfterLock&) = delete;
  ~QORReportsAfterLock();

  // False when the thread has none, or no memory for the report.
  static bool Keep(const QORReport& report);

 private:
  struct Kept {
    QORReport report;
    std::string text, sourceFile, detail;
  };

  std::vector<Kept> _kept;
};

// Holds a mutex, and sends what this thread reports meanwhile once it is free.
template <class Mutex>
class QORReportingLock {
 public:
  explicit QORReportingLock(Mutex& mutex) : _lock(mutex) {}

 private:
  const QORReportsAfterLock _reports;
  const std::lock_guard<Mutex> _lock;
};
