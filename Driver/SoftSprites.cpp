#include "SoftSprites.h"

#include <algorithm>

#include "Image/QORPixelImage.h"
#include "SoftColor.h"
#include "SoftDrawQueue.h"

void SoftSprites::DrawSymbol(const float* point, const SoftSymbol::Runs& runs, uint32_t color,
                             uint32_t background) {
  _queue.AddSymbol(point, runs, color | SoftColor::Opaque, background);
}

void SoftSprites::DrawMarkers(const float* points, int count, QORSymbolType symbol, uint32_t color,
                              uint32_t background) {
  for (int i = 0; i < count; ++i)
    DrawSymbol(points + 3 * size_t(i), SoftSymbol::Get(symbol), color, background);
}

void SoftSprites::DrawImage(const float* position, const QORPixelImage& image, int dx, int dy, bool centered,
                            uint32_t stencilColor) {
  SoftRaster::Vertex at;
  if (!_geometry.Project(position, at)) return;
  int width, height;
  image.GetSize(width, height);
  constexpr int Far = 1 << 30;  // beyond every picture, and still no overflow
  const int left = at.GetColumn() + std::clamp(dx, -Far, Far) - (centered ? width / 2 : 0);
  const int bottom = at.GetRow() - std::clamp(dy, -Far, Far) + (centered ? height / 2 : 0);

  // Bits show the given colour; other pictures have colours of their own.
  const bool isStencil = image.GetFormat() == BILEVEL;
  QORPixelImage* const copy = image.GetFormat() == RGBA || isStencil ? nullptr : image.Duplicate(RGBA);
  const QORPixelImage& source = copy ? *copy : image;
  unsigned char* const bits = isStencil ? image.CreateUncompressedBitmap() : nullptr;
  const unsigned char* const pixels = isStencil ? bits : source.GetPixelsToRead();
  const size_t rowSize = isStencil ? (static_cast<size_t>(width) + 7) / 8 : static_cast<size_t>(width) * 4;
  const SoftRaster::Blending blending(_raster);
  for (int row = 0; pixels && row < height; ++row) {
    const unsigned char* const line = pixels + row * rowSize;
    for (int x = 0; x < width; ++x) {
      uint32_t color = stencilColor | SoftColor::Opaque;
      if (!isStencil)
        std::copy_n(line + 4 * x, 4, reinterpret_cast<unsigned char*>(&color));
      else if (!(line[x / 8] >> (7 - x % 8) & 1))
        continue;
      _raster.Pixel(left + x, bottom - row, at.z, color);
    }
  }
  ::operator delete(bits);
  if (copy) copy->Release();
}
