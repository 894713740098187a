/*
 * Gives out a texture either as a pixel image or as the bytes of a file. Images go through
 * CanBeImage, then a format lookup, then ImageBuilder, which copies texels level by level or face
 * by face. The export to bytes picks the first form that fits: the file the texture came from, a
 * PNG made by way of the image path, or else DDS. ExportDDS first widens the few formats listed in
 * a table. Nothing is kept between calls, and the source texture isn't changed.
 */
#include "textures/IVisTextureExporter.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "Image/QORPixelImageIO.h"
#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "System/QORMemoryGuard.h"
#include "System/QORNewOrThrow.h"
#include "textures/IVisTexturePtr.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORWideTexels.h"
#include "textures/VisTexture.h"
#include "textures/vDDSExporter.h"

namespace {

// GetData answers an untyped block that has to go back through `::operator delete`; the default
// deleter of unique_ptr can't delete a void pointer.
struct Free {
  void operator()(void* block) const { ::operator delete(block); }
};
using Block = std::unique_ptr<void, Free>;

// What DDS files have no format for takes a wider one, texel by texel.
struct Widening {
  IVisTextureFormat::Type from, to;
  void (*convert)(const uint8_t* in, uint8_t* out);
};
// Grey 10 with alpha 200 becomes 10, 10, 10, 200; the bytes 1, 2, 3 of BGR8 become 3, 2, 1.
// ExportDDS takes the entry whose `from` is the texture's format, so a format should be listed
// once.
constexpr Widening widenings[] = {
    {IVisTextureFormat::eLA8, IVisTextureFormat::eRGBA8,
     [](const uint8_t* in, uint8_t* out) { out[0] = out[1] = out[2] = in[0], out[3] = in[1]; }},
    {IVisTextureFormat::eBGR8, IVisTextureFormat::eRGB8,
     [](const uint8_t* in, uint8_t* out) { std::reverse_copy(in, in + 3, out); }},
    {IVisTextureFormat::eR16F, IVisTextureFormat::eR32F, [](const uint8_t* in, uint8_t* out) {
       // The texels are plain bytes, so both numbers pass through memcpy instead of a cast
       // pointer, which would break the aliasing rules.
       uint16_t half;
       std::memcpy(&half, in, sizeof half);
       const float value = QORWideTexels::FromHalf(half);
       std::memcpy(out, &value, sizeof value);
     }}};

class WidenedTexture final : public VisTexture {
 public:
  // The header is a copy, so the new format doesn't reach the caller's. Convert doesn't read the
  // header, so it doesn't matter which argument is evaluated first.
  WidenedTexture(IVisTextureHeader header, const IVisTextureData& source, const Widening& widening)
      : VisTexture((header.format = widening.to, header), Convert(source, widening)) {}

