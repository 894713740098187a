/*
 * Finds places for glyph pictures in one single-channel texture and copies them there.
 * SetDimensions just empties the packer and marks the texture as outdated; the next Pack or
 * Texture makes the new one through CreateTexture, which raises the generation. When Pack answers
 * FontStatusAtlasFull, the caller makes room with PackingTry and packs its pictures again.
 */
#include "texturefonts/QORFreeTypeTextureAtlas.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "System/QORReferenceCount.h"
#include "textures/QORTexturePixelImage.h"

QORFreeTypeTextureAtlas::QORFreeTypeTextureAtlas(unsigned width, unsigned height) {
  constexpr unsigned usualPlaces = 128;
  _packer.Reserve(usualPlaces);
  SetDimensions(width, height);
}

QORFreeTypeTextureAtlas::~QORFreeTypeTextureAtlas() {
  if (_texture) _texture->Release();
}

void QORFreeTypeTextureAtlas::SetDimensions(unsigned width, unsigned height) {
  _width = width;
  _height = height;
  _packer.Reset(static_cast<int>(width), static_cast<int>(height));
  _isCurrent = false;
}

bool QORFreeTypeTextureAtlas::CanGrow(double factor) const {
  constexpr double maxSize = 2048;
  return std::max(_width, _height) * factor <= maxSize;
}

bool QORFreeTypeTextureAtlas::PackingTry(unsigned attempt) {
  if (attempt == 0) return true;
  // The factor applies to the present size: 1 for attempt 1, which therefore works at the size
  // limit too, and 2 for attempt 2.
  const double factor = std::pow(2, attempt - 1);
  if (attempt > 1 && !CanGrow(factor)) return false;
  SetDimensions(static_cast<unsigned>(_width * factor), static_cast<unsigned>(_height * factor));
  return true;
}

bool QORFreeTypeTextureAtlas::CouldHold(std::span<const Size> pictures) const {
  // An atlas of 512 gets factor 4 and is tried at 2048. A side of 0 would pass CanGrow for ever,
  // hence the test for it.
  int factor = 1;
  while (_width > 0 && _height > 0 && CanGrow(2 * factor)) factor *= 2;
  QORVisRectPacker packer;
  packer.Reset(static_cast<int>(_width) * factor, static_cast<int>(_height) * factor);
  // Has to match what Pack adds, or the answer would not hold for real packing.
  const int marginX = 2 * static_cast<int>(_paddingX), marginY = 2 * static_cast<int>(_paddingY);
  return std::ranges::all_of(pictures, [&](const Size& size) {
    int place[4];
    return packer.Pack(size.width + marginX, size.height + marginY, place);
  });
}

HRESULT QORFreeTypeTextureAtlas::CreateTexture(unsigned newWidth, unsigned newHeight) {
  if (_isCurrent) return S_OK;
  SetDimensions(newWidth, newHeight);
  const int width = static_cast<int>(_width), height = static_cast<int>(_height);
  // Who still draws letters from the former one keeps it as it is.
  if (_texture && !QORIsHeldOnce(_texture)) std::exchange(_texture, nullptr)->Release();
  if (!_texture)
    _texture = new QORTexturePixelImage(width, height, L);
  else
    _texture->Modify(width, height, L, nullptr, QORPixelsOwn);
  if (!_texture || !_texture->IsValid()) return E_FAIL;
  _isCurrent = true;
  // The first texture gets generation 1, so 0 is free to mean a picture that is in no texture.
  ++_generation;
  return S_OK;
}

FreetypeFontStatus QORFreeTypeTextureAtlas::Pack(const unsigned char* image, unsigned width, unsigned height,
                                                 unsigned marginX, unsigned marginY, float* uv) {
  if (FAILED(CreateTexture(_width, _height))) return FontStatusNoTexture;
  marginX += _paddingX;
  marginY += _paddingY;
  int place[4];
  if (!_packer.Pack(static_cast<int>(width + 2 * marginX), static_cast<int>(height + 2 * marginY), place))
    return FontStatusAtlasFull;
  // The packer's place includes the margins. A picture of 10 x 12 with padding 4 asks for 18 x 20;
  // placed at (0, 0), it starts at (4, 4) and ends at (14, 16).
  const int x = place[0] + static_cast<int>(marginX), y = place[1] + static_cast<int>(marginY);
  const int right = x + static_cast<int>(width), top = y + static_cast<int>(height);
  // An empty picture still gets a place and texture coordinates, but there is nothing to copy.
  if (width && height) {
    QORPixelImage* const picture = new QORPixelImage(static_cast<int>(width), static_cast<int>(height), L,
                                                     const_cast<unsigned char*>(image), QORPixelsKeep);
    _texture->InsertPixelImage(x, y, picture);
    _texture->SetImagePixelsModification();
    picture->Release();
  }
  uv[0] = static_cast<float>(x) / Width();
  uv[1] = static_cast<float>(y) / Height();
  uv[2] = static_cast<float>(right) / Width();
  uv[3] = static_cast<float>(top) / Height();
  return FontStatusOk;
}

unsigned QORFreeTypeTextureAtlas::Texture() {
  return SUCCEEDED(CreateTexture(_width, _height)) ? _texture->GetStorageID() : 0;
}
