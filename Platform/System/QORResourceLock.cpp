#include "System/QORResourceLock.h"

void QORResourceLock::ReadLock() {
  if (IsWriter()) {
    ++_depth;
  } else {
    pthread_rwlock_rdlock(&_lock);
  }
}

void QORResourceLock::ReadUnlock() {
  Release();
}

void QORResourceLock::WriteLock() {
  if (!IsWriter()) {
    pthread_rwlock_wrlock(&_lock);
    _writer.store(pthread_self(), std::memory_order_relaxed);
  }
  ++_depth;
}

void QORResourceLock::WriteUnlock() {
  Release();
}

// Only the writer itself can find its own identity here, so no stronger order is needed.
bool QORResourceLock::IsWriter() const {
  return _writer.load(std::memory_order_relaxed) == pthread_self();
}

void QORResourceLock::Release() {
  if (IsWriter()) {
    if (--_depth > 0) return;
    _writer.store(0, std::memory_order_relaxed);
  }
  pthread_rwlock_unlock(&_lock);
}
