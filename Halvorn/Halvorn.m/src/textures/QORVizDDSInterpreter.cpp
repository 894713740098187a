/*
 * Builds a texture from a DDS file or from the same bytes in memory. The reader goes through the
 * header, works out format, channels and extent, and counts how many faces, slices and levels are
 * whole, before BuildTexture makes the objects and fills them. These steps share the members of
 * one reader and move through the stream from front to back, so they run once and in this order.
 * m_remaining follows the stream position and bounds each read. A failure at any step gives null,
 * and the holders release what was made until then.
 */
#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <memory>
#include <sys/stat.h>
#include <vector>

#include "Engine/VKLTexture.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizDDS.h"
#include "textures/QORVizFileExtension.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORVizVolumeTexture.h"

namespace {

using Flag = VKL::vDDSFlag;

// Reads one file. It first finds out what there is, and how much of it is whole: a file may have been cut
// short. Only then are images made.
class QORVizDDSInterpreter {
 public:
  QORVizDDSInterpreter(std::FILE* file, uint64_t size) : m_file(file), m_remaining(size) {}

  QORTexturePixelImage* Read() {
    return ReadHeader() && InterpretHeader() && InterpretExtent() ? BuildTexture() : nullptr;
  }

 private:
  bool Read(void* out, size_t size) {
    if (size > m_remaining || std::fread(out, 1, size, m_file) != size) return false;
    m_remaining -= size;
    return true;
  }

  // Behind rows that are longer than their texels.
  bool Skip(uint64_t size) {
    // Has no test of its own: CountWholeImages has already counted padding and unused levels as
    // part of the file.
    m_remaining -= size;
    return size == 0 || fseeko(m_file, static_cast<off_t>(size), SEEK_CUR) == 0;
  }

  bool ReadHeader();
  bool InterpretHeader();
  bool InterpretCode();
  bool InterpretExtension();
  bool SetMasks(std::initializer_list<uint32_t> masks);
  bool InterpretExtent();
  bool CountWholeImages();

  QORTexturePixelImage* BuildTexture();
  template <class Image, class... Orientation>
  QORHolder<Image> ReadImage(unsigned level, Orientation... orientation);
  template <class Group>
  bool ReadLevels(Group& group);
  bool ReadPixels(QORPixelImage& image, unsigned level);
  void Decode(const unsigned char* in, int width, unsigned char* out) const;

  // A channel of a texel, at most 32 bits wide.
  struct Channel {
    uint32_t mask;
    int shift;
    // The value with all bits of the channel set, 31 for five bits. It is never 0, as Decode
    // divides by it.
    uint32_t largest;
  };

  int GetWidth(unsigned level) const { return std::max(m_width >> level, 1); }
  int GetHeight(unsigned level) const { return std::max(m_height >> level, 1); }
  unsigned GetDepth(unsigned level) const { return std::max(m_depth >> level, 1u); }
  bool IsCompressed() const { return m_texelSize == 0; }
  // A pitch from the header holds for the first level only; smaller levels are taken without
  // padding.
  uint64_t GetPitch(unsigned level) const {
    return level == 0 ? m_pitch : uint64_t(GetWidth(level)) * m_texelSize;
  }
  uint64_t GetImageSize(unsigned level) const {
    const uint64_t size = QORPixelImage::GetByteCount(GetWidth(level), GetHeight(level), m_format);
    return IsCompressed() || size == 0 ? size : GetPitch(level) * GetHeight(level);
  }

  std::FILE* const m_file;
  uint64_t m_remaining;
  VKL::vDDSHeader m_header;
  VKL::vDDSHeaderDX10 m_extension;

