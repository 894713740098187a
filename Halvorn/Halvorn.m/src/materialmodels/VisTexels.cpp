/*
 * Turns a texture into an editable image with a byte a channel, and back into a texture. The
 * constructor refuses unsuitable formats, exports and duplicates the image, converts floats to
 * bytes and puts red first; if it stops early the object stays empty. GetBytes and MakeTexture
 * accept an empty object, but the size and copy methods dereference the image, so test for
 * emptiness before calling them.
 */
#include "materialmodels/VisTexels.h"

#include <algorithm>
#include <cmath>

#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/VisTextureFactory.h"

float gamma_to_linear_sRGB(float value) {
  if (value <= 0) return 0;
  if (value < 0.04045f) return value / 12.92f;
  return value < 1 ? std::pow((value + 0.055f) / 1.055f, 2.4f) : 1;
}

float linear_to_gamma_sRGB(float value) {
  if (value <= 0) return 0;
  if (value < 0.0031308f) return 12.92f * value;
  return value < 1 ? 1.055f * std::pow(value, 0.41666666f) - 0.055f : 1;
}

VisTexels::VisTexels(const IVisTexturePtr& texture, Encoding encoding) {
  if (!texture || !IsTextureConvertible(texture)) return;
  const QORHolder<QORPixelImage> exported(IVisTextureExporter::Export(texture));
  if (!exported) return;
  _image.reset(new QORPixelImage(*exported));  // without the levels, which would go stale
  // Floats go first: the conversion replaces the image with a byte one, whose format the next two
  // lines then test.
  if (_image->GetFloatingPixelsToRead()) *this = ConvertFloatImageToBytes(encoding);
  if (_image->GetFormat() == B8G8R8) _image->ChangeFormat(RGB);
  if (_image->GetFormat() == B8G8R8A8) _image->ChangeFormat(RGBA);
}

bool VisTexels::IsTextureConvertible(const IVisTexturePtr& texture) {
  using enum IVisTextureFormat::Type;
  constexpr IVisTextureFormat::Type Refused[] = {eUnknownFormat,  eDXT1,      eDXT3,        eDXT5,
                                                 eBC4_UNORM,      eBC5_UNORM, eBC6H_UFLOAT, eBC7_UNORM,
                                                 eBC7_UNORM_SRGB, eUndefined};
  // Null passes here, so the constructor tests for it separately.
  return !texture || (texture->GetType() == IVisTextureType::eTexture2D &&
                      std::ranges::count(Refused, texture->GetFormat()) == 0);
}

VisTexels VisTexels::ConvertFloatImageToBytes(Encoding encoding) const {
  const QORPixelImageFormat format = _image->GetFormat();
  VisTexels bytes = MakeBlack(format == RGB_f ? RGB : format == RGBA_f ? RGBA : L);
  const float* value = _image->GetFloatingPixelsToRead();
  // Advances one float for each byte. A linear 0.5 encoded as Gamma becomes about 0.735 and is
  // stored as 187.
  for (unsigned char& byte : bytes.GetBytes())
    byte = VisToByte(encoding == Gamma ? linear_to_gamma_sRGB(*value++) : *value++);
  return bytes;
}

int VisTexels::GetComponentCount() const {
  // Relies on the byte formats being consecutive from L to RGBA; float formats must lie outside
  // that range to count as 0.
  return _image && _image->GetFormat() <= RGBA ? _image->GetFormat() - L + 1 : 0;
}

std::span<unsigned char> VisTexels::GetBytes() const {
  if (!*this) return {};
  return {_image->GetPixelsToModify(), _image->GetPixelsBufferToRead()->GetSize()};
}

VisTexels VisTexels::MakeBlack(QORPixelImageFormat format) const {
  int width, height;
  _image->GetSize(width, height);
  return {width, height, format};
}

VisTexels VisTexels::CopyWithoutAlpha() const {
  return VisTexels(_image->Duplicate(_image->GetFormat() == L ? L : RGB));
}

void VisTexels::MatchSizes(VisTexels& a, VisTexels& b) {
  // On equal counts b is resized: 4 by 2 against 2 by 4 makes b 4 by 2.
  const bool growsFirst = a.GetCount() < b.GetCount();
  QORHolder<QORPixelImage>& smaller = growsFirst ? a._image : b._image;
  int width, height, oldWidth, oldHeight;
  (growsFirst ? b : a)._image->GetSize(width, height);
  smaller->GetSize(oldWidth, oldHeight);
  constexpr int Interpolate = 3;
  if (width != oldWidth || height != oldHeight)
    smaller.reset(smaller->CreateZoomedImage(width, height, Interpolate));
}

IVisTexturePtr VisTexels::MakeTexture() const {
  return *this ? VisTextureFactory::CreateTexture(_image.get(), true, true) : IVisTexturePtr();
}
