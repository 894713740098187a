/*
 * Works out how large the levels of a texture are and allocates shared memory for texels. The size
 * in bytes comes from the level's dimensions, counted in 4x4 blocks if the format has a block size
 * and in texels if not. A result of 0 means an unlisted format, a dimension of 0 in blocks or
 * texels, or a size too large for unsigned.
 */
#include "Engine/VKLTexture.h"

#include <algorithm>
#include <cstdlib>

#include "System/QORLargePages.h"
#include "System/QORMemoryGuard.h"

namespace VKL {

void vTextureUtils::ComputeImageSize(unsigned width, unsigned height, unsigned depth, unsigned level,
                                     unsigned* levelWidth, unsigned* levelHeight, unsigned* levelDepth) {
  // Shifting a 32-bit value by 32 or more is undefined, hence the test. No dimension drops below
  // 1: a size of 5 gives 5, 2, 1, 1 for levels 0 to 3.
  const auto halve = [level](unsigned size) { return level < 32 ? std::max(1u, size >> level) : 1u; };
  *levelWidth = halve(width);
  *levelHeight = halve(height);
  *levelDepth = halve(depth);
}

unsigned vTextureUtils::ComputeImageSizeInBytes(unsigned width, unsigned height, unsigned depth,
                                                unsigned level, vTextureFormat::Type format) {
  ComputeImageSize(width, height, depth, level, &width, &height, &depth);
  unsigned bytes = GetBytesPerTexel(format);
  if (const unsigned block = GetBytesPerBlock(format)) {
    // Rounds up without adding 3 first, which could overflow. An image of 5 by 5 texels takes 2 by
    // 2 blocks, so 32 bytes at 8 per block.
    width = width / 4 + (width % 4 != 0);
    height = height / 4 + (height % 4 != 0);
    bytes = block;
  }
  unsigned size;
  // Stops at the first product that overflows, so a wrapped value is never multiplied further or
  // returned.
  const bool tooLarge = __builtin_mul_overflow(width, height, &size) ||
                        __builtin_mul_overflow(size, depth, &size) ||
                        __builtin_mul_overflow(size, bytes, &size);
  return tooLarge ? 0 : size;
}

unsigned vTextureUtils::GetBytesPerTexel(vTextureFormat::Type format) {
  // Switches on the number because some cases have no named format here.
  switch (static_cast<int>(format)) {
    case vTextureFormat::L8:
      return 1;
    case vTextureFormat::LA8:
    case vTextureFormat::R16F:
    case vTextureFormat::Depth16:
      return 2;
    case vTextureFormat::RGB8:
    case vTextureFormat::BGR8:
      return 3;
    case vTextureFormat::RGBA8:
    case vTextureFormat::BGRA8:
    case 10:
    case 14:
    case vTextureFormat::R32F:
    case 42:
    case 43:
    case vTextureFormat::Depth24:
    case vTextureFormat::Depth24Stencil8:
    case vTextureFormat::Depth32F:
      return 4;
    case 17:
    case 20:
    case vTextureFormat::RGBA16F:
    case 26:
    case 29:
    case vTextureFormat::Depth32FStencil8:
      return 8;
    case vTextureFormat::RGB32F:
      return 12;
    case vTextureFormat::RGBA32F:
    case 37:
    case 41:
      return 16;
    default:
      return 0;
  }
}

unsigned vTextureUtils::GetBytesPerBlock(vTextureFormat::Type format) {
  switch (format) {
    case vTextureFormat::DXT1:
    case vTextureFormat::BC4:
      return 8;
    case vTextureFormat::DXT3:
    case vTextureFormat::DXT5:
    case vTextureFormat::BC5:
    case vTextureFormat::BC6H:
    case vTextureFormat::BC7:
    case vTextureFormat::BC7_SRGB:
      return 16;
    default:
      return 0;
  }
}

vSharedBytes AllocateSharedBytes(size_t size) {
  void* const block = QORAllocateLargeBlock(size);
  // The last owner passes the block to std::free, so the allocator must return memory that
  // std::free accepts.
  return block ? vSharedBytes(static_cast<uint8_t*>(block), std::free) : QORMemoryGuard::NoMemory();
}

}  // namespace VKL
