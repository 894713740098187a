#pragma once

#include <new>

#include "System/QORCheck.h"
#include "System/QORError.h"
#include "System/QORMemoryGuard.h"
#include "System/QORSysTypes.h"
#include "format/QORReadWriteQmv.h"

// Memory runs out in many ways. What the function answers, or QORQmvNoMemory.
template <class F>
int GuardMemory(F f) {
  const QORMemoryGuard guard;
  try {
    return f();
  } catch (const std::bad_alloc&) {
    return QORQmvNoMemory;
  } catch (const QORError_var&) {
    return QORQmvNoMemory;
  }
}

// The same for a function that answers an HRESULT: it fails then, with a report.
template <class F>
HRESULT FailWithoutMemory(const char* path, F f) {
  const int result = GuardMemory(f);
  if (result != QORQmvNoMemory) return result;
  CheckFailure__("A file needs more memory than there is", __FILE__, __LINE__, path);
  return E_FAIL;
}
