#pragma once

#include "System/QORExport.h"

// The names of graphic attributes, for traces and dumps; null for a code that has none.
QOR_EXPORT const char* QORVisColorName(unsigned index);
QOR_EXPORT const char* QORVisLineTypeName(unsigned type);
QOR_EXPORT const char* QORVisRepTypeName(unsigned type);
QOR_EXPORT const char* QORVisSymbolName(unsigned symbol);