  QORPixelImageFormat m_format = BADFORMAT;
  unsigned m_texelSize = 0;  // in the file; 0 for blocks
  // How the channels of the image lie in a texel; none when texels are taken as they are.
  std::vector<Channel> m_channels;
  int m_width = 0, m_height = 0;
  uint64_t m_pitch = 0;
  unsigned m_depth = 1;
  unsigned m_faceCount = 1;
  unsigned m_levelCount = 1;
  uint64_t m_unusedSize = 0;  // behind the levels of each face but the last
  bool m_isCube = false;
  bool m_isVolume = false;
};

bool QORVizDDSInterpreter::ReadHeader() {
  char magic[4];
  if (!Read(magic, 4) || std::memcmp(magic, "DDS", 3) != 0 || !Read(&m_header, sizeof m_header)) return false;
  const VKL::vDDSPixelFormat& pixels = m_header.pixelFormat;
  const bool hasCode = pixels.flags & Flag::HasFourCC, isRGB = pixels.flags & Flag::IsRGB;
  // Reading the second record moves the stream, so it stands last, behind the tests of the first.
  return m_header.size == sizeof m_header && (m_header.flags & Flag::Always) == Flag::Always &&
         pixels.size == sizeof pixels && !(hasCode && isRGB) &&
         (hasCode || isRGB || pixels.rgbBitCount != 0) && (m_header.caps & Flag::IsTexture) &&
         (pixels.fourCC != VKL::CodeDX10 || Read(&m_extension, sizeof m_extension));
}

bool QORVizDDSInterpreter::InterpretHeader() {
  const VKL::vDDSPixelFormat& pixels = m_header.pixelFormat;
  const bool hasAlpha = pixels.flags & Flag::HasAlpha;
  m_isCube = m_header.caps2 & Flag::IsCubemap;
  // With both bits set the cube wins, so a texture is never both, and m_depth stays 1 for a cube.
  m_isVolume = !m_isCube && (m_header.caps2 & Flag::IsVolume);
  m_texelSize = pixels.rgbBitCount / 8;
  if (pixels.flags & Flag::IsLuminance) {
    m_format = hasAlpha ? LA : L;
    return hasAlpha ? SetMasks({pixels.redMask, pixels.alphaMask}) : SetMasks({pixels.redMask});
  }
  if (pixels.flags & Flag::IsRGB) {
    m_format = hasAlpha ? RGBA : RGB;
    // Masks go in the order of the image channels, so Decode brings any order in the file to red,
    // green, blue, alpha.
    return hasAlpha ? SetMasks({pixels.redMask, pixels.greenMask, pixels.blueMask, pixels.alphaMask})
                    : SetMasks({pixels.redMask, pixels.greenMask, pixels.blueMask});
  }
  return (pixels.flags & Flag::HasFourCC) && InterpretCode();
}

bool QORVizDDSInterpreter::InterpretCode() {
  // The bit count from the header does not apply to codes; block formats leave the 0 that
  // IsCompressed tests.
  m_texelSize = 0;
  switch (m_header.pixelFormat.fourCC) {
    case VKL::FourCC("DXT1"):
      m_format = m_header.pixelFormat.flags & Flag::HasAlpha ? RGBA_S3TC_DXT1 : RGB_S3TC_DXT1;
      return true;
    case VKL::FourCC("DXT3"):
      m_format = RGBA_S3TC_DXT3;
      return true;
    case VKL::FourCC("DXT5"):
      m_format = RGBA_S3TC_DXT5;
      return true;
    case VKL::CodeR32F:
      m_format = R_f, m_texelSize = 4;
      return true;
    case VKL::CodeRGBA32F:
      m_format = RGBA_f, m_texelSize = 16;
      return true;
    case VKL::CodeDX10:
      return InterpretExtension();
    default:
      return false;
  }
}

bool QORVizDDSInterpreter::InterpretExtension() {
  const bool isVolume = m_extension.resourceDimension == Flag::DimensionVolume;
  if (!isVolume && m_extension.resourceDimension != Flag::DimensionPicture) return false;
  if (isVolume && !(m_header.caps2 & Flag::IsVolume)) return false;
  // m_isCube comes from the first record, and both records must agree on it. An array size of 0
  // counts like 1.
  if (m_extension.miscFlag != (m_isCube ? Flag::MiscCubemap : 0) || m_extension.arraySize > 1) return false;
  if (m_extension.dxgiFormat == VKL::DXGIRGB32F) {
    m_format = RGB_f, m_texelSize = 12;
    return true;
  }
  m_format = B8G8R8A8, m_texelSize = 4;
  return m_extension.dxgiFormat == VKL::DXGIBGRA8;
}

bool QORVizDDSInterpreter::SetMasks(std::initializer_list<uint32_t> masks) {
  // Keeps the shift below between 0 and 24, where a texel of 0 bytes would shift by 32. Three
  // bytes give 0xFFFFFF.
  if (m_texelSize < 1 || m_texelSize > 4 || m_header.pixelFormat.rgbBitCount % 8 != 0) return false;
  const uint32_t full = 0xFFFFFFFF >> (32 - 8 * m_texelSize);
  for (const uint32_t mask : masks) {
    // Rejects a channel without a bit in the texel, whose largest value would be 0. A red mask of
    // 0xF800 in two bytes gives shift 11 and largest 31.
    if ((mask & full) == 0) return false;
    const int shift = std::countr_zero(mask);
    m_channels.push_back({mask & full, shift, (mask & full) >> shift});
  }
  return true;
}

bool QORVizDDSInterpreter::InterpretExtent() {
  // Zero passes and becomes 1 below. The limit keeps the casts to int and the 64-bit products in
  // range.
  if (std::max({m_header.width, m_header.height, m_isVolume ? m_header.depth : 0}) > 65535) return false;
  m_width = std::max(static_cast<int>(m_header.width), 1);
  m_height = std::max(static_cast<int>(m_header.height), 1);
  if (m_isVolume) m_depth = std::max(m_header.depth, 1u);
  if ((m_header.caps & Flag::IsComplex) && (m_header.caps & Flag::HasMipMaps))
    m_levelCount = std::max(m_header.mipMapCount, 1u);
  // Level numbers thus end at 31, and the shifts in GetWidth, GetHeight and GetDepth stay defined.
  if (m_levelCount > 32) return false;

  const uint64_t rowSize = uint64_t(m_width) * m_texelSize;
  m_pitch = m_header.flags & Flag::HasPitch        ? m_header.pitchOrLinearSize
            : m_header.flags & Flag::HasLinearSize ? m_header.pitchOrLinearSize / m_height
                                                   : rowSize;
  // A shorter pitch would wrap around in the unsigned subtraction of ReadPixels. For blocks the
  // row size is 0 and the pitch is not used.
  if (m_pitch < rowSize) return false;

  return CountWholeImages();
}

// Of a file that was cut short, the faces and slices that are left, with the levels that all of them have.
// Faces lie one behind the other, each with all its levels; a volume has each level of all its slices
// together.
bool QORVizDDSInterpreter::CountWholeImages() {
  if (m_isCube) m_faceCount = std::popcount(m_header.caps2 & Flag::AllFaces);
  // A cube without face bits is accepted and ends as a map with no faces.
  if (m_faceCount == 0) return true;
  const uint64_t first = GetImageSize(0);
  if (first == 0 || first > m_remaining) return false;
  // Smaller levels lie behind all slices of the first one, so none is left when slices are
  // missing: with 1000 bytes for each slice, 3500 bytes of a depth of 8 leave 3 slices and one
  // level.
  if (m_remaining / first < m_depth) {
    m_depth = static_cast<unsigned>(m_remaining / first);
    m_levelCount = 1;
  }
  // What is larger than the file counts as just that.
  const auto getSize = [this, most = m_remaining + 1](unsigned level) {
    const uint64_t size = GetImageSize(level);
    return size > most / GetDepth(level) ? most : size * GetDepth(level);
  };
  uint64_t faceSize = 0;
  for (unsigned level = 0; level < m_levelCount; ++level) faceSize += getSize(level);
  // A face counts once its first level is whole. Take levels of 64 and 16 bytes, six faces and 225
  // bytes: (225 - 64) / 80 + 1 = 3 faces.
  m_faceCount = static_cast<unsigned>(std::min<uint64_t>(m_faceCount, (m_remaining - first) / faceSize + 1));

  uint64_t available = m_remaining - (m_faceCount - 1) * faceSize;
  unsigned whole = 0;
  // The last face decides the levels for all. In that example it has 225 - 160 = 65 bytes, enough
  // for the first level only, so 16 bytes stay unused behind each face before it.
  for (; whole < m_levelCount && getSize(whole) <= available; ++whole) {
    available -= getSize(whole);
    faceSize -= getSize(whole);
  }
  m_levelCount = whole;
  m_unusedSize = faceSize;
  return true;
}

QORTexturePixelImage* QORVizDDSInterpreter::BuildTexture() {
  const bool hasLevels = m_levelCount > 1;
  if (m_isCube) {
    QORHolder<QORVizCubicEnvMap> cube(hasLevels ? new QORVizCubicEnvMapWithMipMap(m_width, m_height, m_format)
                                                : new QORVizCubicEnvMap(m_width, m_height, m_format));
    for (int i = 0; cube && i < 6 && cube->GetFaceCount() < m_faceCount; ++i) {
      // The shift binds tighter than the and. Faces whose bit is not set take no room in the file.
      if (!(m_header.caps2 & Flag::FirstFace << i)) continue;
      // Jumps over the levels that were given up, which lie between the former face and this one.
      if (cube->GetFaceCount() != 0 && !Skip(m_unusedSize)) return nullptr;
      const auto orientation = static_cast<QORViz_CubeMap>(i);
      QORHolder<QORVizFacePixelImage> face;
      if (hasLevels) {
        auto* const levels = new QORVizFaceWithMipMap(m_width, m_height, orientation, m_format);
        face.reset(levels);
        if (!levels || !ReadLevels(*levels)) return nullptr;
      } else {
        face = ReadImage<QORVizFacePixelImage>(0, orientation);
      }
      if (!face) return nullptr;
      cube->AddFace(face.get());
    }
    return cube.release();
  }
  if (m_isVolume && hasLevels) {
    QORHolder<QORVizVolumeTextureWithMipMap> volume(
        new QORVizVolumeTextureWithMipMap(m_width, m_height, m_format));
    // The slices are made first and empty, because the file goes level by level and a level adds
    // images to several slices.
    for (unsigned i = 0; volume && i < m_depth; ++i) {
      const QORHolder<QORVizSliceWithMipMap> slice(new QORVizSliceWithMipMap(m_width, m_height, m_format));
      volume->AddSlice(slice.get());
    }
    for (unsigned level = 0; volume && level < m_levelCount; ++level) {
      // Only the slices that still exist at this level get an image, the same pattern that the
      // generator writes.
      for (unsigned i = 1; i <= GetDepth(level); ++i) {
        const auto image = ReadImage<QORVizMipMapPixelImage>(level);
        if (!image || !volume->GetSlice(i)) return nullptr;
        volume->GetSlice(i)->AddMipMap(image.get());
      }
    }
    return volume.release();
  }
  if (m_isVolume) {
    QORHolder<QORVizVolumeTexture> volume(new QORVizVolumeTexture(m_width, m_height, m_format));
    for (unsigned i = 0; volume && i < m_depth; ++i) {
      const auto slice = ReadImage<QORVizSlicePixelImage>(0);
      if (!slice) return nullptr;
      volume->AddSlice(slice.get());
    }
    return volume.release();
  }
  if (hasLevels) {
    QORHolder<QORVizTextureWithMipMap> texture(new QORVizTextureWithMipMap(m_width, m_height, m_format));
    return texture && ReadLevels(*texture) ? texture.release() : nullptr;
  }
  auto texture = ReadImage<QORTexturePixelImage>(0);
  if (texture) texture->UpdateTransparency();
  return texture.release();
}

// The orientation is passed only for faces, whose constructor takes one more argument. Null means
// that the image could not be made or its pixels could not be read in full.
template <class Image, class... Orientation>
QORHolder<Image> QORVizDDSInterpreter::ReadImage(unsigned level, Orientation... orientation) {
  QORHolder<Image> image(new Image(GetWidth(level), GetHeight(level), orientation..., m_format));
  if (image && !(image->IsValid() && ReadPixels(*image, level))) image.reset();
  return image;
}

template <class Group>
bool QORVizDDSInterpreter::ReadLevels(Group& group) {
  for (unsigned level = 0; level < m_levelCount; ++level) {
    const auto image = ReadImage<QORVizMipMapPixelImage>(level);
    if (!image) return false;
    group.AddMipMap(image.get());
  }
  return true;
}

// Files begin with the top row, images with the bottom row. Blocks stay as they are, and the image knows.
bool QORVizDDSInterpreter::ReadPixels(QORPixelImage& image, unsigned level) {
  unsigned char* const pixels = image.GetPixelsToModify();
  if (IsCompressed()) {
    // Records top row first, the mark by which Encode knows that it may copy the blocks.
    image.SetDXTnLineProgression(1);
    return Read(pixels, GetImageSize(level));
  }
  auto* const begin = pixels ? pixels : reinterpret_cast<unsigned char*>(image.GetFloatingPixelsToModify());
  const size_t rowSize = size_t(GetWidth(level)) * image.GetBytesPerPixel();
  // A row in the file may differ in length from that of the image: 16-bit texels take 2 bytes here
  // and 3 as RGB.
  std::vector<unsigned char> row(size_t(GetWidth(level)) * m_texelSize);
  for (int y = GetHeight(level) - 1; y >= 0; --y) {
    if (!Read(row.data(), row.size()) || !Skip(GetPitch(level) - row.size())) return false;
    Decode(row.data(), GetWidth(level), begin + y * rowSize);
  }
  return true;
}

void QORVizDDSInterpreter::Decode(const unsigned char* in, int width, unsigned char* out) const {
  const size_t texelSize = m_texelSize, channelCount = m_channels.size();
  if (channelCount == 0) {
    std::memcpy(out, in, width * texelSize);
    return;
  }
  const auto isByte = [](const Channel& channel) { return channel.largest == 255 && channel.shift % 8 == 0; };
  if (std::all_of(m_channels.begin(), m_channels.end(), isByte)) {
    // Whole bytes are copied channel by channel: red with shift 16 comes from byte 2 of the texel
    // and goes to byte 0.
    for (size_t i = 0; i < channelCount; ++i) {
      const unsigned char* from = in + m_channels[i].shift / 8;
      unsigned char* to = out + i;
      for (int x = 0; x < width; ++x, from += texelSize, to += channelCount) *to = *from;
    }
    return;
  }
  for (int x = 0; x < width; ++x, in += texelSize) {
    uint32_t texel = 0;
    std::memcpy(&texel, in, texelSize);
    for (const Channel& channel : m_channels) {
      // 64 bits leave room for the multiplication by 255 when a channel is up to 32 bits wide.
      const uint64_t value = (texel & channel.mask) >> channel.shift;
      // Narrow channels are scaled by a whole number, so that the brightest value of five bits is 248.
      *out++ = static_cast<unsigned char>(channel.largest > 255 ? value * 255 / channel.largest
                                                                : value * (255 / channel.largest));
    }
  }
}

QORTexturePixelImage* Read(const QORFileHolder& file, uint64_t size, int isWritable) {
  QORTexturePixelImage* const texture = file ? QORVizDDSInterpreter(file.get(), size).Read() : nullptr;
  // Locking waits until the pixels are in, as filling an image has to modify it.
  if (texture && isWritable == 0) texture->LockAsReadOnly();
  return texture;
}

}  // namespace

QORTexturePixelImage* CreateTextureFromDDSFile(const QORUnicodeString& path, int isWritable) {
  // A wrong extension gives null without a report; failures after this are reported.
  if (!QORVizHasExtension(path, ".dds")) return nullptr;
  QORUnicodeString expanded = path;
  QORExpandString(expanded);
  const QORFileHolder file(QOROpenFile(expanded, "rb"));
  struct stat status;
  QORTexturePixelImage* const texture =
      file && fstat(fileno(file.get()), &status) == 0 ? Read(file, status.st_size, isWritable) : nullptr;
  if (!texture) QORReportNotRead(expanded, "This is no picture that can be read");
  return texture;
}

QORTexturePixelImage* CreateTextureFromDDSBuffer(const unsigned char* bytes, int count, int isWritable) {
  if (!bytes || count < 4) return nullptr;
  // The stream is for reading only, so the cast leads to no writes into the caller's bytes, which
  // are needed just for this call.
  return Read(QORFileHolder(fmemopen(const_cast<unsigned char*>(bytes), count, "rb")), count, isWritable);
}