 private:
  // Treats all levels and layers as one run of texels, since their layout stays the same and only
  // the texel size changes. Levels of 4×4, 2×2 and 1×1 in LA8 are 21 texels, so 42 bytes become
  // 84.
  static CPUData* Convert(const IVisTextureData& source, const Widening& widening) {
    const unsigned from = IVisTextureUtils::GetBytesPerTexel(widening.from),
                   to = IVisTextureUtils::GetBytesPerTexel(widening.to);
    // The formats in the table have 2 or 3 bytes a texel, so this never divides by the 0 that
    // compressed formats have.
    const uint64_t count = source.size / from;
    auto* const data = new CPUData;
    // Without memory the base class gets data without texels and with its byte count not set, not
    // a null pointer.
    if (!(data->texels = VKL::AllocateSharedBytes(count * to))) return data;
    data->texelByteCount = count * to;
    for (uint64_t i = 0; i < count; ++i)
      widening.convert(source.texels.get() + i * from, data->texels.get() + i * to);
    return data;
  }
};

// The checks stop at the first that fails, so one reason is reported. Passing doesn't mean that an
// image format exists: BC7 gets through here and is turned away by the format lookup in Export.
bool CanBeImage(const IVisTexture& texture) {
  const IVisTextureFormat::Type inFormat = texture.GetFormat();
  unsigned size[3];
  texture.GetSize(size);
  return QORCheckTrue(inFormat != IVisTextureFormat::eUnknownFormat &&
                          inFormat != IVisTextureFormat::eUndefined &&
                          inFormat != IVisTextureFormat::eNbFormat,
                      "UnknownFormat, Undefined and NbFormat textures are not supported") &&
         QORCheckTrue(inFormat != IVisTextureFormat::eBC4_UNORM &&
                          inFormat != IVisTextureFormat::eBC5_UNORM &&
                          inFormat != IVisTextureFormat::eBC6H_UFLOAT,
                      "BC4, BC5 and BC6 textures are not supported") &&
         QORCheckTrue(size[2] == 0, "Only 2D images are supported for now");
}

// Makes the images of a texture in a format that has its channels, or only the first three of four.
class ImageBuilder {
 public:
  // Keeps a reference, so the texture must outlive the builder. Alpha is dropped only from four
  // channels to three: RGBA8 to RGB is repacked, RGB8 to RGB is copied as it is.
  ImageBuilder(const IVisTexture& texture, QORPixelImageFormat format)
      : m_texture(texture), m_format(format), m_isFloat(VisTexture::_IsFloat32Format(format)) {
    texture.GetSize(m_width, m_height);
    const bool hasFour = IVisTextureUtils::GetChannelCount(texture.GetFormat()) == 4;
    m_omitsAlpha = hasFour && (format == RGB || format == RGB_f);
  }

  // Cube maps are tested first because their images take level 0 alone, however many levels there
  // are.
  QORPixelImage* Build() const {
    if (m_texture.GetType() == IVisTextureType::eTextureCube) return BuildCube();
    return m_texture.GetMipmapLevelCount() < 2 ? BuildLevel<QORPixelImage>(0) : BuildLevels();
  }

 private:
  QORPixelImage* BuildLevels() const {
    auto* const image = QORNewOrThrow<QORVizTextureWithMipMap>(m_width, m_height, m_format);
    for (unsigned i = 0; i < m_texture.GetMipmapLevelCount(); ++i) {
      const QORHolder<QORVizMipMapPixelImage> level(BuildLevel<QORVizMipMapPixelImage>(i));
      image->AddMipMap(level.get());
    }
    return image;
  }

  // The block holds the faces of level 0 one after the other, so face 2 starts at 2 × size. That
  // size is for the image format, which fits because GetTexels has already closed the gaps that
  // dropped alpha leaves.
  QORPixelImage* BuildCube() const {
    const Block texels = GetTexels(0);
    if (!texels) return nullptr;
    auto* const image = QORNewOrThrow<QORVizCubicEnvMap>(m_width, m_height, m_format);
    const size_t size = QORPixelImage::GetByteCount(m_width, m_height, m_format);
    for (unsigned i = 0; i < 6; ++i) {
      const auto orientation = static_cast<QORViz_CubeMap>(VKL::CubeFaceOrder[i]);
      const QORHolder<QORVizFacePixelImage> face(
          QORNewOrThrow<QORVizFacePixelImage>(m_width, m_height, orientation, m_format));
      void* const pixels =
          m_isFloat ? static_cast<void*>(face->GetFloatingPixelsToModify()) : face->GetPixelsToModify();
      if (pixels) std::memcpy(pixels, static_cast<const char*>(texels.get()) + i * size, size);
      // Works on the pixels in place, so it has to follow the copy.
      TurnIfPadded(*face);
      image->AddFace(face.get());
    }
    return image;
  }

