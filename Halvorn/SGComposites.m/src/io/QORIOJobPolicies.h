/*
 * Gives a class of jobs ready parts for its continuation, deleter and scheduler: one set stores
 * the job through QORIOJobOnce, the other refuses it with E_NOTIMPL and answers null. Both use the
 * same method names, so one can replace the other.
 */
#pragma once

#include <atomic>

#include "io/QORIOJob.h"

// What a class of jobs may hold to follow its setters: a job that is set once and is not kept alive.
class QORIOJobOnce {
 public:
  HRESULT Set(QORIOJob* job) {
    QORIOJob* none = nullptr;
    // Of two threads that set a job at once, one gets E_FAIL, and so does a second call with the
    // same job. Null leaves a free slot free.
    return _job.compare_exchange_strong(none, job) ? S_OK : E_FAIL;
  }
  QORIOJob* Get() const { return _job; }

 private:
  std::atomic<QORIOJob*> _job{nullptr};
};

class QORIOJobContinuationPolicy {
 public:
  HRESULT SetContinuation(QORIOJob* job) { return _job.Set(job); }
  QORIOJob* GetContinuation() const { return _job.Get(); }

 private:
  QORIOJobOnce _job;
};

class QORIOJobDeleterPolicy {
 public:
  HRESULT SetDeleter(QORIOJob* job) { return _job.Set(job); }
  QORIOJob* GetDeleter() const { return _job.Get(); }

 private:
  QORIOJobOnce _job;
};

class QORIOJobSchedulerPolicy {
 public:
  HRESULT SetScheduler(QORIOJob* job) { return _job.Set(job); }
  QORIOJob* GetScheduler() const { return _job.Get(); }
  // Queues nothing itself: a failing _Schedule makes QORIOJob::Schedule turn to the scheduler job.
  HRESULT Schedule(QORIOJob*) { return E_NOTIMPL; }

 private:
  QORIOJobOnce _job;
};

class QORIOJobNoContinuationPolicy {
 public:
  HRESULT SetContinuation(QORIOJob*) { return E_NOTIMPL; }
  QORIOJob* GetContinuation() const { return nullptr; }
};

class QORIOJobNODeleterPolicy {
 public:
  HRESULT SetDeleter(QORIOJob*) { return E_NOTIMPL; }
  QORIOJob* GetDeleter() const { return nullptr; }
};

class QORIOJobNOSchedulerPolicy {
 public:
  HRESULT SetScheduler(QORIOJob*) { return E_NOTIMPL; }
  QORIOJob* GetScheduler() const { return nullptr; }
  HRESULT Schedule(QORIOJob*) { return E_NOTIMPL; }
};
