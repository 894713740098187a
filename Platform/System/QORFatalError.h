#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Reports a broken invariant on standard error and ends the process.
[[noreturn]] [[gnu::cold]] QOR_EXPORT void QORFatalError(const char* message, const char* detail,
                                                         const char* sourceFile, int32_t line);

// Active in every build type.
#define QORAssertFatal(expression) \
  (static_cast<bool>(expression)   \
       ? void()                    \
       : QORFatalError("AssertionFailed:" #expression, nullptr, __FILE__, __LINE__))
