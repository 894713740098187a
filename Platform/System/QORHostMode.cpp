/*
 * Holds one process-wide flag in a relaxed atomic, which orders no other memory.
 */
#include "System/QORHostMode.h"

#include <atomic>

namespace {

constinit std::atomic<bool> a2x{false};

}  // namespace

bool isA2X() {
  return a2x.load(std::memory_order_relaxed);
}

void QORSetA2X(bool on) {
  a2x.store(on, std::memory_order_relaxed);
}
