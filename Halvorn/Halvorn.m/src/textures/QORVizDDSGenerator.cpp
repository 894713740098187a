/*
 * Turns a texture into the bytes of a DDS file, written to a stream or to a block of memory.
 * AnalyseTexture picks the format, fills the header and lists the images in file order while it
 * adds up their bytes; GetSize and Write need its success first. Write then sends the records and
 * encodes one image after another into a shared buffer. The generator keeps plain pointers to the
 * images, so the texture must stay alive and unchanged until the writing is done.
 */
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <vector>

#include "Engine/VKLTexture.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORMemoryGuard.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizDDS.h"
#include "textures/QORVizFileExtension.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORVizVolumeTexture.h"

namespace {

using Flag = VKL::vDDSFlag;

// Pairs an image format with its record in the header. An entry has an extended code exactly when
// its pixel code is CodeDX10, since the interpreter reads the second record on seeing that code.
struct FileFormat {
  QORPixelImageFormat format;
  VKL::vDDSPixelFormat pixels;
  uint32_t extendedCode;  // 0 for none
};
constexpr uint32_t ByCode = Flag::HasFourCC, ByCodeWithAlpha = Flag::HasFourCC | Flag::HasAlpha;
// Masks of a texel read as a little-endian number: blue in the lowest bits is the first byte in
// the file, which is why Encode swaps red and blue.
constexpr uint32_t Blue = 0xFF, Green = 0xFF00, Red = 0xFF0000, Alpha = 0xFF000000;
constexpr FileFormat formats[] = {
    {L, {32, Flag::IsLuminance, 0, 8, 0xFF, 0, 0, 0}, 0},
    {LA, {32, Flag::IsLuminance | Flag::HasAlpha, 0, 16, 0xFF, 0, 0, 0xFF00}, 0},
    {RGB, {32, Flag::IsRGB, 0, 24, Red, Green, Blue, 0}, 0},
    {RGBA, {32, Flag::IsRGB | Flag::HasAlpha, 0, 32, Red, Green, Blue, Alpha}, 0},
    {RGB_S3TC_DXT1, {32, ByCode, VKL::FourCC("DXT1"), 0, 0, 0, 0, 0}, 0},
    {RGBA_S3TC_DXT1, {32, ByCodeWithAlpha, VKL::FourCC("DXT1"), 0, 0, 0, 0, 0}, 0},
    {RGBA_S3TC_DXT3, {32, ByCodeWithAlpha, VKL::FourCC("DXT3"), 0, 0, 0, 0, 0}, 0},
    {RGBA_S3TC_DXT5, {32, ByCodeWithAlpha, VKL::FourCC("DXT5"), 0, 0, 0, 0, 0}, 0},
    {RGB_f, {32, ByCode, VKL::CodeDX10, 96, 0, 0, 0, 0}, VKL::DXGIRGB32F},
    {RGBA_f, {32, ByCode, VKL::CodeRGBA32F, 128, 0, 0, 0, 0}, 0},
    {B8G8R8A8, {32, ByCode, VKL::CodeDX10, 32, 0, 0, 0, 0}, VKL::DXGIBGRA8},
    {R_f, {32, ByCode, VKL::CodeR32F, 32, 0, 0, 0, 0}, 0},
};

// Describes a texture as a file: the records, and the images in their order. Nothing is written before all of
// it has proved to be there.
class QORVizDDSGenerator {
 public:
  // False for textures that are incomplete or of a format without place in such files.
  bool AnalyseTexture(const QORPixelImage& texture);

  // Counts the bytes that Write will hand over. A plain RGBA texture of 4 x 4 gives 4 + 124 + 64 =
  // 192.
  uint64_t GetSize() const {
    return 4 + sizeof m_header + (IsExtended() ? sizeof m_extension : 0) + m_dataSize;
  }
  // The target takes blocks of bytes one after the other: bool(const void*, size_t).
  template <class Target>
  bool Write(Target write) const;

 private:
  bool IsExtended() const { return m_format->extendedCode != 0; }
  bool ListImages(const QORPixelImage& texture);
  bool Add(const QORPixelImage* image, unsigned level = 0);
  template <class Group>
  bool AddLevels(const Group* group);
  // False when the image has no pixels, or blocks that cannot be turned.
  static bool Encode(const QORPixelImage& image, std::vector<unsigned char>& bytes);

