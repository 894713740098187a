/*
 * Projects points of the model and hands the queue what to draw there, so pixels are mixed only
 * later, when Draw is called with a range of rows. Markers and dashes both end in DrawSymbol,
 * which leaves runs to the queue unless the geometry has a sheet; then a picture takes its depths
 * from that plane. Images are clipped and copied into a picture at once. Pictures own or share all
 * they need, as they outlast the call that made them.
 */
#include "SoftSprites.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include "Image/QORPixelImage.h"
#include "SoftColor.h"
#include "SoftDrawQueue.h"

namespace {

// A symbol that lies in the plane of the sheet: depth is taken anew at each pixel, not once for
// the whole symbol.
class SheetSymbol final : public SoftPicture {
 public:
  SheetSymbol(const SoftRaster::Vertex& at, const SoftSymbol::Runs& runs, uint32_t color, uint32_t background,
              const SoftRaster::Plane& sheet)
      : SoftPicture({at.GetRow(), at.GetRow()}),
        _x(at.GetColumn()),
        _y(at.GetRow()),
        _runs(runs),
        _color(color),
        _background(background),
        _sheet(sheet) {
    // The range starts empty at the row of the point and grows with the runs; its bottom is
    // exclusive. At row 10, runs from y = -2 to 2 give 8 to 13.
    for (const SoftSymbol::Run& run : *runs)
      _rows = {std::min(_rows.top, _y + run.y), std::max(_rows.bottom, _y + run.y + 1)};
  }

  void Draw(SoftRaster& raster, SoftRaster::Rows rows) const override {
    for (const SoftSymbol::Run& run : *_runs) {
      const int y = _y + run.y;
      if (y < rows.top || y >= rows.bottom) continue;
      for (int x = _x + run.x; x < _x + run.x + run.count; ++x)
        raster.Mix(x, y, _sheet.At(x, y), run.blank ? _background : _color);
    }
  }

 private:
  const int _x, _y;
  const SoftSymbol::Runs _runs;
  const uint32_t _color, _background;
  const SoftRaster::Plane _sheet;
};

}  // namespace

void SoftSprites::DrawSymbol(const float* point, const SoftSymbol::Runs& runs, uint32_t color,
                             uint32_t background) {
  // Only the colour is made opaque; the background, which fills the blank runs, keeps the alpha it
  // came with.
  color |= SoftColor::Opaque;
  const SoftRaster::Plane* const sheet = _geometry.GetSheet();
  if (!sheet) return _queue.AddSymbol(point, runs, color, background);
  SoftRaster::Vertex at;
  if (!_geometry.Project(point, at) || runs->empty()) return;
  // Blank runs count too, since Draw mixes them as well.
  size_t pixelCount = 0;
  for (const SoftSymbol::Run& run : *runs) pixelCount += run.count;
  _queue.AddPicture(std::make_shared<SheetSymbol>(at, runs, color, background, *sheet), pixelCount);
}

void SoftSprites::DrawMarkers(const float* points, int count, QORSymbolType symbol, uint32_t color,
                              uint32_t background) {
  for (int i = 0; i < count; ++i)
    DrawSymbol(points + 3 * size_t(i), SoftSymbol::Get(symbol), color, background);
}

void SoftSprites::DrawDash(const float* point, int length, uint32_t color) {
  // The length becomes an index below, so it must not be negative; the upper limit also bounds how
  // far the table grows.
  length = std::clamp(length, 0, _raster.GetWidth());
  if (std::ssize(_dashes) <= length) _dashes.resize(length + 1);
  SoftSymbol::Runs& dash = _dashes[length];
  // Made on first use and then shared by all dashes of this length. Lengths that were skipped when
  // the table grew stay null until they are asked for.
  if (!dash) dash = std::make_shared<std::vector<SoftSymbol::Run>>(1, SoftSymbol::Run{0, 0, length, false});
  DrawSymbol(point, dash, color, color);
}

namespace {

// The part of an image that may show. Whoever gave the image may change it before it is drawn.
class ImagePicture final : public SoftPicture {
 public:
  ImagePicture(const SoftRaster::Rectangle& place, const SoftRaster::Plane& depths)
      : SoftPicture({place.top, place.bottom}), _depths(depths) {
    _left = place.left, _width = place.right - place.left;
    colors.resize(static_cast<size_t>(_width) * (place.bottom - place.top));
  }

