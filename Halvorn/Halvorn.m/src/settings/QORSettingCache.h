#pragma once

#include <atomic>

#include "System/QORReportsAfterLock.h"

// Base of a class T that keeps settings for all drawing threads. There is one T, made when it is first asked
// for and never destroyed. What is reported meanwhile, such as a damaged file, follows then: a sink may ask,
// too.
template <class T>
class QORSettingCache {
 public:
  [[gnu::always_inline]] static T& Get() {
    T* const made = _made.load(std::memory_order_acquire);
    return made ? *made : Make();
  }

 private:
  [[gnu::cold]] static T& Make() {
    const QORReportsAfterLock reports;
    static T& only = *new T;
    _made.store(&only, std::memory_order_release);
    return only;
  }

  static constinit inline std::atomic<T*> _made{nullptr};
};
