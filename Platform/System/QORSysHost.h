#pragma once

#include "System/QORSysTypes.h"

// What the process uses: the second value is its resident memory in KiB, the others are 0.
QOR_EXPORT HRESULT QORGetMemoryInfo(uint64_t& a, uint64_t& resident, uint64_t& c, uint64_t& d, uint64_t& e,
                                    uint64_t& f, int& g);
// What the machine has, in bytes.
QOR_EXPORT HRESULT QORGetPhysicalMemory(uint64_t& total, uint64_t& available);
// The 8-bit code page that goes with the user's language; 1252 for western ones.
QOR_EXPORT int QORGetSystemCodePage();
