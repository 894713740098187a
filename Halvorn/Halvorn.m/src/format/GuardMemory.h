#pragma once

#include <new>

#include "System/QORError.h"
#include "format/QORReadWriteQmv.h"

// Memory runs out in many ways. What the function answers, or QORQmvNoMemory.
template <class F>
int GuardMemory(F f) {
  try {
    return f();
  } catch (const std::bad_alloc&) {
    return QORQmvNoMemory;
  } catch (const QORError_var&) {
    return QORQmvNoMemory;
  }
}
