#include "System/QORMemoryGuard.h"

#include <new>
#include <utility>

static constinit thread_local bool isGuarded = false;

QORMemoryGuard::QORMemoryGuard() : _wasGuarded(std::exchange(isGuarded, true)) {}

QORMemoryGuard::~QORMemoryGuard() {
  isGuarded = _wasGuarded;
}

std::nullptr_t QORMemoryGuard::NoMemory() {
  return isGuarded ? throw std::bad_alloc() : nullptr;
}

void* QORMemoryGuard::Allocate(size_t size) {
  void* const block = ::operator new(size, std::nothrow);
  return block ? block : NoMemory();
}