  const FileFormat* m_format = nullptr;
  VKL::vDDSHeader m_header{};
  VKL::vDDSHeaderDX10 m_extension{};
  std::vector<const QORPixelImage*> m_images;
  uint64_t m_dataSize = 0;
};

bool QORVizDDSGenerator::AnalyseTexture(const QORPixelImage& texture) {
  const QORPixelImageFormat format = texture.GetFormat();
  m_format = std::find_if(std::begin(formats), std::end(formats),
                          [format](const FileFormat& entry) { return entry.format == format; });
  int width, height;
  texture.GetSize(width, height);
  const size_t size = QORPixelImage::GetByteCount(width, height, format);
  // Has to come before the lines below, which follow the table entry and divide by the height.
  if (m_format == std::end(formats) || size == 0) return false;

  m_header.size = sizeof m_header;
  m_header.flags = Flag::Always;
  m_header.height = height;
  m_header.width = width;
  m_header.pixelFormat = m_format->pixels;
  m_header.caps = Flag::IsTexture;
  // Leans on the order of the enumeration: byte formats up to RGBA store the length of a row, 15
  // for five RGB texels, and block formats the size of the whole first image. The others store
  // neither, and the interpreter then takes rows without padding.
  if (format <= RGBA) {
    m_header.flags |= Flag::HasPitch;
    m_header.pitchOrLinearSize = static_cast<uint32_t>(size / height);
  } else if (format <= RGBA_S3TC_DXT5) {
    m_header.flags |= Flag::HasLinearSize;
    m_header.pitchOrLinearSize = static_cast<uint32_t>(size);
  }
  // Needs the width and height set above, because Add compares each image with them, and supplies
  // the level count, depth and cube bits read below.
  if (!ListImages(texture)) return false;
  if (m_header.mipMapCount > 0) {
    m_header.flags |= Flag::HasLevels;
    m_header.caps |= Flag::HasMipMaps;
  }
  if (m_header.depth > 0) m_header.flags |= Flag::HasDepth;
  m_extension = {m_format->extendedCode, m_header.depth > 0 ? Flag::DimensionVolume : Flag::DimensionPicture,
                 m_header.caps2 & Flag::IsCubemap ? Flag::MiscCubemap : 0, 1, 0};
  return true;
}

// Walks the images in the order of the file: a cube map goes face by face with all levels of each,
// a volume level by level with all slices of each. An image that is no QORTexturePixelImage counts
// as a plain picture.
bool QORVizDDSGenerator::ListImages(const QORPixelImage& texture) {
  const auto* const textureImage = QORSysDynamicCast<QORTexturePixelImage>(&texture);
  const QORTexturePixelImageType type = textureImage ? textureImage->GetTextureType() : QORPlainTexture;
  if (type == QORPlainTexture) return Add(&texture);
  m_header.caps |= Flag::IsComplex;

  if (type == QORTextureWithMipMap) {
    const auto* const levels = static_cast<const QORVizTextureWithMipMap*>(textureImage);
    m_header.mipMapCount = levels->GetMipMapCount();
    return AddLevels(levels);
  }
  if (type == QORCubicEnvMap || type == QORCubicEnvMapWithMipMap) {
    m_header.caps2 = Flag::IsCubemap | Flag::AllFaces;
    for (int i = 0; i < 6; ++i) {
      const auto orientation = static_cast<QORViz_CubeMap>(i);
      if (type == QORCubicEnvMap) {
        if (!Add(static_cast<const QORVizCubicEnvMap*>(textureImage)->GetFace(orientation))) return false;
        continue;
      }
      const auto* const cube = static_cast<const QORVizCubicEnvMapWithMipMap*>(textureImage);
      // Comes from the first face in the list; AddLevels holds each face to this count, so a cube
      // with uneven faces is refused.
      m_header.mipMapCount = cube->GetMipMapCount();
      if (!AddLevels(cube->GetFace(orientation))) return false;
    }
    return true;
  }

  const auto* const volume = static_cast<const QORVizVolumeTexture*>(textureImage);
  m_header.caps2 = Flag::IsVolume;
  m_header.depth = volume->GetSliceCount();
  if (type == QORVolumeTexture) {
    for (unsigned i = 1; i <= m_header.depth; ++i)
      if (!Add(volume->GetSlice(i))) return false;
    return m_header.depth > 0;
  }
  const auto* const levels = static_cast<const QORVizVolumeTextureWithMipMap*>(volume);
  const unsigned count = m_header.mipMapCount = levels->GetMipMapCount();
  for (unsigned i = 1; i <= m_header.depth; ++i) {
    const unsigned expected = QORVizVolumeTextureWithMipMap::GetMipMapCount(i, m_header.depth, count);
    if (levels->GetSlice(i)->GetMipMapCount() != expected) return false;
  }
  // The depth halves with the level but stays at least 1: four slices with three levels give 4 + 2
  // + 1 = 7 images. The shift is held to 31, as 32 or more is undefined for 32 bits.
  for (unsigned level = 0; level < count; ++level)
    for (unsigned i = 1; i <= std::max(m_header.depth >> std::min(level, 31u), 1u); ++i)
      if (!Add(levels->GetSlice(i)->GetMipMap(level + 1), level)) return false;
  return count > 0;
}

template <class Group>
bool QORVizDDSGenerator::AddLevels(const Group* group) {
  const unsigned count = m_header.mipMapCount;
  if (!group || count == 0 || group->GetMipMapCount() != count) return false;
  for (unsigned level = 0; level < count; ++level)
    if (!Add(group->GetMipMap(level + 1), level)) return false;
  return true;
}

// Accepts an image only in the format of the texture and in the exact size of its level, measured
// from the first one. The bytes counted here are those that Encode produces, which keeps GetSize
// true.
bool QORVizDDSGenerator::Add(const QORPixelImage* image, unsigned level) {
  if (!image || image->GetFormat() != m_format->format) return false;
  unsigned levelWidth, levelHeight, depth;
  VKL::vTextureUtils::ComputeImageSize(m_header.width, m_header.height, 1, level, &levelWidth, &levelHeight,
                                       &depth);
  int width, height;
  image->GetSize(width, height);
  if (static_cast<unsigned>(width) != levelWidth || static_cast<unsigned>(height) != levelHeight)
    return false;
  m_images.push_back(image);
  m_dataSize += QORPixelImage::GetByteCount(width, height, m_format->format);
  return true;
}

// Stops at the first failure, when the target may hold part of a file already; neither caller then
// hands that part on.
template <class Target>
bool QORVizDDSGenerator::Write(Target write) const {
  if (!write("DDS ", 4) || !write(&m_header, sizeof m_header)) return false;
  if (IsExtended() && !write(&m_extension, sizeof m_extension)) return false;
  std::vector<unsigned char> bytes;
  return std::all_of(m_images.begin(), m_images.end(), [&](const QORPixelImage* image) {
    return Encode(*image, bytes) && write(bytes.data(), bytes.size());
  });
}

// Files begin with the top row and have blue before red.
bool QORVizDDSGenerator::Encode(const QORPixelImage& image, std::vector<unsigned char>& bytes) {
  int width, height;
  image.GetSize(width, height);
  const QORPixelImageFormat format = image.GetFormat();
  bytes.resize(QORPixelImage::GetByteCount(width, height, format));
  const void* pixels = image.GetPixelsToRead();
  // An image that changes has the pixels to be shown behind this operation only.
  if (!pixels) pixels = const_cast<QORPixelImage&>(image).GetFloatingPixelsToModify();
  if (!pixels) return false;

  if (format >= RGB_S3TC_DXT1 && format <= RGBA_S3TC_DXT5) {
    // A progression other than 0 stands for top row first, as ReadPixels sets it, so these blocks
    // fit the file already.
    if (image.GetDXTnLineProgression() != 0) {
      std::memcpy(bytes.data(), pixels, bytes.size());
      return true;
    }
    // The blocks are turned in a copy, so that the caller's texture keeps its own order.
    const QORHolder<QORPixelImage> turned(image.QORPixelImage::Duplicate());
    if (!turned || turned->InvertLineProgression() != 0) return false;
    std::memcpy(bytes.data(), turned->GetPixelsToRead(), bytes.size());
    return true;
  }

  const size_t rowSize = bytes.size() / height;
  const auto* row = static_cast<const unsigned char*>(pixels);
  // A size of 0 turns the swap below off. B8G8R8A8, for example, has blue first already.
  const size_t texelSize = format == RGB ? 3 : format == RGBA ? 4 : 0;
  // Fills the buffer from its end, because images begin with the bottom row: of two rows of 12
  // bytes, the first goes to offset 12 and the second to 0.
  for (unsigned char* out = bytes.data() + bytes.size(); out != bytes.data(); row += rowSize) {
    out -= rowSize;
    std::memcpy(out, row, rowSize);
    for (size_t i = 0; texelSize > 0 && i < rowSize; i += texelSize) std::swap(out[i], out[i + 2]);
  }
  return true;
}

}  // namespace

