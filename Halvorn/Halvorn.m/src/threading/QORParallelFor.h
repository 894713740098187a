#pragma once

#include <cstddef>
#include <functional>

#include "System/QORExport.h"

// Calls `task` for each number below `count`, on all processors, in any order. Other work of the processors
// doesn't begin inside, as the caller may hold locks.
QOR_EXPORT void QORParallelFor(size_t count, const std::function<void(size_t)>& task);
