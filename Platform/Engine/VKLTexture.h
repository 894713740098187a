#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "System/QORExport.h"

// Sizes of texture images, and readers of texture files.
namespace VKL {

// What compressed-texture files are transcoded to.
enum EUsageFormat : int {
  eUsageNone = 0,       // RGBA8
  eUsageRGB = 1,        // DXT1
  eUsageRGBA = 2,       // DXT5
  eUsageRGBHQ = 3,      // DXT5
  eUsageNormalMap = 4,  // BC5
  eUsageGrayscale = 5   // BC4
};

// The engine's texel formats. Further uncompressed formats are known by their numbers only, see
// vTextureUtils::GetBytesPerTexel.
struct vTextureFormat {
  enum Type : int {
    Undefined = 0,
    L8 = 2,
    LA8 = 3,
    RGB8 = 4,
    RGBA8 = 5,
    BGR8 = 6,
    BGRA8 = 7,
    R16F = 21,
    RGBA16F = 23,
    R32F = 30,
    RGB32F = 32,
    RGBA32F = 33,
    Depth16 = 46,
    Depth24 = 47,
    Depth24Stencil8 = 48,
    Depth32F = 49,
    Depth32FStencil8 = 50,
    DXT1 = 52,
    DXT3 = 54,
    DXT5 = 56,
    BC4 = 57,
    BC5 = 59,
    BC6H = 62,
    BC7 = 63,
    BC7_SRGB = 64
  };
};

// Formats that DDS files hold.
struct SUPPORTED_FORMAT {
  enum Type : int {
    UnknownFormat = -1,
    L8 = 0,
    RGB8 = 1,
    RGBA8 = 2,
    BGRA8 = 3,
    RGBA16F = 4,
    R32F = 5,
    RGB32F = 6,
    RGBA32F = 7,
    DXT1 = 8,
    DXT3 = 9,
    DXT5 = 10,
    BC4_UNORM = 11,
    BC4_SNORM = 12,
    BC5_UNORM = 13,
    BC5_SNORM = 14,
    BC6H_SFLOAT = 15,
    BC6H_UFLOAT = 16,
    BC7_UNORM = 17,
    BC7_UNORM_SRGB = 18
  };
};

// Level n of an image halves each dimension n times, down to 1. Volumes halve their depth as well; for layers
// pass a depth of 1 and multiply.
struct QOR_EXPORT vTextureUtils {
  static void ComputeImageSize(unsigned width, unsigned height, unsigned depth, unsigned level,
                               unsigned* levelWidth, unsigned* levelHeight, unsigned* levelDepth);
  // 0 for a format without size, and for images of 4 GiB and more.
  static unsigned ComputeImageSizeInBytes(unsigned width, unsigned height, unsigned depth, unsigned level,
                                          vTextureFormat::Type);
  static unsigned ComputeMipSizeInBytes(unsigned width, unsigned height, unsigned depth, unsigned level,
                                        vTextureFormat::Type format) {
    return ComputeImageSizeInBytes(width, height, depth, level, format);
  }
  // 0 for compressed formats.
  static unsigned GetBytesPerTexel(vTextureFormat::Type);
  // Bytes of a block of 4 by 4 texels, 0 for other formats.
  static unsigned GetBytesPerBlock(vTextureFormat::Type);
};

// Texels and file contents that several objects share; 16-byte aligned.
using vSharedBytes = std::shared_ptr<uint8_t[]>;
// Not cleared; null when there is no memory.
QOR_EXPORT vSharedBytes AllocateSharedBytes(size_t size);

// The records of a DDS file behind its first four bytes "DDS ". Little-endian.
struct vDDSPixelFormat {
  uint32_t size, flags, fourCC, rgbBitCount, redMask, greenMask, blueMask, alphaMask;
};
struct vDDSHeader {
  uint32_t size, flags, height, width, pitchOrLinearSize, depth, mipMapCount, reserved1[11];
  vDDSPixelFormat pixelFormat;
  uint32_t caps, caps2, caps3, caps4, reserved2;
};
struct vDDSHeaderDX10 {
  uint32_t dxgiFormat, resourceDimension, miscFlag, arraySize, miscFlags2;
};
static_assert(sizeof(vDDSHeader) == 124 && sizeof(vDDSHeaderDX10) == 20);

constexpr uint32_t FourCC(const char (&text)[5]) {
  return uint32_t{static_cast<uint8_t>(text[0])} | uint32_t{static_cast<uint8_t>(text[1])} << 8 |
         uint32_t{static_cast<uint8_t>(text[2])} << 16 | uint32_t{static_cast<uint8_t>(text[3])} << 24;
}

// What stands in their fields.
struct vDDSFlag {
  // flags
  static constexpr uint32_t Always = 0x1007, HasPitch = 0x8, HasLevels = 0x20000, HasLinearSize = 0x80000,
                            HasDepth = 0x800000;
  // pixelFormat.flags
  static constexpr uint32_t HasAlpha = 0x1, HasFourCC = 0x4, IsRGB = 0x40, IsLuminance = 0x20000;
  // caps and caps2
  static constexpr uint32_t IsComplex = 0x8, IsTexture = 0x1000, HasMipMaps = 0x400000;
  static constexpr uint32_t IsCubemap = 0x200, FirstFace = 0x400, AllFaces = 0xFC00, IsVolume = 0x200000;
  // resourceDimension and miscFlag
  static constexpr uint32_t DimensionPicture = 3, DimensionVolume = 4, MiscCubemap = 4;
};
// Formats that are known by a number.
enum vDDSFourCC : uint32_t {
  CodeRGBA16F = 113,
  CodeR32F = 114,
  CodeRGBA32F = 116,
  CodeDX10 = FourCC("DX10")
};
enum vDXGIFormat : uint32_t { DXGIRGB32F = 6, DXGIBGRA8 = 87 };

// Textures hold the faces of a cube map in this order: that of the file with two exchanged.
inline constexpr unsigned CubeFaceOrder[6] = {0, 1, 3, 2, 4, 5};

// A DDS file in the layout of textures: level after level; in a level its images, layer after layer, the six
// faces of a cube map in their order. With `flip` the bottom row comes first,
// but for the formats BC6H and BC7, which cannot be flipped.
class QOR_EXPORT vDDSImage {
 public:
  // False, and no image, for whatever is not a sound DDS file of a known format.
  bool load(const char* fileName, bool flip = true, bool = false);
  bool load_from_buffer(const void* bytes, size_t count, bool flip = true, bool = false);

