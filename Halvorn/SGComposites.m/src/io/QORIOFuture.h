#pragma once

#include <mutex>
#include <utility>

#include "System/QORMutex.h"
#include "io/QORIOJob.h"

// The result of a job that was handed to the IO manager: a buffer or the URI of what was saved.
template <class Result>
class QORIOFuture {
 public:
  explicit QORIOFuture(Result result) : _result(std::move(result)) {}
  // The job must be scheduled before anybody asks for its result.
  explicit QORIOFuture(QORIOJob& job) : _job(&job) { job.AddRef(); }
  QORIOFuture(const QORIOFuture& other) {
    const std::lock_guard lock(other._mutex);
    _job = other._job;
    _result = other._result;
    _wasDropped = other._wasDropped;
    if (_job) _job->AddRef();
  }
  QORIOFuture& operator=(const QORIOFuture&) = delete;
  ~QORIOFuture() {
    if (_job) _job->Release();
  }

  // Never waits; false while there is no result. A job that was dropped leaves the one of a failure.
  bool TryGet(Result& result) {
    const std::unique_lock lock(_mutex, std::try_to_lock);
    if (!lock) return false;
    if (_job) {
      const QOREIOJobState state = _job->GetState();
      if (state != QOREIOJobState::Done && state != QOREIOJobState::Idle &&
          state != QOREIOJobState::Cancelled)
        return false;
      _wasDropped = state != QOREIOJobState::Done;
      int size;
      _result = *static_cast<const Result*>(_job->GetResult(size));
      std::exchange(_job, nullptr)->Release();
    }
    result = _result;
    return true;
  }
  // Once there is a result: whether it is one of a failure only because the job never ran. The queue was
  // full, or the manager stopped.
  bool WasDropped() const {
    const std::lock_guard lock(_mutex);
    return _wasDropped;
  }

 private:
  mutable QORMutex _mutex;
  QORIOJob* _job = nullptr;
  Result _result{};
  bool _wasDropped = false;
};
