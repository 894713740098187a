#pragma once

#include <pthread.h>

#include "System/QORExport.h"

// Mutual exclusion between threads. The holder may lock it again, unless it was built otherwise.
// Constant-initialised and never destroyed: a global one serves constructors and destructors of other
// globals.
class QOR_EXPORT QORMutex {
 public:
  constexpr explicit QORMutex(int = 0, int reentrant = 1, int = 0) : _mutex(Unlocked(reentrant != 0)) {}
  QORMutex(const QORMutex&) = delete;
  QORMutex& operator=(const QORMutex&) = delete;

  // All answer 0 on success.
  int Lock() { return pthread_mutex_lock(&_mutex); }
  int TryLock() { return pthread_mutex_trylock(&_mutex); }
  int Unlock() { return pthread_mutex_unlock(&_mutex); }
  int LockF() { return Lock(); }
  int UnlockF() { return Unlock(); }

  // For std::lock_guard and its kin.
  void lock() { Lock(); }
  bool try_lock() { return TryLock() == 0; }
  void unlock() { Unlock(); }

 private:
  static constexpr pthread_mutex_t Unlocked(bool reentrant) {
    if (reentrant) return PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP;
    return PTHREAD_MUTEX_INITIALIZER;
  }

  pthread_mutex_t _mutex;
};

class QOR_EXPORT QORSmartMutex : public QORMutex {
 public:
  constexpr QORSmartMutex() = default;
};
