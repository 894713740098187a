#pragma once

#include "System/QORExport.h"

// Value of an environment variable, possibly empty, or null when it is not defined. The text stays valid for
// the life of the process, whatever happens to the variable.
QOR_EXPORT const char* QORGetEnv(const char* name);

// 0 when the variable is defined. `value` receives a copy that the caller releases with free, or null.
QOR_EXPORT int QORGetEnvValue(const char* name, char** value = nullptr);
