#pragma once

#include <atomic>
#include <vector>

#include "System/QORExport.h"

// Work that must be done once, such as a filter's catching up with the scene. It starts with one reference.
class QOR_EXPORT QORVisBeforeDrawData {
 public:
  virtual void Run() = 0;

  void AddRef() { ++_references; }
  void Release();

 protected:
  QORVisBeforeDrawData() = default;
  virtual ~QORVisBeforeDrawData();

 private:
  friend class QORVisBeforeDrawDataManager;

  std::atomic<int> _references{1};
  bool _isQueued = false;  // under the manager's lock
};

// A queue for such work of the host, one for the process. Any thread adds to it; whoever draws, picks or
// measures runs it first, whatever scene that is. The library queues nothing.
class QOR_EXPORT QORVisBeforeDrawDataManager {
 public:
  static QORVisBeforeDrawDataManager* GetManager();
  // Those who add data count themselves; with the last of them what is queued goes, without being run.
  static void AddRef() { ++_nRef; }
  static void Release();

  // Holds a reference. Null and data that are queued already are ignored.
  void AddData(QORVisBeforeDrawData* data);
  // In the order of their coming. What is added meanwhile waits for the next run. When another thread is at
  // it, this one waits until all is done.
  void Run() {
    if (_unfinished != 0) RunQueue();
  }

 private:
  QORVisBeforeDrawDataManager() = default;
  void RunQueue();
  std::vector<QORVisBeforeDrawData*> TakeQueue(bool onlyWithoutUsers);

  static std::atomic<unsigned> _nRef;
  std::vector<QORVisBeforeDrawData*> _queue;
  std::atomic<size_t> _unfinished{0};  // queued, or under way
};
