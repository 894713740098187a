/*
 * Saves the colours of an area, lets faces leave marks there, then puts the saved colours back
 * wherever a mark is still seen. Begin fills one Row for each line of the area, and ReplaceMarks
 * reads them again, so the area stays fixed between the two. Where a mark carries a line colour,
 * the depths decide which of its pixels become an outline.
 */
#include "SoftLineDrawing.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "SoftBands.h"
#include "SoftColor.h"
#include "SoftSlope.h"

using SoftColor::GetAlpha;

namespace {

constexpr uint32_t AlphaOfLine = 1;  // what has more is no mark

}  // namespace

// To be called between Begin, which resets the flag, and ReplaceMarks, which looks for lines only
// if it is set.
uint32_t SoftLineDrawing::GetMarkWithLine(const float* color) {
  _hasLines = true;
  return SoftColor::FromRGB(color, AlphaOfLine);
}

// On all processors.
void SoftLineDrawing::ForEachRow(auto&& visit) {
  uint32_t* const colors = _raster.GetColorsToChange();
  const size_t width = static_cast<size_t>(_area.right - _area.left);
  SoftBands::ForEachBand(_raster, [&](SoftRaster::Rows rows) {
    for (int y = std::max(rows.top, _area.top); y < std::min(rows.bottom, _area.bottom); ++y)
      visit(_rows[y - _area.top], y,
            std::span(colors + static_cast<size_t>(y) * _raster.GetWidth() + _area.left, width));
  });
}

void SoftLineDrawing::Begin(const SoftRaster::Rectangle& area, int lineWidth) {
  _area = area.Intersect({0, 0, _raster.GetWidth(), _raster.GetHeight()});
  _lineWidth = lineWidth;
  _hasLines = false;
  // An empty area ends here, as the rows below need a first pixel to take their colour from.
  _hasMarks = _area.left < _area.right && _area.top < _area.bottom;
  if (!_hasMarks) return;
  _raster.SetAlphaKept(true);
  _rows.resize(_area.bottom - _area.top);
  ForEachRow([](Row& row, int, std::span<const uint32_t> colors) {
    row.color = colors.front();
    row.pixels.clear();
    if (std::ranges::any_of(colors, [&](uint32_t color) { return color != row.color; }))
      row.pixels.assign(colors.begin(), colors.end());
  });
}

void SoftLineDrawing::ReplaceMarks() {
  // A second call does nothing until Begin has saved another area.
  if (!std::exchange(_hasMarks, false)) return;
  _raster.SetAlphaKept(false);
  // Each pixel looks at those around it, which have to keep their marks meanwhile.
  if (_hasLines) ForEachRow([this](Row& row, int y, std::span<uint32_t>) { FindLines(row, y); });
  ForEachRow([](Row& row, int, std::span<uint32_t> colors) {
    // Goes before the loop below: with full alpha these pixels no longer count as marks and keep
    // the line's colour.
    for (const int x : row.lines) colors[x] |= SoftColor::Opaque;
    row.lines.clear();
    for (size_t x = 0; x < colors.size(); ++x) {
      // Alpha 0 and 1 are marks and give way to what was saved; from 2 on it is a drawn colour,
      // which stays and becomes opaque.
      const bool isMark = GetAlpha(colors[x]) <= AlphaOfLine;
      colors[x] = !isMark ? colors[x] | SoftColor::Opaque : row.pixels.empty() ? row.color : row.pixels[x];
    }
  });
}

void SoftLineDrawing::FindLines(Row& row, int y) const {
  const uint32_t* const colors = _raster.GetColors() + static_cast<size_t>(y) * _raster.GetWidth();
  for (int x = _area.left; x < _area.right; ++x) {
    if (GetAlpha(colors[x]) == AlphaOfLine && (EndsTowards(x, y, 1, 0) || EndsTowards(x, y, -1, 0) ||
                                               EndsTowards(x, y, 0, 1) || EndsTowards(x, y, 0, -1)))
      row.lines.push_back(x - _area.left);
  }
}

// How much the surface recedes here from pixel to pixel; what begins beside it doesn't count.
float SoftLineDrawing::GetStep(int x, int y) const {
  const size_t place = static_cast<size_t>(y) * _raster.GetWidth() + x;
  const float* const depths = _raster.GetDepths() + place;
  const auto along = [&](bool hasBefore, bool hasAfter, ptrdiff_t step) {
    const float before = hasBefore ? std::abs(depths[0] - depths[-step]) : SoftRaster::Nowhere,
                after = hasAfter ? std::abs(depths[step] - depths[0]) : SoftRaster::Nowhere;
    // The smaller one skips a jump on one side: depths 5, 5.1 and 9 give the middle pixel about
    // 0.1, not 3.9.
    return std::min(before, after);
  };
  return std::max(along(x > _area.left, x + 1 < _area.right, 1),
                  along(y > _area.top, y + 1 < _area.bottom, _raster.GetWidth()));
}

// Whether the surface ends there before something farther, as near as the line is wide, rather than to turn
// away.
bool SoftLineDrawing::EndsTowards(int x, int y, int dx, int dy) const {
  constexpr float Steepest = 3;
  const ptrdiff_t step = static_cast<ptrdiff_t>(dy) * _raster.GetWidth() + dx;
  size_t place = static_cast<size_t>(y) * _raster.GetWidth() + x;
  // Walks from the pixel to the edge, so the line lies on the nearer surface: with width 2 and a
  // last column of 10, columns 9 and 10 get it.
  for (int i = 0; i < _lineWidth; ++i, place += step) {
    const int fromX = x + i * dx, fromY = y + i * dy, toX = fromX + dx, toY = fromY + dy;
    // The border of the area is no outline.
    if (toX < _area.left || toX >= _area.right || toY < _area.top || toY >= _area.bottom) return false;
    const float depth = _raster.GetDepths()[place], gap = _raster.GetDepths()[place + step] - depth,
                noise = SoftSlope::GetLeastStep(depth, _raster.GetHorizon());
    const bool goesOn = _raster.GetColors()[place + step] == _raster.GetColors()[place];
    // Under another mark any gap beyond the noise will do. Under the same one it must also exceed
    // three times the steps around: with steps of 0.1, more than 0.3 above the noise.
    if (gap > noise &&
        (!goesOn || gap > noise + Steepest * std::max(GetStep(fromX, fromY), GetStep(toX, toY))))
      return true;
    // Another surface that is not farther joins here, and what lies behind it doesn't matter.
    if (!goesOn) return false;
  }
  return false;
}
