/*
 * Declares the exported function that returns the version string.
 */
#pragma once
#include "System/QORExport.h"
QOR_EXPORT const char* QORVisVersion();
