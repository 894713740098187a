/*
 * Turns pixel images and textures into the bytes of image files. A texture of some file type is
 * exported as Basis at once. For others a plain image is tried first where the texture allows it,
 * then DDS, and last a small magenta picture. The format argument comes back as the one used, so
 * it must be read after the call.
 */
#include "exchange/StrovImageCodes.h"

#include <cstdio>

#include "Image/QORPixelImageIO.h"
#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/QORVizDDS.h"
#include "textures/VisTextureFactory.h"
#include "units/RadianceHDR.h"

namespace strov {
namespace {

constexpr int BestQuality = 100;

// What a writer hands out.
template <class Byte, class Size>
std::vector<char> Written(auto write) {
  Byte* bytes = nullptr;
  Size size = 0;
  write(bytes, size);
  // A writer that hands out no buffer, or a format for which none runs, leaves the pointer null
  // and gives an empty vector, which callers take as failure.
  std::vector<char> copy(bytes, bytes + (bytes ? size : 0));
  ::operator delete(bytes);
  return copy;
}

std::vector<char> Export(HRESULT write(const IVisTexturePtr&, char*&, uint64_t&),
                         const IVisTexturePtr& texture) {
  return Written<char, uint64_t>([&](auto& bytes, auto& size) {
    const HRESULT rc = write(texture, bytes, size);
    QORCheckTrue(SUCCEEDED(rc), "IVisTextureExporter::Export failed");
  });
}

}  // namespace

ImageFormat ChooseFormat(const QORPixelImage& image, ImageFormat wanted) {
  const auto* texture = dynamic_cast<const QORTexturePixelImage*>(&image);
  const QORPixelImageFormat format = image.GetFormat();
  // The range test relies on the S3TC formats being numbered in a row. Pixels that are compressed
  // already, and textures that aren't plain, keep their form only in DDS.
  if ((texture && texture->GetTextureType() != QORPlainTexture) ||
      (format >= RGB_S3TC_DXT1 && format <= RGBA_S3TC_DXT5))
    return DDS;
  return image.GetFloatingPixelsToRead() ? HDR : wanted;
}

std::vector<char> EncodeImage(const QORPixelImage& image, ImageFormat format) {
  if (format == HDR)
    return Export(vis::unit::WriteRadianceHDR, VisTextureFactory::CreateTexture(&image, false, true));
  return Written<unsigned char, int>([&](auto& bytes, auto& size) {
    if (format == DDS) SaveTextureIntoDDSBuffer(&image, bytes, size);
    if (format == JPEG) WriteToMemoryJPEGPixelImage(image, bytes, size, BestQuality);
    if (format == PNG) WriteToMemoryPNGPixelImage(image, bytes, size);
  });
}

std::vector<char> EncodeTexture(const IVisTexturePtr& texture, bool keepAlpha, ImageFormat& format) {
  if (texture->GetTextureFileType() != IVisTexture::eNoFile)
    return format = Basis, Export(IVisTextureExporter::ExportBasis, texture);
  unsigned size[3];
  std::vector<char> bytes;
  if (texture->GetSize(size) == 1 && size[2] <= 1 && texture->GetMipmapLevelCount() <= 1) {
    const QORHolder<QORPixelImage> image(IVisTextureExporter::Export(texture));
    // Radiance pictures have three channels.
    if (image && image->GetFormat() != R_f && image->GetFormat() != RGBA_f) {
      // Must come before the format is chosen and the image encoded, since both read the image as
      // it then is.
      if (image->GetFormat() == RGBA && !keepAlpha) image->ChangeFormat(RGB);
      bytes = EncodeImage(*image, format = ChooseFormat(*image, format));
    }
  }
  // Reached both when the plain way was skipped and when it gave no bytes; the format is set anew,
  // as the failed attempt may have changed it.
  if (bytes.empty()) format = DDS, bytes = Export(IVisTextureExporter::ExportDDS, texture);
  if (!bytes.empty()) return bytes;

  std::printf("ERROR: Texture type not supported...writing dummy image!\n");
  unsigned char magenta[] = {255, 0, 255, 255, 0, 255, 255, 0, 255, 255, 0, 255};
  return EncodeImage(*QORHolder<QORPixelImage>(new QORPixelImage(2, 2, RGB, magenta, QORPixelsKeep)),
                     format = PNG);
}

// Without a dot, rfind gives npos, and adding one wraps to 0, so the whole path comes back:
// "A.PNG" gives "png", "README" gives "readme". Only ASCII letters are lowered, whatever the
// locale.
std::string ExtensionOf(std::string_view path) {
  std::string extension(path.substr(path.rfind('.') + 1));
  for (char& c : extension) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
  return extension;
}

}  // namespace strov
