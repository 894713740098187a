#pragma once

#include <atomic>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

enum class QOREIOJobState : int32_t {
  Scheduled = 1,  // waits to be run
  Running = 2,
  Deferred = 3,  // its work returned without an end, and is to be scheduled again
  Done = 4,
  CancelRequested = 7,
  Cancelled = 8,
  Idle = 11,
  ResetRequested = 12,  // runs, and will be idle afterwards
  Retry = 15            // may run like a scheduled one, and is idle afterwards
};

// A piece of work for later, on whichever thread gets to it. A class derives from it and gives the work in
// _Execute. The owner and the thread that runs the job agree through its state alone: to cancel it, its owner
// asks with ForceState (CancelRequested). A new job has one reference, which is its creator's.
class QOR_EXPORT QORIOJob {
 public:
  explicit QORIOJob(float priority = 0) : _priority(priority) {}
  QORIOJob(const QORIOJob&) = delete;
  QORIOJob& operator=(const QORIOJob&) = delete;

  int AddRef() { return _references.fetch_add(1) + 1; }
  int Release();

  QOREIOJobState GetState() const { return _state.load(); }
  void ForceState(QOREIOJobState state) { _state.store(state); }
  bool TrySetState(QOREIOJobState state, QOREIOJobState expected) {
    return _state.compare_exchange_strong(expected, state);
  }
  // Spins, for short waits only: so many reads at most, or very many for 0.
  bool WaitForState(QOREIOJobState state, int maxReads) const;

  // The highest runs first. A queue that holds the job already doesn't notice before it is sorted.
  float GetPriority() const { return _priority.load(); }
  bool TrySetPriority(float priority) {
    _priority.store(priority);
    return true;
  }

  // Runs the job on this thread, after the parent if there is one. E_FAIL when it isn't to be run now; a job
  // that is to be cancelled is, with success.
  HRESULT Execute(QORIOJob* parent);
  // Hands the job over to where it schedules itself.
  HRESULT Schedule(QORIOJob* parent);

  // The one that runs right after this one is done, if it is scheduled by then.
  virtual QORIOJob* GetContinuation() { return nullptr; }
  virtual QORIOJob* GetDeleter() { return nullptr; }
  // Where the result is kept, and its size; null and -1 without one.
  virtual void* GetResult(int& size);

 protected:
  virtual ~QORIOJob() = default;

  virtual HRESULT _SetContinuation(QORIOJob*) { return E_NOTIMPL; }
  virtual HRESULT _SetDeleter(QORIOJob*) { return E_NOTIMPL; }
  virtual void _Execute(QORIOJob* parent) = 0;
  virtual HRESULT _SetScheduler(QORIOJob*) { return E_NOTIMPL; }
  virtual QORIOJob* _GetScheduler() { return nullptr; }
  virtual HRESULT _Schedule(QORIOJob*) { return E_NOTIMPL; }

 private:
  friend class QORIOJobQueue;

  HRESULT Run(QORIOJob* parent, bool& isDone);

  std::atomic<int32_t> _references{1};
  std::atomic<QOREIOJobState> _state{QOREIOJobState::Idle};
  std::atomic<float> _priority;
};
