/*
 * Reads DDS files into one shared buffer that is ordered by level, and can turn the images upside
 * down. `load` reads a file and hands it to `load_from_buffer`, which parses the headers, finds
 * the format in the tables, and then calls Describe, ReadTexels, OrderChannels and, if asked,
 * Flip. That order matters: ReadTexels needs the sizes and format that Describe has accepted, and
 * the last two work on the buffer that it fills. The work is done on a local image, so a failure
 * leaves the object empty.
 */
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <sys/stat.h>

#include "Engine/VKLTexture.h"
#include "System/QORFiles.h"

namespace VKL {
namespace {

using Flag = vDDSFlag;
// A 32-bit width or height is down to 1 at level 31, so a longer chain makes no sense.
constexpr unsigned maximumLevels = 32;

struct KnownFormat {
  uint32_t code;
  SUPPORTED_FORMAT::Type format;
};
// DXT2 and DXT4 differ from DXT3 and DXT5 only in colours premultiplied by alpha. Their blocks are
// laid out alike, so they share a format, and the difference isn't kept.
constexpr KnownFormat fourCCs[] = {{FourCC("DXT1"), SUPPORTED_FORMAT::DXT1},
                                   {FourCC("DXT2"), SUPPORTED_FORMAT::DXT3},
                                   {FourCC("DXT3"), SUPPORTED_FORMAT::DXT3},
                                   {FourCC("DXT4"), SUPPORTED_FORMAT::DXT5},
                                   {FourCC("DXT5"), SUPPORTED_FORMAT::DXT5},
                                   {FourCC("ATI1"), SUPPORTED_FORMAT::BC4_UNORM},
                                   {FourCC("BC4U"), SUPPORTED_FORMAT::BC4_UNORM},
                                   {FourCC("BC4S"), SUPPORTED_FORMAT::BC4_SNORM},
                                   {FourCC("ATI2"), SUPPORTED_FORMAT::BC5_UNORM},
                                   {FourCC("BC5U"), SUPPORTED_FORMAT::BC5_UNORM},
                                   {FourCC("BC5S"), SUPPORTED_FORMAT::BC5_SNORM},
                                   {CodeRGBA16F, SUPPORTED_FORMAT::RGBA16F},
                                   {CodeR32F, SUPPORTED_FORMAT::R32F},
                                   {CodeRGBA32F, SUPPORTED_FORMAT::RGBA32F}};
// Several codes may lead to one format, as 71 and 72 do to DXT1, while 98 and 99 stay apart.
constexpr KnownFormat dxgiFormats[] = {{2, SUPPORTED_FORMAT::RGBA32F},
                                       {DXGIRGB32F, SUPPORTED_FORMAT::RGB32F},
                                       {10, SUPPORTED_FORMAT::RGBA16F},
                                       {28, SUPPORTED_FORMAT::RGBA8},
                                       {29, SUPPORTED_FORMAT::RGBA8},
                                       {41, SUPPORTED_FORMAT::R32F},
                                       {61, SUPPORTED_FORMAT::L8},
                                       {71, SUPPORTED_FORMAT::DXT1},
                                       {72, SUPPORTED_FORMAT::DXT1},
                                       {74, SUPPORTED_FORMAT::DXT3},
                                       {75, SUPPORTED_FORMAT::DXT3},
                                       {77, SUPPORTED_FORMAT::DXT5},
                                       {78, SUPPORTED_FORMAT::DXT5},
                                       {80, SUPPORTED_FORMAT::BC4_UNORM},
                                       {81, SUPPORTED_FORMAT::BC4_SNORM},
                                       {83, SUPPORTED_FORMAT::BC5_UNORM},
                                       {84, SUPPORTED_FORMAT::BC5_SNORM},
                                       {DXGIBGRA8, SUPPORTED_FORMAT::BGRA8},
                                       {91, SUPPORTED_FORMAT::BGRA8},
                                       {95, SUPPORTED_FORMAT::BC6H_UFLOAT},
                                       {96, SUPPORTED_FORMAT::BC6H_SFLOAT},
                                       {98, SUPPORTED_FORMAT::BC7_UNORM},
                                       {99, SUPPORTED_FORMAT::BC7_UNORM_SRGB}};

template <size_t N>
SUPPORTED_FORMAT::Type Find(const KnownFormat (&known)[N], uint32_t code) {
  // A code that isn't in the table gives UnknownFormat, which Describe turns into a failed load.
  for (const KnownFormat& entry : known)
    if (entry.code == code) return entry.format;
  return SUPPORTED_FORMAT::UnknownFormat;
}

// The flags are tried in order: a FourCC wins, then luminance, then RGB with whole bytes as masks.
// Both channel orders of 24 bits become RGB8, because OrderChannels swaps the bytes later; with 32
// bits each order has its own format.
SUPPORTED_FORMAT::Type FormatOf(const vDDSPixelFormat& pixels) {
  if (pixels.flags & Flag::HasFourCC) return Find(fourCCs, pixels.fourCC);
  if (pixels.flags & Flag::IsLuminance)
    return pixels.rgbBitCount == 8 ? SUPPORTED_FORMAT::L8 : SUPPORTED_FORMAT::UnknownFormat;
  const bool redFirst = pixels.redMask == 0xFF && pixels.blueMask == 0xFF0000;
  const bool blueFirst = pixels.redMask == 0xFF0000 && pixels.blueMask == 0xFF;
  if (!(pixels.flags & Flag::IsRGB) || pixels.greenMask != 0xFF00 || !(redFirst || blueFirst))
    return SUPPORTED_FORMAT::UnknownFormat;
  if (pixels.rgbBitCount == 24) return SUPPORTED_FORMAT::RGB8;
  if (pixels.rgbBitCount != 32) return SUPPORTED_FORMAT::UnknownFormat;
  return redFirst ? SUPPORTED_FORMAT::RGBA8 : SUPPORTED_FORMAT::BGRA8;
}

vTextureFormat::Type EngineFormat(SUPPORTED_FORMAT::Type format) {
  // Indexed by the enum value, so the entries must keep the order of SUPPORTED_FORMAT. There is no
  // check of the range: UnknownFormat has to be rejected before, as Describe does.
  constexpr vTextureFormat::Type formats[] = {
      vTextureFormat::L8,      vTextureFormat::RGB8, vTextureFormat::RGBA8,   vTextureFormat::BGRA8,
      vTextureFormat::RGBA16F, vTextureFormat::R32F, vTextureFormat::RGB32F,  vTextureFormat::RGBA32F,
      vTextureFormat::DXT1,    vTextureFormat::DXT3, vTextureFormat::DXT5,    vTextureFormat::BC4,
      vTextureFormat::BC4,     vTextureFormat::BC5,  vTextureFormat::BC5,     vTextureFormat::BC6H,
      vTextureFormat::BC6H,    vTextureFormat::BC7,  vTextureFormat::BC7_SRGB};
  return formats[format];
}

// The parts of blocks: rows of two-bit colour indices, of four-bit alphas, of three-bit alpha indices.
void FlipColorIndices(uint8_t* rows, unsigned count) {
  // Four indices of two bits fill one byte, so a row is a byte.
  std::reverse(rows, rows + count);
}

void FlipAlphas(uint8_t* rows, unsigned count) {
  // A row is two bytes. With 4 rows, bytes 0 and 1 trade places with 6 and 7, then 2 and 3 with 4
  // and 5.
  for (unsigned i = 0; i < count / 2; ++i)
    std::swap_ranges(rows + 2 * i, rows + 2 * i + 2, rows + 2 * (count - 1 - i));
}

void FlipAlphaIndices(uint8_t* rows, unsigned count) {
  // A row is 4 * 3 = 12 bits and crosses byte borders, so all 48 bits are moved as one number.
  // With `count` 4, row 0 comes from bit 36; with 2, rows 0 and 1 trade places and rows 2 and 3
  // stay.
  uint64_t bits = 0, flipped = 0;
  std::memcpy(&bits, rows, 6);
  for (unsigned i = 0; i < 4; ++i) {
    const unsigned from = i < count ? count - 1 - i : i;
    flipped |= (bits >> 12 * from & 0xFFF) << 12 * i;
  }
  std::memcpy(rows, &flipped, 6);
}

// Only the indices move; the end points in front of them hold for the whole block. A colour part
// has 4 bytes of end points, an alpha part 2. In DXT3 and DXT5 the colour part begins at byte 8,
// hence 12 for its indices.
void FlipBlock(uint8_t* block, SUPPORTED_FORMAT::Type format, unsigned rows) {
  switch (format) {
    case SUPPORTED_FORMAT::DXT1:
      FlipColorIndices(block + 4, rows);
      break;
    case SUPPORTED_FORMAT::DXT3:
      FlipAlphas(block, rows);
      FlipColorIndices(block + 12, rows);
      break;
    case SUPPORTED_FORMAT::DXT5:
      FlipAlphaIndices(block + 2, rows);
      FlipColorIndices(block + 12, rows);
      break;
    case SUPPORTED_FORMAT::BC5_UNORM:
    case SUPPORTED_FORMAT::BC5_SNORM:
      // BC5 is two BC4 parts of 8 bytes. The second is done here, the first by falling through.
      FlipAlphaIndices(block + 10, rows);
      [[fallthrough]];
    case SUPPORTED_FORMAT::BC4_UNORM:
    case SUPPORTED_FORMAT::BC4_SNORM:
      FlipAlphaIndices(block + 2, rows);
      break;
    default:
      break;
  }
}

}  // namespace

bool vDDSImage::load(const char* fileName, bool flipped, bool option) {
  *this = {};
  const QORFileHolder file(QOROpenFile(fileName, "rb"));
  struct stat status;
  if (!file || fstat(fileno(file.get()), &status) != 0) return false;
  // Loaders try this reader first: leave other files unread.
  char magic[4];
  if (std::fread(magic, 1, 4, file.get()) != 4 || std::memcmp(magic, "DDS ", 4) != 0) return false;
  std::rewind(file.get());
  // The magic has been read, so the size is at least 4 for a regular file and the allocation isn't
  // empty.
  const auto size = static_cast<size_t>(status.st_size);
  const vSharedBytes bytes = AllocateSharedBytes(size);
  return bytes && std::fread(bytes.get(), 1, size, file.get()) == size &&
         load_from_buffer(bytes.get(), size, flipped, option);
}

bool vDDSImage::load_from_buffer(const void* bytes, size_t count, bool flipped, bool) {
  *this = {};
  const auto* at = static_cast<const uint8_t*>(bytes);
  // A null pointer counts as zero bytes, so the first read fails. The reader compares sizes before
  // it copies, and memcpy lets the records start at unaligned addresses.
  const uint8_t* const end = at + (bytes ? count : 0);
  const auto read = [&](void* record, size_t size) {
    if (static_cast<size_t>(end - at) < size) return false;
    std::memcpy(record, at, size);
    at += size;
    return true;
  };
  char magic[4];
  vDDSHeader header;
  // These values stand in when the file has no extended header: one layer, and no dimension or
  // cube flag.
  vDDSHeaderDX10 extension{0, 0, 0, 1, 0};
  if (!read(magic, 4) || std::memcmp(magic, "DDS ", 4) != 0 || !read(&header, sizeof header)) return false;
  const vDDSPixelFormat& pixels = header.pixelFormat;
  const bool isExtended = (pixels.flags & Flag::HasFourCC) && pixels.fourCC == CodeDX10;
  if (isExtended && !read(&extension, sizeof extension)) return false;

  vDDSImage image;
  image.m_format = isExtended ? Find(dxgiFormats, extension.dxgiFormat) : FormatOf(pixels);
  if (!image.Describe(header, extension) || !image.ReadTexels(at, end - at, header.depth)) return false;
  image.OrderChannels(pixels);
  if (flipped) image.Flip();
  *this = std::move(image);
  return true;
}

bool vDDSImage::Describe(const vDDSHeader& header, const vDDSHeaderDX10& extension) {
  m_width = header.width;
  m_height = header.height;
  m_levelCount = std::max(header.mipMapCount, 1u);
  m_volume = (header.caps2 & Flag::IsVolume) || extension.resourceDimension == Flag::DimensionVolume;
  m_cubemap = (header.caps2 & Flag::IsCubemap) || (extension.miscFlag & Flag::MiscCubemap);
  // The header's depth counts only for a volume. ReadTexels gets the raw value as well, since it
  // may be a number of layers.
  m_depth = m_volume ? std::max(header.depth, 1u) : 1;
  m_arraySize = std::max(extension.arraySize, 1u);
  const bool lacksFaces =
      (header.caps2 & Flag::IsCubemap) && (header.caps2 & Flag::AllFaces) != Flag::AllFaces;
  // A volume can be neither a cube map nor an array. A cube map announced in caps2 must have all
  // six faces, because texels are placed six images at a time.
  return header.size == sizeof header && m_format != SUPPORTED_FORMAT::UnknownFormat && m_width && m_height &&
         m_levelCount <= maximumLevels && !lacksFaces && !(m_volume && (m_cubemap || m_arraySize > 1));
}

unsigned vDDSImage::GetImageSize(unsigned level) const {
  return vTextureUtils::ComputeImageSizeInBytes(m_width, m_height, m_depth, level, EngineFormat(m_format));
}

// The file has image after image, each with all its levels; the buffer has level after level, each
// with all images. For a cube map of 2 x 2 RGBA8 texels with 2 levels, a chain is 16 + 4 = 20
// bytes, the buffer is 120, and level 1 starts at byte 96.
bool vDDSImage::ReadTexels(const uint8_t* source, size_t available, unsigned headerDepth) {
  uint64_t chainSize = 0;  // of one image with its levels
  for (unsigned level = 0; level < m_levelCount; ++level) {
    const unsigned size = GetImageSize(level);
    // This also keeps chainSize above 0 for the division below.
    if (!size) return false;
    chainSize += size;
  }
  // Six real layers of a cube map would need 6 * 6 = 36 chains; fewer show that the 6 meant faces.
  const uint64_t chainCount = available / chainSize;
  // Some writers count the faces of a cube map as layers.
  if (m_cubemap && m_arraySize == 6 && chainCount < 36) m_arraySize = 1;
  // Layers without an extended header: the depth is their count, and each level holds all of them.
  const bool layersInLevels = !m_volume && !m_cubemap && m_arraySize == 1 && headerDepth > 1 &&
                              chainCount == headerDepth && available % chainSize == 0;
  if (layersInLevels) m_arraySize = headerDepth;
  const uint64_t imageCount = GetImageCount();
  // From here on, imageCount * chainSize is at most `available`, so the product can't overflow and
  // a header can't demand more memory than the input has bytes. The 32-bit limit is for the cast
  // in Flip.
  if (imageCount > chainCount || imageCount > UINT32_MAX) return false;

  m_size = imageCount * chainSize;
  m_buffer = AllocateSharedBytes(m_size);
  if (!m_buffer) return false;
  if (layersInLevels) {
    std::memcpy(m_buffer.get(), source, m_size);
    return true;
  }
  for (uint64_t i = 0; i < imageCount; ++i) {
    // Faces change places only within their own cube: image 8 goes to 6 + CubeFaceOrder[2]. The
    // source is still read in sequence.
    const uint64_t place = m_cubemap ? i - i % 6 + CubeFaceOrder[i % 6] : i;
    uint8_t* levelTexels = m_buffer.get();
    for (unsigned level = 0; level < m_levelCount; ++level) {
      const size_t size = GetImageSize(level);
      std::memcpy(levelTexels + place * size, source, size);
      source += size;
      levelTexels += imageCount * size;
    }
  }
  return true;
}

void vDDSImage::OrderChannels(const vDDSPixelFormat& pixels) {
  // With a FourCC the masks and the bit count don't describe the texels.
  if (pixels.flags & Flag::HasFourCC) return;
  if (m_format == SUPPORTED_FORMAT::RGB8)
    convert_texture_pixel(m_buffer.get(), m_width, m_height, m_depth, m_size, pixels, 3);
  if (pixels.rgbBitCount != 32 || (pixels.flags & Flag::HasAlpha)) return;
  // Without the alpha flag the fourth byte has no defined content, so it is made opaque.
  for (size_t i = 3; i < m_size; i += 4) m_buffer[i] = 0xFF;
}

void vDDSImage::Flip() {
  // From this enum value on, texels stay as they were read, even when a flipped image was
  // requested.
  if (m_format >= SUPPORTED_FORMAT::BC6H_SFLOAT) return;
  uint8_t* levelTexels = m_buffer.get();
  for (unsigned level = 0; level < m_levelCount; ++level) {
    unsigned width, height, depth;
    vTextureUtils::ComputeImageSize(m_width, m_height, m_depth, level, &width, &height, &depth);
    const size_t size = GetImageCount() * GetImageSize(level);
    // All images of a level lie side by side, so they are passed as slices of one deep image: a
    // cube map with depth 1 has 6 slices.
    flip(levelTexels, width, height, depth * static_cast<unsigned>(GetImageCount()), size, m_format,
         m_format >= SUPPORTED_FORMAT::DXT1);
    levelTexels += size;
  }
}

// Exchanges whole rows in each slice, then, for blocks, the rows inside each block. Height 10
// makes (10 + 3) / 4 = 3 rows of blocks, of which the middle one stays in place. `size` must cover
// all `depth` slices, as the row size is derived from it.
void vDDSImage::flip(void* texels, unsigned, unsigned height, unsigned depth, size_t size,
                     SUPPORTED_FORMAT::Type format, bool compressed) {
  const size_t rowCount = compressed ? (height + 3) / 4 : height;
  if (!rowCount || !depth) return;
  const size_t imageSize = size / depth;
  const size_t rowSize = imageSize / rowCount;
  auto* image = static_cast<uint8_t*>(texels);
  for (unsigned slice = 0; slice < depth; ++slice, image += imageSize) {
    for (size_t row = 0; row < rowCount / 2; ++row)
      std::swap_ranges(image + row * rowSize, image + (row + 1) * rowSize,
                       image + (rowCount - 1 - row) * rowSize);
  }
  if (!compressed) return;
  const size_t blockSize = vTextureUtils::GetBytesPerBlock(EngineFormat(format));
  auto* const blocks = static_cast<uint8_t*>(texels);
  // An image lower than a block uses only the first rows of it: at height 2, two rows trade
  // places.
  for (size_t at = 0; at + blockSize <= size; at += blockSize)
    FlipBlock(blocks + at, format, std::min(height, 4u));
}

void vDDSImage::convert_texture_pixel(void* texels, unsigned, unsigned, unsigned, size_t size,
                                      const vDDSPixelFormat& pixels, unsigned bytesPerTexel) {
  // A blue mask of 0xFF means that blue is the first byte; otherwise red already is.
  if (pixels.blueMask != 0xFF || bytesPerTexel < 3) return;
  auto* const bytes = static_cast<uint8_t*>(texels);
  for (size_t at = 0; at + bytesPerTexel <= size; at += bytesPerTexel) std::swap(bytes[at], bytes[at + 2]);
}

}  // namespace VKL
