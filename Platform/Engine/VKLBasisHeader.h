#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "System/QORExport.h"

namespace VKL {

// What a Basis Universal or KTX2 file says about its images.
struct QOR_EXPORT vBasisHeader {
  static constexpr size_t kSignatureSize = 12;

  static bool HasSignature(std::span<const uint8_t> start);
  static bool HasSignature(const char* fileName);
  // None for a damaged file, one that is too large, and a KTX2 file with other content.
  static std::optional<vBasisHeader> Read(std::span<const uint8_t> file);

  unsigned GetWidth(unsigned level) const { return width >> level ? width >> level : 1; }
  unsigned GetHeight(unsigned level) const { return height >> level ? height >> level : 1; }

  unsigned width = 0, height = 0, levelCount = 0;
  unsigned sliceCount = 0;  // layers × faces, or the depth of a volume
  uint64_t texelCount = 0;  // of all that the file holds
  bool isKTX2 = false, isCubemap = false, isVolume = false;
  bool isFlipped = false;  // the bottom row comes first
};

}  // namespace VKL
