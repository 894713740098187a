#pragma once

#include <span>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "textures/IVisTexturePtr.h"

// A copy of a texture's largest level with a byte a channel, red first, for those who compute textures.
class VisTexels {
 public:
  // How floating-point texels become bytes.
  enum Encoding : bool { Linear, Gamma };

  VisTexels() = default;
  // Black.
  VisTexels(int width, int height, QORPixelImageFormat format)
      : _image(new QORPixelImage(width, height, format)) {}
  // Empty when the texture is null or has no such form.
  VisTexels(const IVisTexturePtr& texture, Encoding encoding);
  // Whether it is null, or plain and not compressed.
  static bool IsTextureConvertible(const IVisTexturePtr& texture);

  explicit operator bool() const { return GetComponentCount() > 0; }
  int GetComponentCount() const;
  size_t GetCount() const { return GetBytes().size() / GetComponentCount(); }
  std::span<unsigned char> GetBytes() const;
  unsigned char* operator[](size_t texel) const {
    return _image->GetPixelsToModify() + texel * GetComponentCount();
  }

  // Of the same size.
  VisTexels MakeBlack(QORPixelImageFormat format) const;
  VisTexels CopyWithoutAlpha() const;
  // The one with fewer texels takes the size of the other.
  static void MatchSizes(VisTexels& a, VisTexels& b);
  IVisTexturePtr MakeTexture() const;

 private:
  explicit VisTexels(QORPixelImage* image) : _image(image) {}
  VisTexels ConvertFloatImageToBytes(Encoding encoding) const;

  QORHolder<QORPixelImage> _image;
};

// The sRGB transfer functions, clamped to 0 to 1.
QOR_EXPORT float gamma_to_linear_sRGB(float value);
QOR_EXPORT float linear_to_gamma_sRGB(float value);
// Between 0 to 1 and a byte; towards it values are clamped and truncated.
inline float VisFromByte(unsigned char byte) {
  return byte / 255.0f;
}
inline unsigned char VisToByte(float value) {
  return value >= 1 ? 255 : value > 0 ? static_cast<unsigned char>(value * 255) : 0;
}
