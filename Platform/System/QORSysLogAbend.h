#pragma once

#include "System/QORExport.h"

// Records why an operation ended early, and returns.
QOR_EXPORT void QORSysLogAbend(const char* text);
