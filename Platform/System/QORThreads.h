#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "System/QORSysTypes.h"

// A thread. A class derives from it, gives the work in Begin, and joins before its own members die.
// Threads that were started otherwise, the main thread among them, are known by an object too.
class QOR_EXPORT QORThreads {
 public:
  // The system keeps the first 15 characters of the name. The other arguments have no effect.
  explicit QORThreads(const char* name, void* = nullptr, int = 0, int = 0, int = 0);
  QORThreads(const QORThreads&) = delete;
  QORThreads& operator=(const QORThreads&) = delete;
  virtual ~QORThreads();

  // The work; its result is ignored.
  virtual int Begin(void* arg) = 0;

  // Start and wait for the end; both answer 0 on success. A thread that ended may be joined again.
  int Run(uint64_t arg);
  int Join();

  int GetStatus() const { return 0; }
  // 0 before the thread runs.
  uint32_t GetThreadId() const { return _id.load(std::memory_order_acquire); }

  static QORThreads* GetMainThread();
  static QORThreads* GetCurrentThread();
  // Never one of -1 to 15, which serve as special keys where values are kept by thread.
  static uint32_t GetCurrentThreadId();
  // Non-zero when both are the same thread.
  static int CompareThreadId(uint32_t a, uint32_t b) { return a == b; }
  static int GetProcessorsNumber();

 private:
  class Foreign;
  void Work(uint64_t arg);

  char _name[16];
  std::thread _thread;
  std::atomic<uint32_t> _id{0};
};

// A gate between threads: it stays open from Broadcast until Reset.
class QOR_EXPORT QORWaitingPoint {
 public:
  explicit QORWaitingPoint(int open = 0, int = 0) : _open(open != 0) {}

  // Opens the gate and wakes all who wait.
  void Broadcast();
  // Returns at once while the gate is open.
  void Wait();
  void Reset();

 private:
  std::mutex _mutex;
  std::condition_variable _changed;
  bool _open;
};

// Pointers that each thread keeps for itself, under keys made at run time. Keys are never given back.
class QOR_EXPORT QORSysTSThreadLocalStorage {
 public:
  static int CreateNewKey();
  // E_INVALIDARG for a key that was never made.
  static HRESULT SetValue(int key, void* value);
  // Null where this thread has set nothing.
  static void* GetValue(int key);
};

// 0 lets other threads run.
QOR_EXPORT void QORSleep(uint32_t milliseconds);
