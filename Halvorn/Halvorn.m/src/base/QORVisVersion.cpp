/*
 * Returns the version as a string literal, which callers must not free.
 */
#include "base/QORVisVersion.h"
const char* QORVisVersion() { return "0.1.0"; }
