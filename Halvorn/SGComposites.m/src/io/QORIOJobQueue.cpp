/*
 * Keeps jobs in a vector by rising priority, so that the most urgent is popped at the end and the
 * least urgent evicted at the front. Each pointer in it carries one reference, which moves along
 * when a job is popped, evicted or merged. The shared queue runs the same code under a mutex and
 * calls the base versions by name, because a virtual call would lock that mutex a second time.
 * Jobs are run with it unlocked.
 */
#include "io/QORIOJobQueue.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float kLowest = std::numeric_limits<float>::lowest();

}  // namespace

QORIOJobQueue& QORIOJobQueue::operator=(QORIOJobQueue&& other) {
  // The jobs held so far go to the other queue, whose Clear makes them idle and releases them.
  _jobs.swap(other._jobs);
  _sizeLimit = other._sizeLimit;
  other.Clear();
  return *this;
}

QORIOJobQueue::~QORIOJobQueue() {
  // A derived part, with its mutex, is gone by now; during destruction TakeAll is the one of this
  // class.
  QORIOJobQueue::Clear();
}

void QORIOJobQueue::Drop(const Jobs& jobs) {
  for (QORIOJob* const job : jobs) {
    // The state comes first, since Release may delete the job.
    job->ForceState(QOREIOJobState::Idle);
    job->Release();
  }
}

void QORIOJobQueue::_InsertSorted(QORIOJob* job) {
  if (!job) return;
  // The job lands in front of its equals: a new 5 put into 1, 5 gives 1, new 5, old 5, and the old
  // one is popped first.
  const auto position = std::ranges::lower_bound(_jobs, job->GetPriority(), {},
                                                 [](const QORIOJob* other) { return other->GetPriority(); });
  _jobs.insert(position, job);
  job->AddRef();
}

HRESULT QORIOJobQueue::PushBack(QORIOJob* job, QORIOJob*& evicted) {
  evicted = nullptr;
  if (!job) return E_INVALIDARG;
  if (QORIOJobQueue::Size() >= _sizeLimit) {
    // With limit 2 and priorities 1 and 4, a 3 evicts the 1, while another 1 is refused. The
    // negated test refuses NaN too.
    if (_jobs.empty() || !(job->GetPriority() > _jobs.front()->GetPriority())) return E_FAIL;
    evicted = _jobs.front();
    _jobs.erase(_jobs.begin());
  }
  _InsertSorted(job);
  return S_OK;
}

QORIOJobQueue::Jobs QORIOJobQueue::TakeOver(QORIOJobQueue& other, int& taken) {
  const size_t limit = static_cast<size_t>(std::max(_sizeLimit, 0));
  Jobs best(std::min(_jobs.size() + other._jobs.size(), limit));
  taken = 0;
  // Fills from the most urgent end, and of equals this queue's job goes first. Own 1, 5 and other
  // 3, 5 with limit 3 give 3, 5, 5: two are taken, and the 1 is left over.
  for (auto slot = best.rbegin(); slot != best.rend(); ++slot) {
    const bool takes = _jobs.empty() || (!other._jobs.empty() &&
                                         other._jobs.back()->GetPriority() > _jobs.back()->GetPriority());
    Jobs& source = takes ? other._jobs : _jobs;
    *slot = source.back();
    source.pop_back();
    taken += takes;
  }
  Jobs rest = std::exchange(_jobs, std::move(best));
  rest.insert(rest.end(), other._jobs.begin(), other._jobs.end());
  other._jobs.clear();
  return rest;
}

HRESULT QORIOJobQueue::Merge(QORIOJobQueue& other, int* taken, int* dropped) {
  // The counts stay unwritten here, so callers set them beforehand.
  if (&other == this || other.Size() < 1) return S_OK;
  int takenCount;
  const Jobs rest = TakeOver(other, takenCount);
  Drop(rest);
  if (taken) *taken = takenCount;
  if (dropped) *dropped = static_cast<int>(rest.size());
  return S_OK;
}

HRESULT QORIOJobQueue::TryPop(QORIOJob*& job) {
  job = nullptr;
  if (_jobs.empty()) return E_FAIL;
  job = _jobs.back();
  _jobs.pop_back();
  return S_OK;
}

HRESULT QORIOJobQueue::Remove(QORIOJob* job) {
  const auto position = std::ranges::find(_jobs, job);
  if (position == _jobs.end()) return E_FAIL;
  _jobs.erase(position);
  // Unlike a dropped job, a removed one keeps its state.
  job->Release();
  return S_OK;
}

// By the priorities at one moment: their owners may change them meanwhile.
HRESULT QORIOJobQueue::Sort() {
  std::vector<std::pair<float, QORIOJob*>> jobs;
  jobs.reserve(_jobs.size());
  for (QORIOJob* const job : _jobs) {
    const float priority = job->GetPriority();
    // NaN would break the ordering, so it counts as the least urgent.
    jobs.emplace_back(std::isnan(priority) ? kLowest : priority, job);
  }
  // Stable, so that equals keep their order of coming.
  std::ranges::stable_sort(jobs, {}, &std::pair<float, QORIOJob*>::first);
  std::ranges::transform(jobs, _jobs.begin(), &std::pair<float, QORIOJob*>::second);
  return S_OK;
}

