/*
 * Keeps a flag for each thread that decides whether a failed allocation throws std::bad_alloc or
 * gives null.
 */
#include "System/QORMemoryGuard.h"

#include <new>
#include <utility>

static constinit thread_local bool isGuarded = false;

QORMemoryGuard::QORMemoryGuard(bool guards) : _wasGuarded(std::exchange(isGuarded, guards)) {}

QORMemoryGuard::~QORMemoryGuard() {
  // Back to the earlier value, not to false, so that guards can nest.
  isGuarded = _wasGuarded;
}

bool QORMemoryGuard::IsHeld() {
  return isGuarded;
}

std::nullptr_t QORMemoryGuard::NoMemory() {
  return isGuarded ? throw std::bad_alloc() : nullptr;
}

void* QORMemoryGuard::Allocate(size_t size) {
  void* const block = ::operator new(size, std::nothrow);
  return block ? block : NoMemory();
}
