/*
 * Hands out draw numbers from one 64-bit mask under a lock: the lowest clear bit becomes the index
 * and the caller gets index plus one, while a count per number survives its release.
 */
#include "render/QORRepRenderDrawMgt.h"

#include <bit>
#include <mutex>

#include "System/QORMutex.h"

static constinit QORMutex mutex;
static constinit uint64_t taken = 0;  // bit 0 for the first
static constinit uint32_t uses[QORRepRenderDrawMgt::MaxDraws] = {};

unsigned QORRepRenderDrawMgt::PushDraw() {
  const std::lock_guard lock(mutex);
  const unsigned index = std::countr_one(taken);
  if (index >= MaxDraws) return 0;
  taken |= uint64_t{1} << index;
  ++uses[index];
  return index + 1;
}

void QORRepRenderDrawMgt::PopDraw(unsigned id) {
  const std::lock_guard lock(mutex);
  // An id of 0 wraps to the largest unsigned value and fails this test.
  if (id - 1 < MaxDraws) taken &= ~(uint64_t{1} << (id - 1));
}

int32_t QORRepRenderDrawMgt::IsUsedOddTimes(unsigned id) {
  const std::lock_guard lock(mutex);
  return id - 1 < MaxDraws ? static_cast<int32_t>(uses[id - 1]) : 0;
}
