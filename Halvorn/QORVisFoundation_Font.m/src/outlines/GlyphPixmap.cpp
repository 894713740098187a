/*
 * Shrinks the one-byte picture of a glyph to the size a text needs and colours it, with the
 * coverage as opacity. BoxFilter does the averaging for both uses: ScaleGlyphPixmap makes a
 * picture of its own, which AddGlyphPixmapToList appends to a list, and PlaceGlyphsForShow2DText
 * writes straight into the picture of a whole text. From scale 1 on nothing is averaged.
 */
#include "outlines/GlyphPixmap.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "Image/QORPixelImage.h"
#include "fonts/QOR2DGeomText.h"

GlyphPixmap::~GlyphPixmap() {
  if (image) image->Release();
}

namespace {

// Keeps the division in BoxFilter::GetEnd away from zero.
constexpr float MinScale = 0.01f;

// Averages the pixels of a glyph that fall on each pixel of a smaller picture.
class BoxFilter {
 public:
  // The picture's pixel (x, y) lies at (x - left, y - bottom) from the glyph's lower left corner.
  BoxFilter(const GlyphPixmap& glyph, float scale, float left = 0, float bottom = 0)
      : _scale(scale), _left(left), _bottom(bottom), _pixels(glyph.image->GetPixelsToRead()) {
    glyph.image->GetSize(_width, _height);
    _sums.resize(static_cast<size_t>(_width));
  }

  // Calls draw(x, y, coverage) for each pixel of a rectangle, its end excluded.
  template <class Draw>
  void Run(int x0, int x1, int y0, int y1, Draw draw) {
    // Rows and columns are consumed in one pass: each box starts where the last one ended, so no
    // pixel of the glyph counts twice. Pixels must therefore be visited in ascending order.
    if (!_pixels) return;
    for (int y = y0, row = 0; y < y1; ++y) {
      // At least 1, as a place behind the glyph's end gets no rows; it then has the sum 0 and
      // coverage 0 instead of a division by zero.
      const int endRow = GetEnd(y, _bottom, _height), rows = std::max(1, endRow - row);
      std::fill(_sums.begin(), _sums.end(), 0);
      for (; row < endRow; ++row) {
        const unsigned char* const pixels = _pixels + static_cast<size_t>(row) * _width;
        for (int column = 0; column < _width; ++column) _sums[column] += pixels[column];
      }
      for (int x = x0, column = 0; x < x1; ++x) {
        const int endColumn = GetEnd(x, _left, _width), columns = std::max(1, endColumn - column);
        int64_t sum = 0;
        for (; column < endColumn; ++column) sum += _sums[column];
        draw(x, y, static_cast<unsigned char>(sum / (int64_t{columns} * rows)));
      }
    }
  }

 private:
  // Behind the last pixel of the glyph that belongs to this place.
  int GetEnd(int place, float offset, int size) const {
    // Rounded to the nearest column. At scale 0.375 without offset the ends are 3, 5 and 8, so the
    // boxes take 3, 2 and 3 columns.
    return std::min(static_cast<int>((static_cast<float>(place + 1) - offset) / _scale + 0.5f), size);
  }

  const float _scale, _left, _bottom;
  const unsigned char* const _pixels;
  int _width = 0, _height = 0;
  std::vector<int> _sums;  // of each column
};

}  // namespace

QORPixelImage* ScaleGlyphPixmap(const GlyphPixmap& glyph, float scale, const unsigned char* colour) {
  if (!glyph.image) return nullptr;
  scale = std::max(scale, MinScale);
  int width, height;
  glyph.image->GetSize(width, height);
  // Rounded up so that a partly covered edge keeps its pixel: 10 pixels at scale 0.25 make 3.
  const int newWidth = static_cast<int>(std::ceil(static_cast<float>(width) * scale));
  const int newHeight = static_cast<int>(std::ceil(static_cast<float>(height) * scale));
  if (scale >= 1) return glyph.image->CreateZoomedImage(newWidth, newHeight, 1);
  if (newWidth < 1 || newHeight < 1) return nullptr;
  auto* const result = new QORPixelImage(newWidth, newHeight, RGBA);
  unsigned char* pixel = result->GetPixelsToModify();
  if (!pixel || !glyph.image->GetPixelsToRead()) {
    result->Release();
    return nullptr;
  }
  result->SetXPixelSize(glyph.image->GetXPixelSize());
  result->SetYPixelSize(glyph.image->GetYPixelSize());
  // The pointer just moves on, which works because Run starts at 0 and goes along each row before
  // the next.
  BoxFilter(glyph, scale).Run(0, newWidth, 0, newHeight, [&](int, int, unsigned char coverage) {
    std::copy(colour, colour + 3, pixel);
    pixel[3] = coverage;
    pixel += 4;
  });
  return result;
}

void AddGlyphPixmapToList(const GlyphPixmap& glyph, float scale, const unsigned char* colour,
                          QOR2DGeomTextPixmapList& list) {
  using Entry = QOR2DGeomTextPixmapList::Entry;
  constexpr int step = 10;
  if (list.count == list.capacity) {
    // The list changes only after success: a failed realloc leaves the old block valid, and no
    // picture has been made yet that would need a release.
    void* const block =
        std::realloc(list.entries, sizeof(Entry) * (static_cast<size_t>(list.capacity) + step));
    if (!block) return;
    list.entries = static_cast<Entry*>(block);
    list.capacity += step;
  }
  list.entries[list.count++] = {scale * glyph.originX, scale * glyph.originY, 0, 0,
                                ScaleGlyphPixmap(glyph, scale, colour)};
}

void PlaceGlyphsForShow2DText(const GlyphPixmap& glyph, const float* position, float scale,
                              const unsigned char* colour, QOR2DGeomTextPixmap& target) {
  scale = std::max(scale, MinScale);
  if (scale >= 1 || !glyph.image || !target.image) return;
  unsigned char* const pixels = target.image->GetPixelsToModify();
  if (!pixels) return;
  int width, height, targetWidth, targetHeight;
  glyph.image->GetSize(width, height);
  target.image->GetSize(targetWidth, targetHeight);
  const float left = position[0] - glyph.originX * scale, bottom = position[1] - glyph.originY * scale;
  // Limited before the conversion, since a float too large for an int is undefined there. A glyph
  // wholly to the right gets x0 equal to x1 and draws nothing.
  const auto clip = [](float value, int size) {
    return static_cast<int>(std::clamp(value, 0.f, static_cast<float>(size)));
  };
  const int x0 = clip(left, targetWidth), y0 = clip(bottom, targetHeight);
  // One more pixel for the part that a fractional position pushes over. With left 2.75, width 10
  // and scale 0.25 the end is 5.25; pixel 5 still gets the last column, so x1 must be 6.
  const int x1 = clip(left + static_cast<float>(width) * scale + 1, targetWidth);
  const int y1 = clip(bottom + static_cast<float>(height) * scale + 1, targetHeight);
  BoxFilter(glyph, scale, left, bottom).Run(x0, x1, y0, y1, [&](int x, int y, unsigned char coverage) {
    unsigned char* const pixel = pixels + 4 * (static_cast<size_t>(y) * targetWidth + x);
    std::copy(colour, colour + 3, pixel);
    // A neighbour's opacity of 200 survives where this glyph only covers 50.
    pixel[3] = std::max(pixel[3], coverage);
  });
}
