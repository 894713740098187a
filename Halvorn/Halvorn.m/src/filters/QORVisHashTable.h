#pragma once

#include "System/QORExport.h"

// Hash and comparison of pointers by their address, for tables of the caller. Compare is non-zero for equal
// ones.
QOR_EXPORT unsigned int QORVisHashIt(void* key);
QOR_EXPORT int QORVisHashCompare(void* stored, void* wanted);
