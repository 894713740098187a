#pragma once

#include <cstddef>

#include "System/QORSysTypes.h"

// Where memory runs out, a host is answered null. A thread that opens or saves a file, or draws a frame,
// holds a guard: there std::bad_alloc is thrown instead, as the file or the frame would lack something
// otherwise.
class QOR_EXPORT QORMemoryGuard {
 public:
  // Who helps another thread holds what that one does.
  explicit QORMemoryGuard(bool guards = true);
  QORMemoryGuard(const QORMemoryGuard&) = delete;
  QORMemoryGuard& operator=(const QORMemoryGuard&) = delete;
  ~QORMemoryGuard();

  static bool IsHeld();
  // What a function answers that has found no memory.
  static std::nullptr_t NoMemory();
  // For `::operator delete`.
  static void* Allocate(size_t size);

 private:
  const bool _wasGuarded;
};
