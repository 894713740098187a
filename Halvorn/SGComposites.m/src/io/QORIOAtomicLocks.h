#pragma once

#include <mutex>
#include <shared_mutex>

#include "System/QORMutex.h"
#include "System/QORResourceLock.h"

// Guards that hold a lock as long as they live.
using QORIOAtomicStackLock = std::lock_guard<QORMutex>;
using QORIOAtomicStackReadLock = std::shared_lock<QORResourceLock>;
using QORIOAtomicStackWriteLock = std::lock_guard<QORResourceLock>;

// A mutex that its holder can't lock again.
class QORIOAtomicNotReentrantLock : public QORMutex {
 public:
  constexpr explicit QORIOAtomicNotReentrantLock(int first = 0, int last = 0) : QORMutex(first, 0, last) {}
  constexpr bool IsCreated() const { return true; }
};
