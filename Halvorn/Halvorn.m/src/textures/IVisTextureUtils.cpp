/*
 * Answers questions about texel formats from two constant tables. Properties are found by using
 * the format's number as an index, with a neutral entry for numbers outside the table. DDS
 * counterparts are pairs, searched from either side. There is no state that changes, so calls
 * don't depend on each other.
 */
#include "textures/IVisTextureUtils.h"

#include "Engine/VKLKernel.h"

using VKL::SUPPORTED_FORMAT;

namespace {

// Zero bytes and channels mark formats that aren't stored as plain texels here: the compressed
// ones and the depth ones.
struct Properties {
  uint8_t bytes, channels;
  bool hasAlpha;
  // The number of the engine's format; 0 where there is none, as for eA8.
  uint8_t engineFormat;
  QORPixelImageFormat imageFormat;
};

// By number.
constexpr Properties table[] = {
    {1, 1, true, 0, BADFORMAT},
    {1, 1, false, 2, L},
    {2, 2, true, 3, LA},
    {3, 3, false, 4, RGB},
    {4, 4, true, 5, RGBA},
    {4, 4, true, 10, BADFORMAT},
    {3, 3, false, 6, B8G8R8},
    {4, 4, true, 7, B8G8R8A8},
    {4, 4, true, 14, BADFORMAT},
    {0, 0, false, 52, RGBA_S3TC_DXT1},
    {0, 0, true, 54, RGBA_S3TC_DXT3},
    {0, 0, true, 56, RGBA_S3TC_DXT5},
    {2, 1, false, 21, BADFORMAT},
    {8, 4, true, 23, RGBA_16f},
    {8, 4, true, 17, BADFORMAT},
    {8, 4, true, 20, BADFORMAT},
    {8, 4, true, 26, BADFORMAT},
    {8, 4, true, 29, BADFORMAT},
    {4, 1, false, 30, R_f},
    {12, 3, false, 32, RGB_f},
    {16, 4, true, 33, RGBA_f},
    {16, 4, true, 37, BADFORMAT},
    {16, 4, true, 41, BADFORMAT},
    {4, 4, true, 42, BADFORMAT},
    {4, 4, true, 43, BADFORMAT},
    {0, 0, false, 57, BADFORMAT},
    {0, 0, false, 59, BADFORMAT},
    {0, 0, false, 62, BADFORMAT},
    {0, 0, true, 63, BADFORMAT},
    {0, 0, true, 64, BADFORMAT},
    {0, 0, false, 46, BADFORMAT},
    {0, 0, false, 47, BADFORMAT},
    {0, 0, false, 48, BADFORMAT},
    {0, 0, false, 49, BADFORMAT},
    {0, 0, false, 50, BADFORMAT},
};
// Catches a missing or surplus row, but not two that are swapped. Row 18 must describe eR32F = 18:
// 4 bytes, 1 channel.
static_assert(std::size(table) == IVisTextureFormat::eUndefined);

// eUnknownFormat (-1), eUndefined (35) and eNbFormat (36) all get the neutral entry, so callers
// needn't check the range first.
const Properties& GetProperties(IVisTextureFormat::Type format) {
  static constexpr Properties none{0, 0, false, 0, BADFORMAT};
  return format >= 0 && format < IVisTextureFormat::eUndefined ? table[format] : none;
}

// Each format occurs once on either side, so converting there and back gives the same format. LA8,
// BGR8 and R16F are absent, which is why IVisTextureExporter widens them.
constexpr struct {
  SUPPORTED_FORMAT::Type file;
  IVisTextureFormat::Type texture;
} ddsFormats[] = {
    {SUPPORTED_FORMAT::L8, IVisTextureFormat::eL8},
    {SUPPORTED_FORMAT::RGB8, IVisTextureFormat::eRGB8},
    {SUPPORTED_FORMAT::RGBA8, IVisTextureFormat::eRGBA8},
    {SUPPORTED_FORMAT::BGRA8, IVisTextureFormat::eBGRA8},
    {SUPPORTED_FORMAT::RGBA16F, IVisTextureFormat::eRGBA16F},
    {SUPPORTED_FORMAT::R32F, IVisTextureFormat::eR32F},
    {SUPPORTED_FORMAT::RGB32F, IVisTextureFormat::eRGB32F},
    {SUPPORTED_FORMAT::RGBA32F, IVisTextureFormat::eRGBA32F},
    {SUPPORTED_FORMAT::DXT1, IVisTextureFormat::eDXT1},
    {SUPPORTED_FORMAT::DXT3, IVisTextureFormat::eDXT3},
    {SUPPORTED_FORMAT::DXT5, IVisTextureFormat::eDXT5},
    {SUPPORTED_FORMAT::BC4_UNORM, IVisTextureFormat::eBC4_UNORM},
    {SUPPORTED_FORMAT::BC5_UNORM, IVisTextureFormat::eBC5_UNORM},
    {SUPPORTED_FORMAT::BC6H_UFLOAT, IVisTextureFormat::eBC6H_UFLOAT},
    {SUPPORTED_FORMAT::BC7_UNORM, IVisTextureFormat::eBC7_UNORM},
    {SUPPORTED_FORMAT::BC7_UNORM_SRGB, IVisTextureFormat::eBC7_UNORM_SRGB},
};

}  // namespace

VKL::vTextureFormat::Type IVisTextureUtils::ConvertFormatTo_vTexture(IVisTextureFormat::Type format) {
  const uint8_t engineFormat = GetProperties(format).engineFormat;
  // Only logs; the caller still gets the value 0.
  if (engineFormat == 0)
    VKL::LogDefault(VKL::vLogLevel_Error, "%s: failed to convert the format",
                    "IVisTextureUtils::ConvertFormatTo_vTexture");
  return static_cast<VKL::vTextureFormat::Type>(engineFormat);
}

QORPixelImageFormat IVisTextureUtils::ConvertFormatTo_QORPixelImage(IVisTextureFormat::Type format) {
  return GetProperties(format).imageFormat;
}

SUPPORTED_FORMAT::Type IVisTextureUtils::ConvertFormatToDDS(IVisTextureFormat::Type format) {
  for (const auto& [file, texture] : ddsFormats)
    if (texture == format) return file;
  return SUPPORTED_FORMAT::UnknownFormat;
}

IVisTextureFormat::Type IVisTextureUtils::ConvertFormatFromDDS(SUPPORTED_FORMAT::Type format) {
  for (const auto& [file, texture] : ddsFormats)
    if (file == format) return texture;
  return IVisTextureFormat::eUnknownFormat;
}

// Also 0 for depth and unknown formats, so check before dividing by it.
unsigned IVisTextureUtils::GetBytesPerTexel(IVisTextureFormat::Type format) {
  return GetProperties(format).bytes;
}

unsigned IVisTextureUtils::GetChannelCount(IVisTextureFormat::Type format) {
  return GetProperties(format).channels;
}

// Tests the numbers 9 to 11 and 25 to 29, so a format added between them would count as
// compressed. Zero bytes per texel is no substitute for this test, as depth formats have that too.
bool IVisTextureUtils::IsCompressed(IVisTextureFormat::Type format) {
  return (format >= IVisTextureFormat::eDXT1 && format <= IVisTextureFormat::eDXT5) ||
         (format >= IVisTextureFormat::eBC4_UNORM && format <= IVisTextureFormat::eBC7_UNORM_SRGB);
}

// False for DXT1, although its image format is called RGBA_S3TC_DXT1.
bool IVisTextureUtils::HasAlpha(IVisTextureFormat::Type format) {
  return GetProperties(format).hasAlpha;
}
