#pragma once

#include <cstddef>
#include <cstdint>

#include "System/QORExport.h"

// The common CRC-32, as composite streams hold it; 0 for no bytes.
QOR_EXPORT uint32_t QORSysCRC32(const void* data, size_t size);
