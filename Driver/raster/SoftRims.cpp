/*
 * Draws outlines around parts with the help of an array that tells which part is seen at each
 * pixel. MakeShader gives out a shader that writes its part's number there while faces are drawn.
 * Draw then colours the noted pixels that lie near an edge in that array, and empties it for the
 * next round.
 */
#include "SoftRims.h"

#include <algorithm>
#include <utility>

#include "SoftBands.h"

// It is only asked for pixels that are seen, and leaves them as they are.
class SoftRims::Note final : public SoftShader {
 public:
  explicit Note(SoftRims& rims) : _rims(rims), _part(static_cast<uint32_t>(rims._parts.size())) {}

  void Shade(const SoftTriangle&, int x, int y, int count, uint32_t* colors) const override {
    std::fill_n(&_rims._seen[static_cast<size_t>(y) * _rims._raster.GetWidth() + x], count, _part);
    std::fill_n(colors, count, 0);
  }

 private:
  SoftRims& _rims;
  const uint32_t _part;
};

std::shared_ptr<const SoftShader> SoftRims::MakeShader(const Look& look) {
  _seen.resize(static_cast<size_t>(_raster.GetWidth()) * _raster.GetHeight());
  // The exchange stands first so that each call clears the flag. Equal looks in a row then share
  // one part.
  if (std::exchange(_isNewPart, false) || _parts.empty() || _parts.back() != look) _parts.push_back(look);
  return std::make_shared<Note>(*this);
}

void SoftRims::Draw(const SoftRaster::Rectangle& view) {
  if (_parts.empty()) return;
  uint32_t* const colors = _raster.GetColorsToChange();
  SoftBands::ForEachBand(_raster, [&](SoftRaster::Rows rows) {
    for (int y = rows.top; y < std::min(rows.bottom, _raster.GetHeight()); ++y)
      for (int x = 0; x < _raster.GetWidth(); ++x) {
        const size_t place = static_cast<size_t>(y) * _raster.GetWidth() + x;
        if (_seen[place] != 0 && IsOnRim(x, y, view)) colors[place] = _parts[_seen[place] - 1].color;
      }
  });
  // The next resize in MakeShader fills the emptied array with zeros, which mean no part.
  _seen.clear();
  _parts.clear();
}

bool SoftRims::IsOnRim(int x, int y, const SoftRaster::Rectangle& view) const {
  const int width = _raster.GetWidth(), height = _raster.GetHeight();
  const uint32_t part = _seen[static_cast<size_t>(y) * width + x];
  const Look& look = _parts[part - 1];
  // Beyond the view the look decides. Within the view, but off the picture, nothing ends.
  const auto ends = [&](int atX, int atY) {
    if (atX < view.left || atX >= view.right || atY < view.top || atY >= view.bottom) return look.followsView;
    return atX >= 0 && atX < width && atY >= 0 && atY < height &&
           _seen[static_cast<size_t>(atY) * width + atX] != part;
  };
  // The rim lies inside the part: with width 2 and a left edge at column 9, columns 9 and 10 are
  // marked.
  for (int i = 1; i <= look.width; ++i)
    if (ends(x - i, y) || ends(x + i, y) || ends(x, y - i) || ends(x, y + i)) return true;
  return false;
}