  const vSharedBytes& get_buffer() const { return m_buffer; }
  size_t get_size() const { return m_size; }
  unsigned get_width() const { return m_width; }
  unsigned get_height() const { return m_height; }
  unsigned get_depth() const { return m_depth; }             // 1 unless it is a volume
  unsigned get_array_size() const { return m_arraySize; }    // layers; a cube map is one layer
  unsigned get_num_mipmaps() const { return m_levelCount; }  // with the first level
  bool is_cubemap() const { return m_cubemap; }
  bool is_volume() const { return m_volume; }
  SUPPORTED_FORMAT::Type get_format() const { return m_format; }

  // Turns `depth` images of this size upside down, in place. The rows of compressed images taller than a
  // block whose height is no multiple of 4 stay together with their padding.
  static void flip(void* texels, unsigned width, unsigned height, unsigned depth, size_t size,
                   SUPPORTED_FORMAT::Type, bool compressed);
  // Exchanges red and blue, in place, when the pixel format has blue in the lowest byte.
  static void convert_texture_pixel(void* texels, unsigned width, unsigned height, unsigned depth,
                                    size_t size, const vDDSPixelFormat&, unsigned bytesPerTexel);

 private:
  bool Describe(const vDDSHeader&, const vDDSHeaderDX10&);
  bool ReadTexels(const uint8_t* source, size_t available, unsigned headerDepth);
  void OrderChannels(const vDDSPixelFormat&);
  void Flip();
  // Bytes of an image of this level, with all its slices.
  unsigned GetImageSize(unsigned level) const;
  uint64_t GetImageCount() const { return uint64_t{m_arraySize} * (m_cubemap ? 6 : 1); }

  vSharedBytes m_buffer;
  size_t m_size = 0;
  unsigned m_width = 0;
  unsigned m_height = 0;
  unsigned m_depth = 0;
  unsigned m_arraySize = 0;
  unsigned m_levelCount = 0;
  SUPPORTED_FORMAT::Type m_format = SUPPORTED_FORMAT::UnknownFormat;
  bool m_cubemap = false;
  bool m_volume = false;
};

class vBasisImage;

}  // namespace VKL
