/*
 * Gives tests a job whose work is a function they pass in; MakeJob hands it out in a pointer that
 * calls Release instead of delete, because the destructor is protected.
 */
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <utility>

#include "io/QORIOJob.h"

// A job that calls a function, and counts the jobs that live.
class TestJob : public QORIOJob {
 public:
  using Work = std::function<void(QORIOJob* self, QORIOJob* parent)>;

  explicit TestJob(float priority = 0, Work work = {}) : QORIOJob(priority), _work(std::move(work)) {
    ++living;
  }
  QORIOJob* GetContinuation() override { return continuation; }

  static inline std::atomic<int> living{0};
  std::atomic<int> runs{0};
  QORIOJob* continuation = nullptr;

 protected:
  ~TestJob() override { --living; }
  void _Execute(QORIOJob* parent) override {
    if (_work) _work(this, parent);
    // Counted after the work has returned, so whoever reads the new number knows that its effects
    // are done.
    ++runs;
  }

 private:
  Work _work;
};

struct ReleaseJob {
  void operator()(QORIOJob* job) const { job->Release(); }
};
using TestJobPtr = std::unique_ptr<TestJob, ReleaseJob>;
inline TestJobPtr MakeJob(float priority = 0, TestJob::Work work = {}) {
  return TestJobPtr(new TestJob(priority, std::move(work)));
}
