#pragma once

#include <mutex>

#include "System/QORMutex.h"

// While it lives, no rep gets or loses a parent. Each frame hangs its scene into a bag of its own for a
// while; so whoever looks above a rep that several windows may show holds it.
class QOR_EXPORT QORParentsLock {
 public:
  QORParentsLock();

 private:
  const std::lock_guard<QORMutex> _lock;
};