  // Serves plain images and mipmap levels, which share a constructor. The image takes over the
  // block without a copy and gets QORPixelsDelete to free it. If the block holds more layers, the
  // image's size covers the first only.
  template <class Image>
  Image* BuildLevel(unsigned level) const {
    Block texels = GetTexels(level);
    if (!texels) return nullptr;
    unsigned width, height, depth;
    VKL::vTextureUtils::ComputeImageSize(m_width, m_height, 1, level, &width, &height, &depth);
    // Float images can return early, since none of the float formats is block compressed.
    if (m_isFloat)
      return QOROrThrow(
          new Image(width, height, m_format, static_cast<float*>(texels.release()), QORPixelsDelete));
    auto* const image = QOROrThrow(
        new Image(width, height, m_format, static_cast<unsigned char*>(texels.release()), QORPixelsDelete));
    TurnIfPadded(*image);
    return image;
  }

  // Compressed blocks cover four rows, so a height of 6 takes two rows of blocks with two rows to
  // spare. Such an image is flipped and marked with the other line progression; the two steps
  // belong together, or readers would take the rows in the wrong order.
  void TurnIfPadded(QORPixelImage& image) const {
    int width, height;
    image.GetSize(width, height);
    if (!VisTexture::HasPaddingBelow(image.GetFormat(), height)) return;
    VKL::vDDSImage::flip(image.GetPixelsToModify(), width, height, 1,
                         QORPixelImage::GetByteCount(width, height, m_format),
                         IVisTextureUtils::ConvertFormatToDDS(m_texture.GetFormat()), true);
    image.SetDXTnLineProgression(1);
  }

  // Drops alpha within the block itself: the second RGBA8 texel moves from bytes 4–6 to 3–5.
  // Writing never overtakes reading, but the ranges can overlap, hence memmove. The block keeps
  // its old size, with unused bytes at the end.
  Block GetTexels(unsigned level) const {
    Block texels(m_texture.GetData(level));
    if (!texels || !m_omitsAlpha) return texels;
    const size_t channelSize = m_isFloat ? 4 : 1;
    char *out = static_cast<char*>(texels.get()), *in = out;
    const char* const end = in + m_texture.GetSizeInBytes(level);
    for (; in < end; in += 4 * channelSize, out += 3 * channelSize) std::memmove(out, in, 3 * channelSize);
    return texels;
  }

  const IVisTexture& m_texture;
  const QORPixelImageFormat m_format;
  const bool m_isFloat;
  bool m_omitsAlpha;
  unsigned m_width, m_height;
};

}  // namespace

// Half-float formats and those without an image counterpart give null without a report, unlike the
// ones that CanBeImage refuses.
QORPixelImage* IVisTextureExporter::Export(const IVisTexture& texture) {
  if (!CanBeImage(texture)) return nullptr;
  const QORPixelImageFormat format = IVisTextureUtils::ConvertFormatTo_QORPixelImage(texture.GetFormat());
  return format == BADFORMAT || VisTexture::_IsFloat16Format(format) ? nullptr
                                                                     : ImageBuilder(texture, format).Build();
}

QORPixelImage* IVisTextureExporter::Export(const IVisTexturePtr& texture) {
  return texture ? Export(*texture) : nullptr;
}

// Only the RGB and RGBA orders in bytes or 32-bit floats pass; BGRA8 and the DXT formats are
// reported and give null.
QORPixelImage* IVisTextureExporter::ExportOmitAlpha(const IVisTexture& texture) {
  if (!CanBeImage(texture)) return nullptr;
  const QORPixelImageFormat format = IVisTextureUtils::ConvertFormatTo_QORPixelImage(texture.GetFormat());
  const bool isFloat = format == RGBA_f || format == RGB_f;
  const bool validInputFormat = isFloat || format == RGBA || format == RGB;
  if (!QORCheckTrue(validInputFormat,
                    "IVisTextureExporter::ExportOmitAlpha supports only RGBA_f, RGBA, RGB_f, and RGB input "
                    "texture formats"))
    return nullptr;
  return ImageBuilder(texture, isFloat ? RGB_f : RGB).Build();
}

