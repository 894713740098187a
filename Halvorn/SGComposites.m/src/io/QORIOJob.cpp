/*
 * Moves a job through its states by compare and exchange, so that of several threads only one at a
 * time gets to run it. Schedule marks the job and hands it on; Run claims it, calls _Execute and
 * settles the final state.
 */
#include "io/QORIOJob.h"

#include <limits>

using enum QOREIOJobState;

int QORIOJob::Release() {
  const int left = _references.fetch_sub(1) - 1;
  if (left == 0) delete this;
  return left;
}

bool QORIOJob::WaitForState(QOREIOJobState state, int maxReads) const {
  for (int left = maxReads < 1 ? std::numeric_limits<int>::max() : maxReads; left > 0; --left) {
    if (GetState() == state) return true;
  }
  return false;
}

void* QORIOJob::GetResult(int& size) {
  size = -1;
  return nullptr;
}

HRESULT QORIOJob::Execute(QORIOJob* parent) {
  bool isDone;
  return Run(parent, isDone);
}

HRESULT QORIOJob::Run(QORIOJob* parent, bool& isDone) {
  isDone = false;
  if (!TrySetState(Running, Scheduled) && !TrySetState(Running, Idle) && !TrySetState(Running, Retry))
    return TrySetState(Cancelled, CancelRequested) ? S_OK : E_FAIL;

  _Execute(parent);
  // Whoever changed the state meanwhile decides how this ends.
  isDone = TrySetState(Done, Running);
  const bool isEnded = isDone || TrySetState(Idle, ResetRequested) || TrySetState(Idle, Retry) ||
                       TrySetState(Cancelled, CancelRequested) || GetState() == Deferred;
  return isEnded ? S_OK : E_FAIL;
}

HRESULT QORIOJob::Schedule(QORIOJob* parent) {
  // Set before the job is handed over, as another thread may run it at once.
  if (!TrySetState(Scheduled, Idle)) return E_FAIL;
  HRESULT result = _Schedule(parent);
  // Without an override _Schedule fails, and the scheduler job, if there is one, runs on the
  // calling thread.
  if (FAILED(result)) {
    if (QORIOJob* const scheduler = _GetScheduler()) result = scheduler->Execute(parent);
  }
  // Has no effect if somebody changed the state meanwhile.
  if (FAILED(result)) TrySetState(Idle, Scheduled);
  return result;
}
