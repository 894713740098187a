#pragma once

#include <condition_variable>
#include <limits>
#include <mutex>
#include <utility>
#include <vector>

#include "io/QORIOJob.h"

// Jobs by priority. A full queue lets a job in only when it is more urgent than the least urgent one, which
// leaves. The queue holds a reference on each of its jobs; those it drops are idle again.
class QOR_EXPORT QORIOJobQueue {
 public:
  static constexpr int NoLimit = std::numeric_limits<int>::max();

  explicit QORIOJobQueue(int sizeLimit = NoLimit) : _sizeLimit(sizeLimit) {}
  QORIOJobQueue(QORIOJobQueue&& other) = default;
  QORIOJobQueue& operator=(QORIOJobQueue&& other);
  virtual ~QORIOJobQueue();

  // The evicted job, or null, comes with the queue's reference.
  virtual HRESULT PushBack(QORIOJob* job, QORIOJob*& evicted);
  // Takes over the most urgent jobs of both and leaves the other queue, which nobody else may use, empty.
  virtual HRESULT Merge(QORIOJobQueue& other, int* taken, int* dropped);
  // The most urgent job, with the queue's reference; of equals the first that came.
  virtual HRESULT TryPop(QORIOJob*& job);
  virtual HRESULT Remove(QORIOJob* job);
  // For after priorities changed.
  virtual HRESULT Sort();
  virtual HRESULT Clear();
  virtual int GetSizeLimit() const { return _sizeLimit; }
  // Jobs beyond a lower limit stay.
  virtual HRESULT SetSizeLimit(int limit) {
    _sizeLimit = limit;
    return S_OK;
  }
  virtual int Size() const { return static_cast<int>(_jobs.size()); }
  // The priority that a new job must exceed.
  virtual float GetThreshold() const;

  // Runs the job, which gives back a reference, and then its continuations. Adds how many there were.
  HRESULT Execute(QORIOJob* job, int& count);
  HRESULT TryPopAndExecute(int& count);

 protected:
  using Jobs = std::vector<QORIOJob*>;

  void _InsertSorted(QORIOJob* job);
  // Parts of Clear and Merge that answer the jobs to be dropped. That happens outside of locks: what goes
  // with a job may want to use the queue.
  virtual Jobs TakeAll() { return std::exchange(_jobs, {}); }
  virtual Jobs TakeOver(QORIOJobQueue& other, int& taken);

 private:
  static void Drop(const Jobs& jobs);

  Jobs _jobs;  // the most urgent last
  int _sizeLimit;
};

// The same for several threads. Popping waits for a job, until the queue is stopped.
class QOR_EXPORT QORIOSharedJobQueue : public QORIOJobQueue {
 public:
  using QORIOJobQueue::QORIOJobQueue;

  // A stopped queue takes jobs, but gives none out.
  void SetStopped(bool stopped);
  // Runs the jobs on this thread, until the queue is stopped or the server isn't running any more. Whoever
  // changes its state then wakes it.
  void Serve(const QORIOJob& server);
  void Wake();

  HRESULT PushBack(QORIOJob* job, QORIOJob*& evicted) override;
  HRESULT TryPop(QORIOJob*& job) override;
  HRESULT Remove(QORIOJob* job) override;
  HRESULT Sort() override;
  int GetSizeLimit() const override;
  HRESULT SetSizeLimit(int limit) override;
  int Size() const override;
  float GetThreshold() const override;

 protected:
  Jobs TakeAll() override;
  Jobs TakeOver(QORIOJobQueue& other, int& taken) override;

 private:
  mutable std::mutex _mutex;
  std::condition_variable _changed;
  bool _stopped = false;
};