QORPixelImage* IVisTextureExporter::ExportOmitAlpha(const IVisTexturePtr& texture) {
  return texture ? ExportOmitAlpha(*texture) : nullptr;
}

// `type` is set before the work is done, so it may be changed even when the call fails.
HRESULT IVisTextureExporter::Export(const IVisTexturePtr& texture, char*& bytes, uint64_t& size,
                                    ImageType& type) {
  const IVisTexture* const myTex = texture.Get();
  IVisTextureHeader header;
  if (!QORCheckPointer(myTex, "IVisTexture is NULL")) return E_FAIL;
  if (!myTex->GetHeader(header)) {
    Check_TRUE_Failed__("0", __FILE__, __LINE__, "Not a valid IVisTextureHeader");
    return E_FAIL;
  }
  // Comes before any look at the format, so the file's bytes are handed on without being decoded.
  if (myTex->GetTextureFileType() != IVisTexture::eNoFile) {
    type = eBasis;
    return ExportBasis(texture, bytes, size);
  }
  // A PNG holds one picture. Depth counts layers too, so a texture of two layers goes to DDS, as
  // does one with a second level.
  const bool isPicture =
      header.type == IVisTextureType::eTexture2D && header.depth <= 1 && header.mipmapLevelCount < 2;
  const QORPixelImageFormat format = IVisTextureUtils::ConvertFormatTo_QORPixelImage(header.format);
  // Leans on the numbering of QORPixelImageFormat: a new value below RGBA would go to PNG as well.
  // RGBA32F lies outside and becomes DDS.
  if (!isPicture || !(format <= RGBA || format == B8G8R8 || format == B8G8R8A8)) {
    type = eDDS;
    return ExportDDS(texture, bytes, size);
  }

  type = ePNG;
  QORPixelImage* const pxImg = Export(*myTex);
  if (!QORCheckPointer(pxImg,
                       "QORPixelImage* IVisTextureExporter::Export(const IVisTexture & iTexture) failed"))
    return E_FAIL;
  unsigned char* png = nullptr;
  int pngSize = 0;
  const int rc = WriteToMemoryPNGPixelImage(*pxImg, png, pngSize, 0);
  // Released before the result is checked, so that a failed write doesn't leak the image.
  pxImg->Release();
  if (!QORCheckTrue(!rc, "WriteToMemoryPNGPixelImage failed")) return E_FAIL;
  bytes = reinterpret_cast<char*>(png);
  size = pngSize;
  return S_OK;
}

HRESULT IVisTextureExporter::ExportDDS(const IVisTexturePtr& texture, char*& bytes, uint64_t& size) {
  const IVisTexture* const myTex = texture.Get();
  if (!QORCheckPointer(myTex, "IVisTexture is NULL")) return E_FAIL;
  IVisTextureHeader header;
  const auto widening = std::ranges::find(widenings, myTex->GetFormat(), &Widening::from);
  if (widening == std::end(widenings) || !myTex->GetHeader(header))
    return vDDSExporter().Export(texture, bytes, size);
  // All levels are fetched because the header still states the full level count. The temporary
  // reference keeps the widened texture alive until the export returns.
  return vDDSExporter().Export(
      new WidenedTexture(header, myTex->GetMipData(IVisTexture::kAllMipLevels), *widening), bytes, size);
}

// Copies the bytes, since the texture keeps its own and the caller frees what it gets. On failure
// `bytes` and `size` stay untouched.
HRESULT IVisTextureExporter::ExportBasis(const IVisTexturePtr& texture, char*& bytes, uint64_t& size) {
  if (!texture) return E_FAIL;
  const uint64_t fileSize = texture->GetFileBufferSize();
  auto* const copy = static_cast<char*>(QORMemoryGuard::Allocate(fileSize));
  if (!copy) return E_FAIL;
  if (fileSize > 0) std::memcpy(copy, texture->GetFileBuffer(), fileSize);
  bytes = copy;
  size = fileSize;
  return S_OK;
}
