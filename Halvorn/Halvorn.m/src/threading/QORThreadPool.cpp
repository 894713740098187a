/*
 * Keeps threads asleep between tasks and lends them out from a pool. GetThread moves one from
 * _idle to _busy and gives it a behaviour; the caller's Start wakes it, and RunTask executes the
 * behaviour and broadcasts the end. ReleaseThread then puts the thread back among the idle, called
 * by the borrower or, in auto release mode, by the thread itself. Stop ends the loop in Begin once
 * the current task is over.
 */
#include "threading/QORThreadPool.h"

#include <algorithm>
#include <utility>

#include "System/QORSysTimers.h"

uint32_t QORThreadBehaviour::AddRef() {
  return ++std::atomic_ref(m_cRef);
}

uint32_t QORThreadBehaviour::Release() {
  if (const uint32_t left = --std::atomic_ref(m_cRef)) return left;
  // The base class's Release does the ending, so it must find the one reference that was just
  // taken off.
  m_cRef = 1;
  return QORVizBaseIUnknown::Release();
}

QORPooledThread::~QORPooledThread() {
  Stop();
  Join();
}

void QORPooledThread::SetBehaviour(QORThreadBehaviour* behaviour) {
  QORHolder<QORThreadBehaviour> other = QORHold(behaviour);
  const std::lock_guard lock(_mutex);
  _behaviour.swap(other);
}

void QORPooledThread::Start() {
  // An end left over from a former task would let WaitForEndOfTask return before this one has run.
  _endOfTask.Reset();
  _start.Broadcast();
}

void QORPooledThread::WaitForEndOfTask() {
  _endOfTask.Wait();
  _endOfTask.Reset();
}

void QORPooledThread::Stop() {
  _continues = false;
  _start.Broadcast();
}

int QORPooledThread::Begin(void*) {
  while (WaitForStart()) RunTask();
  _endOfTask.Broadcast();
  return 0;
}

bool QORPooledThread::WaitForStart() {
  _start.Wait();
  _start.Reset();
  return _continues;
}

void QORPooledThread::RunTask() {
  constexpr double MicrosecondsPerSecond = 1e6;
  const QORSysElapseTime clock;
  std::unique_lock lock(_mutex);
  // A reference of its own keeps the behaviour alive when SetBehaviour replaces it during Execute,
  // which runs unlocked.
  QORHolder<QORThreadBehaviour> behaviour = QORHold(_behaviour.get());
  lock.unlock();
  if (behaviour) behaviour->Execute();
  behaviour.reset();

  // From the end of the task on, the thread may have another user.
  const bool goesBack = _autoRelease && _pool;
  QORWaitingPoint* const external = _externalPoint;
  if (goesBack) SetBehaviour(nullptr);
  _taskTime = static_cast<float>(-clock.GetElapse() / MicrosecondsPerSecond);
  _endOfTask.Broadcast();
  if (external) external->Broadcast();
  if (goesBack) _pool->ReleaseThread(this);
}

QORThreadPool::QORThreadPool(int maximum, uint64_t runArgument)
    : _maximum(maximum), _runArgument(runArgument), _available(maximum > 0) {}

// Threads are joined without the lock, which one that goes back by itself takes.
QORThreadPool::~QORThreadPool() {
  Threads idle, busy;
  const std::lock_guard lock(_mutex);
  idle.swap(_idle);
  busy.swap(_busy);
}

void QORThreadPool::AddThread() {
  auto thread = std::make_unique<QORPooledThread>("VisuPooledThread", this);
  if (thread->Run(_runArgument) == 0) _idle.push_back(std::move(thread));
}

QORPooledThread* QORThreadPool::GetThread(QORThreadBehaviour* behaviour) {
  const std::lock_guard lock(_mutex);
  // Only lent threads count here, and one is added only when none is idle, so both lists together
  // never exceed _maximum. The count locks _mutex a second time, which the mutex must allow.
  if (_idle.empty() && GetNbRemainingThreads() > 0) AddThread();
  if (_idle.empty()) return nullptr;
  QORPooledThread* const thread = _busy.emplace_back(std::move(_idle.front())).get();
  _idle.erase(_idle.begin());
  thread->SetBehaviour(behaviour);
  if (GetNbRemainingThreads() == 0) _available.Reset();
  return thread;
}

void QORThreadPool::ReleaseThread(QORPooledThread* thread) {
  const std::lock_guard lock(_mutex);
  // A thread that is not lent at the moment is ignored.
  const auto found = std::ranges::find(_busy, thread, &Threads::value_type::get);
  if (found == _busy.end()) return;
  _idle.push_back(std::move(*found));
  _busy.erase(found);
  thread->SetBehaviour(nullptr);
  _available.Broadcast();
}

void QORThreadPool::RemoveThreads(int count) {
  Threads removed;
  const std::lock_guard lock(_mutex);
  for (; count > 0 && !_idle.empty(); --count) {
    removed.push_back(std::move(_idle.back()));
    _idle.pop_back();
  }
}

int QORThreadPool::GetNbRemainingThreads() const {
  const std::lock_guard lock(_mutex);
  return _maximum - static_cast<int>(_busy.size());
}
