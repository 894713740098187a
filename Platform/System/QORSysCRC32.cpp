#include "System/QORSysCRC32.h"

#include <zlib.h>

uint32_t QORSysCRC32(const void* data, size_t size) {
  return data ? static_cast<uint32_t>(crc32_z(0, static_cast<const Bytef*>(data), size)) : 0;
}
