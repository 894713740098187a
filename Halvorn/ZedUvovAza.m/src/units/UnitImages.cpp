/*
 * Codes textures as images of a document, and makes textures and samplers from its records again.
 * SerializeTextureImage chooses one of four ways: Basis files, DDS, Radiance pictures for float
 * colour, or a picture coded as PNG, JPEG or KTX2. The helpers report failure by leaving bytes or
 * size empty, and a single test at the end puts a magenta picture in place of what failed. Bytes
 * end up in a Block, so they have to come from ::operator new. The way back takes a range of a
 * binary's bytes and gives it to a decoder.
 */
#include "units/UnitImages.h"

#include <cstring>
#include <iostream>
#include <utility>

#include "Engine/VKLBasisProgram.h"
#include "Image/QORPixelImage.h"
#include "Image/QORPixelImageIO.h"
#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "materials/VisMaterialTextureSampler.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/VisTextureFactory.h"
#include "units/RadianceHDR.h"

namespace vis::unit {
namespace {

using Texel = IVisTextureFormat;
using Sampler = VisMaterialTextureSampler;

// Four channels of a byte, with alpha.
constexpr auto OtherRGBA8 = static_cast<Texel::Type>(8);

bool HasAlpha(Texel::Type format) {
  return format == Texel::eRGBA8 || format == Texel::eBGRA8 || format == OtherRGBA8 || format == Texel::eLA8;
}

bool IsGrey(Texel::Type format) {
  return format == Texel::eL8 || format == Texel::eLA8;
}

// True for what a single flat picture can't hold. RGBA8 with one level stays plain, while the same
// texture with two levels goes to DDS.
bool NeedsDDS(const IVisTextureHeader& header) {
  const Texel::Type format = header.format;
  const bool isPlain = IsGrey(format) || HasAlpha(format) || format == Texel::eRGB8 ||
                       format == Texel::eBGR8 || format == Texel::eRGB32F;
  return !isPlain || header.type != IVisTextureType::eTexture2D || header.mipmapLevelCount > 1 ||
         header.depth > 1;
}

ImageUsage UsageOf(const IVisTexturePtr& texture) {
  const VKL::EUsageFormat usage = texture->GetTextureUsage();
  // ImageUsage has to number these usages as VKL does, since the value is cast here and cast back
  // in CreateTextureFromImage. Outside the range the answer is NoTranscode.
  const bool isKnown = usage >= VKL::eUsageRGB && usage <= VKL::eUsageGrayscale;
  return isKnown ? static_cast<ImageUsage>(usage) : ImageUsage::NoTranscode;
}

void Export(HRESULT write(const IVisTexturePtr&, char*&, uint64_t&), ImageFormat format,
            const IVisTexturePtr& texture, SerializedImage& result) {
  char* bytes = nullptr;
  const HRESULT rc = write(texture, bytes, result.size);
  // Taken over even after a failure, so that a partly written buffer is freed. The size of 0 then
  // calls for the placeholder.
  result.bytes.reset(bytes);
  result.image.format = format;
  if (FAILED(rc)) result.size = 0;
}

void WritePicture(const QORPixelImage& picture, ImageFormat format, uint32_t quality,
                  SerializedImage& result) {
  unsigned char* bytes = nullptr;
  int size = 0;
  // JPEG quality is held within 1 to 100, so 0 becomes 1 and 250 becomes 100. PNG ignores it.
  if (format == ImageFormat::JPG)
    WriteToMemoryJPEGPixelImage(picture, bytes, size, static_cast<int>(std::clamp(quality, 1u, 100u)));
  else
    WriteToMemoryPNGPixelImage(picture, bytes, size);
  result.bytes.reset(reinterpret_cast<char*>(bytes));
  result.size = size;
  result.image.format = format;
}

// Basis files hold two channels as red and green.
QORPixelImage* SpreadTwoChannels(const QORPixelImage& picture) {
  int width, height;
  picture.GetSize(width, height);
  auto* spread = new QORPixelImage(width, height, RGB);
  const unsigned char* from = picture.GetPixelsToRead();
  unsigned char* to = spread->GetPixelsToModify();
  // Two bytes in, three out: grey 40 with alpha 200 becomes 40, 200, 255. The product is taken in
  // 64 bits, as that of two ints may overflow.
  for (int64_t left = int64_t{width} * height; left > 0; --left, from += 2, to += 3)
    to[0] = from[0], to[1] = from[1], to[2] = UINT8_MAX;
  return spread;
}

void EncodeTextureKTX2(const QORPixelImage& picture, Texel::Type format, const ImageExportSettings& settings,
                       bool normalMap, SerializedImage& result) {
  const QORHolder<QORPixelImage> spread(format == Texel::eLA8 ? SpreadTwoChannels(picture) : nullptr);
  const std::vector<uint8_t> file = VKL::vBasisProgram().EncodeKTX2(
      spread ? *spread : picture, {.isUASTC = normalMap,
                                   .hasMipMaps = settings.generateMipMaps,
                                   .isLinear = !normalMap && !IsGrey(format),
                                   .qualityLevel = static_cast<int>(settings.basisQualityLevel),
                                   .compressionLevel = static_cast<int>(settings.basisCompressionLevel)});
  // Leaves the result empty, which SerializeTextureImage turns into the placeholder.
  if (file.empty()) return;
  // A copy, because the vector ends with this function and a Block frees with ::operator delete.
  result.bytes.reset(static_cast<char*>(::operator new(file.size())));
  std::memcpy(result.bytes.get(), file.data(), result.size = file.size());
  result.image.format = ImageFormat::KTX2;
  result.image.usage = ImageUsage::NoTranscode;
}

ImageFormat ChooseEncoding(Texel::Type format, const ImageExportSettings& settings, bool normalMap) {
  // The exceptions come before the wish for JPEG or KTX2. With JPEGUnlessAlpha an RGBA8 texture
  // becomes PNG and an RGB8 one JPEG; losslessNormalMaps gives PNG whatever the format asked for.
  if (settings.imageFormat == settings.PNG || (normalMap && settings.losslessNormalMaps) ||
      (settings.imageFormat == settings.JPEGUnlessAlpha && HasAlpha(format)))
    return ImageFormat::PNG;
  // Numbers unknown to the enum also end up as JPEG here.
  if (settings.imageFormat != settings.BasisKTX2) return ImageFormat::JPG;
  if (VKL::vBasisProgram().IsAvailable()) return ImageFormat::KTX2;
  std::cout << "Warning: Basis Universal is not available...writing PNG!" << std::endl;
  return ImageFormat::PNG;
}

void EncodeTextureImage(const IVisTexturePtr& texture, const ImageExportSettings& settings, bool normalMap,
                        SerializedImage& result) {
  const QORHolder<QORPixelImage> pxImg(IVisTextureExporter::Export(texture));
  if (!QORCheckPointer(pxImg,
                       "QORPixelImage* IVisTextureExporter::Export(const IVisTexture & iTexPtr) failed"))
    return;
  // With convertFloatImages set, float pixels get this far and are brought down to bytes before
  // coding.
  if (pxImg->GetFormat() == RGB_f &&
      !QORCheckTrue(pxImg->ChangeFormat(RGB) == S_OK, "QORPixelImage::ChangeFormat RGB_f -> RGB failed"))
    return;
  const ImageFormat format = ChooseEncoding(texture->GetFormat(), settings, normalMap);
  if (format == ImageFormat::KTX2)
    EncodeTextureKTX2(*pxImg, texture->GetFormat(), settings, normalMap, result);
  else
    WritePicture(*pxImg, format, settings.jpegQuality, result);
}

void WritePlaceholder(SerializedImage& result) {
  std::cout << "Warning: Texture type not supported...writing dummy image!" << std::endl;
  unsigned char magenta[] = {255, 0, 255, 255, 0, 255, 255, 0, 255, 255, 0, 255};
  // An earlier attempt may have set a usage that doesn't fit this picture.
  result.image.usage.reset();
  WritePicture(*QORHolder<QORPixelImage>(new QORPixelImage(2, 2, RGB, magenta, QORPixelsKeep)),
               ImageFormat::PNG, 0, result);
}

WrapMode WrapOf(Sampler::Wrapping wrapping) {
  // Indexed by Sampler::Wrapping, so the order has to match; entries 3 and 4 both become
  // MirroredRepeat. A negative value turns huge in the cast and so gives Repeat.
  constexpr WrapMode modes[] = {WrapMode::Repeat, WrapMode::ClampToEdge, WrapMode::ClampToBorder,
                                WrapMode::MirroredRepeat, WrapMode::MirroredRepeat};
  return static_cast<size_t>(wrapping) < std::size(modes) ? modes[wrapping] : WrapMode::Repeat;
}

Filter FilterOf(Sampler::Filtering within, Sampler::Filtering between) {
  const bool isNearest = within == Sampler::eNearest;
  if (between == Sampler::eNearest)
    return isNearest ? Filter::NearestMipmapNearest : Filter::LinearMipmapNearest;
  if (between == Sampler::eLinear)
    return isNearest ? Filter::NearestMipmapLinear : Filter::LinearMipmapLinear;
  // A level filter that is neither nearest nor linear means no mipmaps: eLinear within and eNone
  // between gives Linear.
  return isNearest ? Filter::Nearest : Filter::Linear;
}

}  // namespace

std::optional<SerializedImage> SerializeTextureImage(const IVisTexturePtr& texture,
                                                     const ImageExportSettings& settings, bool normalMap) {
  if (!texture) return {};
  IVisTextureHeader header;
  if (!texture->GetHeader(header)) {
    QORCheckTrue(0, "Not a valid IVisTextureHeader");
    return {};
  }
  SerializedImage result;
  // Comes before the test of the header, since mip levels would otherwise send a Basis texture to
  // DDS.
  if (texture->IsBasisTexture()) {
    const bool isKTX2 = texture->GetTextureFileType() == IVisTexture::eKTX2File;
    Export(IVisTextureExporter::ExportBasis, isKTX2 ? ImageFormat::KTX2 : ImageFormat::Basis, texture,
           result);
    if (UsageOf(texture) != ImageUsage::NoTranscode) result.image.usage = UsageOf(texture);
  } else if (NeedsDDS(header)) {
    Export(IVisTextureExporter::ExportDDS, ImageFormat::DDS, texture, result);
  } else if (header.format == Texel::eRGB32F && !settings.convertFloatImages) {
    Export(WriteRadianceHDR, ImageFormat::HDR, texture, result);
  } else {
    EncodeTextureImage(texture, settings, normalMap, result);
  }
  // An image's length has 32 bits.
  if (!result.bytes || !result.size || result.size > INT32_MAX) WritePlaceholder(result);
  // Each image has a block of its own, so it starts at 0. The length fits 32 bits, as a longer
  // result was replaced above.
  result.image.byteOffset = 0;
  result.image.byteLength = static_cast<int32_t>(result.size);
  return result;
}

void GetTextureImageFormat(const IVisTexturePtr& texture, ImageFormat& format,
                           std::optional<ImageUsage>& usage) {
  // Judged by the texture alone, since nothing is coded. For a texture that isn't Basis the usage
  // is left as it was.
  format = texture->IsBasisTexture() ? ImageFormat::Basis : ImageFormat::PNG;
  if (texture->IsBasisTexture()) usage = UsageOf(texture);
}

Texture ConvertTextureSampler(const VisMaterialTextureSampler& sampler) {
  Texture record;
  record.uWrap = WrapOf(sampler.wrapU);
  record.vWrap = WrapOf(sampler.wrapV);
  record.minFilter = FilterOf(sampler.minFilter, sampler.mipFilter);
  // Magnifying has no levels to choose between, so this gives Nearest or Linear.
  record.magFilter = FilterOf(sampler.magFilter, Sampler::eNone);
  if (record.uWrap == WrapMode::ClampToBorder || record.vWrap == WrapMode::ClampToBorder)
    std::copy_n(sampler.borderColor.RGBA(), 4, record.borderColor.emplace().begin());
  return record;
}

VisMaterialTextureSampler MakeTextureSampler(const Texture& record) {
  // By WrapMode, and by what a filter does between levels.
  constexpr Sampler::Wrapping wrappings[] = {Sampler::eRepeat, Sampler::eMirror, Sampler::eClampToEdge,
                                             Sampler::eClampToBorder};
  constexpr Sampler::Filtering betweenLevels[] = {Sampler::eNone, Sampler::eNearest, Sampler::eLinear};
  const auto wrap = [&](const auto& mode) {
    return wrappings[static_cast<size_t>(mode.value_or(WrapMode::ClampToEdge))];
  };
  const auto within = [](const auto& filter) {
    return filter < Filter::Linear ? Sampler::eNearest : Sampler::eLinear;
  };
  const Filter minFilter = record.minFilter.value_or(Filter::LinearMipmapLinear);
  Sampler sampler;
  sampler.wrapU = wrap(record.uWrap);
  sampler.wrapV = wrap(record.vWrap);
  sampler.minFilter = within(minFilter);
  sampler.magFilter = within(record.magFilter.value_or(Filter::Linear));
  // Filter has to run as three nearest kinds, then three linear ones, each with nothing, nearest
  // and linear between levels. A value of 5 gives 5 % 3 = 2, thus eLinear.
  sampler.mipFilter = betweenLevels[static_cast<size_t>(minFilter) % std::size(betweenLevels)];
  const auto [red, green, blue, alpha] = record.borderColor.value_or(Float4{});
  sampler.borderColor = {red, green, blue, alpha};
  return sampler;
}

std::span<const char> GetImageBytes(const Image& image, const Binary& binary) {
  const int64_t offset = image.byteOffset.value_or(0), all = static_cast<int64_t>(binary.byteLength),
                length = image.byteLength ? *image.byteLength : all - offset;
  // The length is compared with a difference, as adding it to the offset could overflow. For 100
  // bytes and offset 40, a missing length means 60 and a length of 70 gives an empty span; so does
  // offset 100 without a length.
  if (!binary.data || offset < 0 || length <= 0 || offset > all || length > all - offset) return {};
  return {binary.data + offset, static_cast<size_t>(length)};
}

IVisTexturePtr CreateTextureFromImage(const Image& image, const Binary& binary) {
  const std::span<const char> bytes = GetImageBytes(image, binary);
  if (bytes.empty()) return {};
  // The format is looked at for HDR alone; other bytes go to the factory with their usage.
  if (image.format == ImageFormat::HDR) return ReadRadianceHDR(bytes.data(), bytes.size());
  const auto usage = static_cast<VKL::EUsageFormat>(image.usage.value_or(ImageUsage::NoTranscode));
  return VisTextureFactory::CreateTextureFromBuffer(bytes.data(), bytes.size(), true, true, usage);
}

IVisTexturePtr TextureAt(const std::vector<IVisTexturePtr>& textures, std::optional<Index> index) {
  const IVisTexturePtr* const texture = At(textures, index);
  return texture ? *texture : IVisTexturePtr();
}

}  // namespace vis::unit
