/*
 * Packs the glyphs of a screen font into one square sheet of coverage, which goes out as a texture
 * or, row by row, to those who draw the letters themselves. AddCharacters has to place the glyphs
 * of a text before LayOut can find them, as LayOut only looks places up and turns them into
 * corners. One mutex guards the places and texels in both, and while GetTexture copies them.
 */
#include "SoftLabelFont.h"

#include <algorithm>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "textures/VisTextureFactory.h"

IVisTexturePtr SoftLabelFont::GetTexture() const {
  const QORHolder<QORPixelImage> image(new QORPixelImage(Size, Size, RGBA));
  unsigned char* const pixels = image->GetPixelsToModify();
  if (!pixels) return {};
  const std::lock_guard lock(_mutex);
  std::fill_n(pixels, 4 * _texels.size(), 0xFF);
  for (size_t i = 0; i < _texels.size(); ++i) pixels[4 * i + 3] = _texels[i];
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

// Side by side, in rows.
bool SoftLabelFont::Add(const QORScreenGlyph& glyph) {
  if (_places.contains(&glyph)) return true;
  // A glyph that would cross the right edge opens a row above the tallest one of the current row:
  // at x 500, a width of 20 gives 520 > 512.
  if (_next.x + glyph.width > Size) _next = {0, _next.y + _rowHeight}, _rowHeight = 0;
  if (glyph.width > Size || _next.y + glyph.height > Size) return false;
  for (int row = 0; row < glyph.height; ++row)
    std::copy_n(glyph.coverage + row * glyph.width, glyph.width, &_texels[(_next.y + row) * Size + _next.x]);
  _places.emplace(&glyph, _next);
  _next.x += glyph.width;
  _rowHeight = std::max(_rowHeight, glyph.height);
  return true;
}

HRESULT SoftLabelFont::AddCharacters(const QORUnicodeString& text) {
  const std::lock_guard lock(_mutex);
  return std::ranges::all_of(_font.GetGlyphs(text), [this](const auto* glyph) { return Add(*glyph); })
             ? S_OK
             : E_FAIL;
}

void SoftLabelFont::GetStringSize(const QORUnicodeString& text, float& width, float& height) const {
  width = static_cast<float>(_font.GetTextWidth(text));
  height = GetHeight();
}

HRESULT SoftLabelFont::LayOut(const QORUnicodeString& text, std::vector<Corner>& corners) {
  const std::lock_guard lock(_mutex);
  int pen = 0;
  for (const QORScreenGlyph* const glyph : _font.GetGlyphs(text)) {
    const auto place = _places.find(glyph);
    // The corners of the characters before the missing one are in the vector by then.
    if (place == _places.end()) return E_FAIL;
    for (const int x : {0, glyph->width}) {
      for (const int y : {glyph->height, 0}) {
        const auto toUV = [](int texel) { return static_cast<float>(texel) / Size; };
        corners.push_back(
            {{static_cast<float>(pen + glyph->left + x), static_cast<float>(glyph->bottom + y), 0},
             {toUV(place->second.x + x), toUV(place->second.y + y)}});
      }
    }
    pen += glyph->advance;
  }
  return S_OK;
}

SoftCharacterFont& SoftCharacterFont::Get() {
  // Never deleted, so that it still works while other static objects are being destroyed.
  static auto* const font = new SoftCharacterFont;
  return *font;
}

SoftLabelFont& SoftCharacterFont::GetLabelFont() {
  static auto* const font = new SoftLabelFont(GetScreenFont(0));
  return *font;
}