HRESULT QORIOJobQueue::Clear() {
  Drop(TakeAll());
  return S_OK;
}

float QORIOJobQueue::GetThreshold() const {
  if (QORIOJobQueue::Size() < _sizeLimit) return kLowest;
  // Full without a job means a limit of 0 or less, where nothing gets in.
  return _jobs.empty() ? std::numeric_limits<float>::max() : _jobs.front()->GetPriority();
}

HRESULT QORIOJobQueue::Execute(QORIOJob* job, int& count) {
  QORIOJob* parent = nullptr;
  while (job) {
    bool isDone = false;
    if (job->GetState() == QOREIOJobState::Scheduled) {
      job->Run(parent, isDone);
    } else {
      job->TrySetState(QOREIOJobState::Cancelled, QOREIOJobState::CancelRequested);
    }
    ++count;
    // Its owner may let go of a job as soon as that is done.
    QORIOJob* const next = isDone ? job->GetContinuation() : nullptr;
    if (next) next->AddRef();
    // The parent is kept until its continuation has run, because Run receives it. For A followed
    // by B, A is released after B's run, then B, and count grows by 2.
    if (parent) parent->Release();
    parent = std::exchange(job, next);
  }
  if (parent) parent->Release();
  return S_OK;
}

HRESULT QORIOJobQueue::TryPopAndExecute(int& count) {
  QORIOJob* job = nullptr;
  if (FAILED(TryPop(job)) || !job) return E_FAIL;
  return Execute(job, count);
}

using Lock = std::lock_guard<std::mutex>;

void QORIOSharedJobQueue::SetStopped(bool stopped) {
  const Lock lock(_mutex);
  _stopped = stopped;
  _changed.notify_all();
}

void QORIOSharedJobQueue::Wake() {
  // The state of a server changes outside this mutex. Taking it makes sure that a server which saw
  // the old state is already waiting and gets the notice.
  const Lock lock(_mutex);
  _changed.notify_all();
}

void QORIOSharedJobQueue::Serve(const QORIOJob& server) {
  std::unique_lock lock(_mutex);
  const auto mustLeave = [&] { return _stopped || server.GetState() != QOREIOJobState::Running; };
  for (;;) {
    _changed.wait(lock, [&] { return mustLeave() || QORIOJobQueue::Size() > 0; });
    if (mustLeave()) break;
    QORIOJob* job;
    QORIOJobQueue::TryPop(job);
    // Lets other threads use the queue while the job runs, and the job itself too.
    lock.unlock();
    int count = 0;
    Execute(job, count);
    lock.lock();
  }
  _changed.notify_one();  // a job may have woken this thread instead of one that stays
}

HRESULT QORIOSharedJobQueue::PushBack(QORIOJob* job, QORIOJob*& evicted) {
  const Lock lock(_mutex);
  const HRESULT result = QORIOJobQueue::PushBack(job, evicted);
  _changed.notify_one();
  return result;
}

QORIOJobQueue::Jobs QORIOSharedJobQueue::TakeOver(QORIOJobQueue& other, int& taken) {
  const Lock lock(_mutex);
  // May come before the jobs do: woken threads can't look into the queue until the lock is
  // released.
  _changed.notify_all();
  return QORIOJobQueue::TakeOver(other, taken);
}

QORIOJobQueue::Jobs QORIOSharedJobQueue::TakeAll() {
  const Lock lock(_mutex);
  return QORIOJobQueue::TakeAll();
}

HRESULT QORIOSharedJobQueue::TryPop(QORIOJob*& job) {
  std::unique_lock lock(_mutex);
  _changed.wait(lock, [this] { return _stopped || QORIOJobQueue::Size() > 0; });
  // Stopping wins even when jobs are there; they stay in the queue.
  return _stopped ? E_FAIL : QORIOJobQueue::TryPop(job);
}

HRESULT QORIOSharedJobQueue::Remove(QORIOJob* job) {
  const Lock lock(_mutex);
  return QORIOJobQueue::Remove(job);
}

HRESULT QORIOSharedJobQueue::Sort() {
  const Lock lock(_mutex);
  return QORIOJobQueue::Sort();
}

int QORIOSharedJobQueue::GetSizeLimit() const {
  const Lock lock(_mutex);
  return QORIOJobQueue::GetSizeLimit();
}

HRESULT QORIOSharedJobQueue::SetSizeLimit(int limit) {
  const Lock lock(_mutex);
  return QORIOJobQueue::SetSizeLimit(limit);
}

int QORIOSharedJobQueue::Size() const {
  const Lock lock(_mutex);
  return QORIOJobQueue::Size();
}

float QORIOSharedJobQueue::GetThreshold() const {
  const Lock lock(_mutex);
  return QORIOJobQueue::GetThreshold();
}
