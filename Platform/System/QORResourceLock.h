#pragma once

#include <atomic>
#include <pthread.h>

#include "System/QORExport.h"

// Lets many threads read a resource at once, or one thread write it.
// Both locks nest: a reader may read again even while a writer waits; the writer may read and write again.
// A reader must not ask for the write lock: it would wait for itself.
class QOR_EXPORT QORResourceLock {
 public:
  constexpr explicit QORResourceLock(int = 1) {}
  QORResourceLock(const QORResourceLock&) = delete;
  QORResourceLock& operator=(const QORResourceLock&) = delete;

  void ReadLock();
  void ReadUnlock();

  void WriteLock();
  void WriteUnlock();

  // For std::shared_lock and std::lock_guard.
  void lock_shared() { ReadLock(); }
  void unlock_shared() { ReadUnlock(); }
  void lock() { WriteLock(); }
  void unlock() { WriteUnlock(); }

 private:
  bool IsWriter() const;
  void Release();

  pthread_rwlock_t _lock = PTHREAD_RWLOCK_INITIALIZER;  // prefers readers, which lets them nest
  std::atomic<pthread_t> _writer{0};
  int _depth = 0;  // locks that the writer holds, of both kinds
};
