#pragma once

#include <cstdint>

#include "System/QORExport.h"

// As CheckFailure__, but the process hears of each text and detail only once.
QOR_EXPORT void QORReportOnce(const char* text, const char* sourceFile, int32_t line, const char* detail);