HRESULT SaveTextureIntoDDSFile(const QORUnicodeString& path, const QORPixelImage* texture) {
  QORUnicodeString target = path;
  QORExpandString(target);
  target = QORGetRealPath(target);
  QORVizDDSGenerator generator;
  // The extension is tested on the resolved path, and the texture is analysed before the
  // replacement file is set up, so a refusal here does not get as far as writing.
  if (!texture || !QORVizHasExtension(target, ".dds") || !generator.AnalyseTexture(*texture)) return E_FAIL;
  QORFileReplacement file(target);
  const auto write = [&](const void* bytes, size_t size) {
    return std::fwrite(bytes, 1, size, file.GetStream()) == size;
  };
  // Commit must come last: a missing stream or a failed write ends the chain before it, and the
  // target keeps its former content.
  return file.GetStream() && generator.Write(write) && file.Commit() == 0 ? S_OK : E_FAIL;
}

HRESULT SaveTextureIntoDDSBuffer(const QORPixelImage* texture, unsigned char*& bytes, int& size) {
  if (!texture) return E_FAIL;
  // From here on a failure leaves the caller with null and 0, as the block is handed over only
  // once it is complete.
  bytes = nullptr, size = 0;
  QORVizDDSGenerator generator;
  if (!generator.AnalyseTexture(*texture) || generator.GetSize() > INT32_MAX) return E_FAIL;
  auto* const block = static_cast<unsigned char*>(QORMemoryGuard::Allocate(generator.GetSize()));
  if (!block) return E_FAIL;
  unsigned char* end = block;
  // Copies without a bound of its own; the block has exactly GetSize bytes, which is what Write
  // passes on in total.
  const auto write = [&](const void* part, size_t partSize) {
    std::memcpy(end, part, partSize);
    end += partSize;
    return true;
  };
  if (!generator.Write(write)) {
    ::operator delete(block);
    return E_FAIL;
  }
  bytes = block, size = static_cast<int>(generator.GetSize());
  return S_OK;
}