  void Draw(SoftRaster& raster, SoftRaster::Rows rows) const override {
    const int top = GetRows().top;
    for (int y = std::max(rows.top, top); y < std::min(rows.bottom, GetRows().bottom); ++y) {
      // Rows are stored from the top of the picture, not from that of the requested range, which
      // may begin further down.
      const uint32_t* const row = &colors[static_cast<size_t>(y - top) * _width];
      for (int x = 0; x < _width; ++x)
        if (!isStencil || row[x] != 0) raster.Mix(_left + x, y, _depths.At(_left + x, y), row[x]);
    }
  }

  std::vector<uint32_t> colors;  // the first row above
  bool isStencil = false;        // without the pixels that are 0

 private:
  int _left, _width;
  const SoftRaster::Plane _depths;
};

}  // namespace

void SoftSprites::DrawImage(const float* position, const QORPixelImage& image, int dx, int dy, bool centered,
                            uint32_t ownColor, bool isTinted) {
  SoftRaster::Vertex at;
  if (!_geometry.Project(position, at)) return;
  int width, height;
  image.GetSize(width, height);
  constexpr int Far = 1 << 28;  // beyond every picture, and still no overflow
  // Half a pixel in subpixels, so that times the width or height it gives half the image. 64 bits
  // keep these products from overflowing.
  const int64_t half = centered ? SoftRaster::Subpixels / 2 : 0;
  const int left = SoftRaster::GetFirstPixel(at.x - half * width) + std::clamp(dx, -Far, Far);
  // The row just below the image. Rows count downwards, so moving up by dy means subtracting it.
  const int end = SoftRaster::GetFirstPixel(at.y + half * height) - std::clamp(dy, -Far, Far);
  const SoftRaster::Rectangle shown = _raster.GetClip().Intersect({left, end - height, left + width, end});
  if (shown.left >= shown.right || shown.top >= shown.bottom) return;

  // The first row is the lowest.
  const auto picture = std::make_shared<ImagePicture>(shown, _geometry.GetDepths(at));
  picture->isStencil = image.GetFormat() == BILEVEL;
  // Only formats other than RGBA and bits need a converted copy; it is released below, once its
  // pixels have been read.
  QORPixelImage* const copy =
      image.GetFormat() == RGBA || picture->isStencil ? nullptr : image.Duplicate(RGBA);
  unsigned char* const bits = picture->isStencil ? image.CreateUncompressedBitmap() : nullptr;
  const unsigned char* const pixels = picture->isStencil ? bits : (copy ? *copy : image).GetPixelsToRead();
  // Rows of bits are filled up to whole bytes: a width of 10 takes 2 bytes, against 40 in RGBA.
  const size_t rowSize =
      picture->isStencil ? (static_cast<size_t>(width) + 7) / 8 : static_cast<size_t>(width) * 4;
  uint32_t* color = picture->colors.data();
  for (int y = shown.top; pixels && y < shown.bottom; ++y) {
    const unsigned char* const line = pixels + (end - 1 - y) * rowSize;
    if (!picture->isStencil) {
      std::memcpy(color, line + size_t{4} * (shown.left - left), size_t{4} * (shown.right - shown.left));
      color += shown.right - shown.left;
      continue;
    }
    // The leftmost pixel is the highest bit: x = 10 is found in byte 1, shifted by 5. Set bits
    // become opaque and thus never 0, which leaves 0 free to mark those that Draw skips.
    for (int x = shown.left - left; x < shown.right - left; ++x)
      *color++ = line[x / 8] >> (7 - x % 8) & 1 ? ownColor | SoftColor::Opaque : 0;
  }
  if (isTinted && !picture->isStencil) {
    // Averages each channel with the colour and keeps the alpha. The mask drops the bit that the
    // shift brings in from the next channel, and two halves add up to 0xFE at most, so nothing
    // carries over: 0xFF with 0x40 gives 0x7F + 0x20 = 0x9F.
    constexpr uint32_t Halves = 0x7F7F7F;
    for (uint32_t& each : picture->colors)
      each = (each & SoftColor::Opaque) | ((each >> 1 & Halves) + (ownColor >> 1 & Halves));
  }
  ::operator delete(bits);
  if (copy) copy->Release();
  // Without pixels the loop above copied nothing, and the picture is dropped instead of being
  // drawn as zeros.
  if (pixels) _queue.AddPicture(picture, picture->colors.size());
}
