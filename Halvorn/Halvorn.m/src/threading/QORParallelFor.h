#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

#include "System/QORExport.h"

// Calls `task` for each number below `count`, on all processors, in any order. Other work of the processors
// doesn't begin inside, as the caller may hold locks.
QOR_EXPORT void QORParallelFor(size_t count, const std::function<void(size_t)>& task);
QOR_EXPORT void QORParallelSort(std::span<uint64_t> numbers);
