#pragma once

#include "System/QORThreads.h"
#include "io/QORIOJob.h"

// A thread that runs one job.
class QOR_EXPORT QORIOThread : public QORThreads {
 public:
  explicit QORIOThread(QORIOJob* job) : QORThreads("IOThread"), _job(job) {
    if (_job) _job->AddRef();
  }
  ~QORIOThread() override {
    Join();
    if (_job) _job->Release();
  }

  int Begin(void*) override {
    if (_job) _job->Execute(nullptr);
    _hasEnded = true;
    return 0;
  }
  // Whether joining takes no time.
  bool HasEnded() const { return _hasEnded; }

 private:
  QORIOJob* _job;
  std::atomic<bool> _hasEnded{false};
};
