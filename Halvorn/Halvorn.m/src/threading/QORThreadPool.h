#pragma once

#include <memory>
#include <vector>

#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "System/QORThreads.h"
#include "base/QORVizBaseIUnknown.h"

class QORThreadPool;

// A task for a pooled thread. Any thread may count it.
class QOR_EXPORT QORThreadBehaviour : public QORVizBaseIUnknown {
 public:
  uint32_t AddRef() override;
  uint32_t Release() override;
  virtual void Execute() = 0;

  // Where a derived class may note that it is done.
  void SetDoneFlag(int* flag) { _doneFlag = flag; }

 protected:
  int* _doneFlag = nullptr;
};

// A thread that runs its behaviour once for each Start. Whoever got it from the pool starts it, and either
// waits for the end and gives it back, or has it go back by itself.
class QOR_EXPORT QORPooledThread : public QORThreads {
 public:
  QORPooledThread(const char* name, QORThreadPool* pool) : QORThreads(name), _pool(pool) {}
  ~QORPooledThread() override;

  // It holds a reference; null for none.
  void SetBehaviour(QORThreadBehaviour* behaviour);
  // Broadcast after each task. Both settings stay with the thread when it goes back.
  void SetWaitingPoint(QORWaitingPoint* point) { _externalPoint = point; }
  void SetAutoReleaseMode(int on) { _autoRelease = on; }

  void Start();
  void WaitForEndOfTask();
  // Minus the seconds that the last task took.
  float GetTaskTime() const { return _taskTime; }
  // The thread ends, after a task that it is in.
  void Stop();

  int Begin(void*) override;

 private:
  bool WaitForStart();
  void RunTask();

  QORThreadPool* const _pool;
  QORMutex _mutex;  // of the behaviour
  QORHolder<QORThreadBehaviour> _behaviour;
  QORWaitingPoint _start, _endOfTask;
  std::atomic<QORWaitingPoint*> _externalPoint{nullptr};
  std::atomic<bool> _continues{true}, _autoRelease{false};
  std::atomic<float> _taskTime{0};
};

// Threads that are made when they are needed, up to a maximum, and used again. Any thread may call it.
class QOR_EXPORT QORThreadPool {
 public:
  explicit QORThreadPool(int maximum = 0, uint64_t runArgument = 0);
  virtual ~QORThreadPool();

  // The caller starts it. Null while all are handed out.
  virtual QORPooledThread* GetThread(QORThreadBehaviour* behaviour);
  virtual void ReleaseThread(QORPooledThread* thread);
  // Ends up to so many idle ones.
  virtual void RemoveThreads(int count);

  int GetNbRemainingThreads() const;
  // While all are handed out.
  void WaitForAThread() { _available.Wait(); }

 private:
  using Threads = std::vector<std::unique_ptr<QORPooledThread>>;

  void AddThread();

  const int _maximum;
  const uint64_t _runArgument;
  mutable QORMutex _mutex;
  QORWaitingPoint _available;
  Threads _idle, _busy;
};
