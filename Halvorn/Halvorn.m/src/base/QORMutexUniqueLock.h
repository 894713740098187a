#pragma once

#include "System/QORMutex.h"

// Scope that may hold a mutex: nothing is locked until Lock, and what is locked then is unlocked at the end.
class QORMutexUniqueLock {
 public:
  explicit QORMutexUniqueLock(QORMutex& mutex) : _mutex(mutex) {}
  QORMutexUniqueLock(const QORMutexUniqueLock&) = delete;
  QORMutexUniqueLock& operator=(const QORMutexUniqueLock&) = delete;
  ~QORMutexUniqueLock() { Unlock(); }

  void Lock() {
    _mutex.Lock();
    _held = true;
  }
  void Unlock() {
    if (_held) _mutex.Unlock();
    _held = false;
  }

 private:
  QORMutex& _mutex;
  bool _held = false;
};
