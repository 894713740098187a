/*
 * Turns texts into pictures for the draw queue, which carry all they need to be painted row by
 * row. A screen font gives a ScreenText, which mixes the coverage of each glyph into the raster
 * upright; a texture font gives quads of letters, which DrawLetters gathers in a SoftGlyphs along
 * with the projection and the clip of the moment. In both cases a picture without pixels is not
 * queued.
 */
#include "SoftTexts.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

#include "Image/QORScreenFont.h"
#include "SoftColor.h"
#include "SoftDrawQueue.h"
#include "SoftGlyphs.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeTextureFont.h"
#include "textures/QORTexturePixelImage.h"
#include "twod/ConvertRTL.h"

namespace {

class ScreenText final : public SoftPicture {
 public:
  ScreenText(SoftRaster::Rows rows, std::vector<const QORScreenGlyph*> glyphs, int penX, int baseLine,
             const SoftRaster::Plane& depths, uint32_t color)
      : SoftPicture(rows),
        _glyphs(std::move(glyphs)),
        _penX(penX),
        _baseLine(baseLine),
        _depths(depths),
        _color(color) {}

  void Draw(SoftRaster& raster, SoftRaster::Rows rows) const override {
    // Starts from a copy, since the picture stays unchanged and each call goes through the whole
    // text again, for whatever rows it is given.
    int penX = _penX;
    for (const QORScreenGlyph* const glyph : _glyphs) {
      const int bottom = _baseLine - glyph->bottom;  // the row of the picture that is y = 0
      // Glyph rows count up, picture rows down, and rows.bottom is itself outside. With y = 0 on
      // row 20, a height of 10 and the rows 12 to 16, y runs from 5 to 8, which are the rows 15 to
      // 12.
      const int first = std::max(0, bottom - rows.bottom + 1),
                end = std::min(glyph->height, bottom - rows.top + 1);
      for (int y = first; y < end; ++y)
        for (int x = 0; x < glyph->width; ++x)
          if (const uint32_t coverage = glyph->coverage[y * glyph->width + x])
            Mix(raster, penX + glyph->left + x, bottom - y, SoftColor::WithAlpha(_color, coverage));
      penX += glyph->advance;
    }
  }

 private:
  void Mix(SoftRaster& raster, int x, int y, uint32_t color) const {
    raster.Mix(x, y, _depths.At(x, y), color);
  }

  // Borrowed from the font, not owned: they must last until the picture has been drawn.
  const std::vector<const QORScreenGlyph*> _glyphs;
  const int _penX, _baseLine;
  const SoftRaster::Plane _depths;
  const uint32_t _color;
};

}  // namespace

void SoftTexts::Draw(const QORUnicodeString& text, const SoftRaster::Vertex& at, QORAnchorPoint anchor,
                     const QORCharacterFont& fonts, int fontIndex, uint32_t color) {
  int width, height, descent;
  fonts.GetStringSize(text, &width, &height, &descent, fontIndex);
  constexpr int64_t Half = SoftRaster::Subpixels / 2;
  // The remainder tells how many half widths the text moves to the left: 0, 1 or 2. A text 40
  // pixels wide with remainder 1 starts 20 pixels before the point.
  const int penX = SoftRaster::GetFirstPixel(at.x - Half * width * (anchor % 3));
  int baseLine = SoftRaster::GetFirstPixel(at.y) - 1;
  // With a height of 12 and a descent of 3, the bottom anchors raise the baseline by 3 rows and
  // the top ones lower it by 9. Those between leave it at the point.
  if (anchor <= BOTTOMRIGHT) baseLine -= descent;
  if (anchor >= TOPLEFT) baseLine += height - descent;

  std::vector<const QORScreenGlyph*> glyphs = fonts.GetScreenFont(fontIndex).GetGlyphs(text);
  SoftRaster::Rows rows{baseLine, baseLine};
  size_t pixelCount = 0;
  for (const QORScreenGlyph* const glyph : glyphs) {
    // A glyph of height 10 whose bottom is -3, on baseline 100, fills the rows 94 to 103, so top
    // becomes 94 and bottom 104, one past the last.
    rows.top = std::min(rows.top, baseLine - glyph->bottom - glyph->height + 1);
    rows.bottom = std::max(rows.bottom, baseLine - glyph->bottom + 1);
    pixelCount += static_cast<size_t>(glyph->width) * glyph->height;
  }
  if (pixelCount != 0)
    _queue.AddPicture(
        std::make_shared<ScreenText>(rows, std::move(glyphs), penX, baseLine, _geometry.GetDepths(at), color),
        pixelCount);
}

void SoftTexts::Draw(const QORFreeTypeTextGP& gp, const float* textColor) {
  QORFreeTypeTextureFont* const font = gp.GetTextureFont();
  if (!font) return;
  const QORMathPointf& position = gp.GetPosition();
  const int isFlipped = gp.GetUseInvertFlag() && gp.GetInvertFlag();
  const auto draw = [&](const float* offset, const float* color) {
    int first;
    unsigned vertexCount, positionSize, uvSize;
    const float *positions, *uvs;
    auto layout = QORFreeTypeTextGP::Quads2D;
    if (FAILED(gp.Get(first, positions, vertexCount, positionSize, uvs, uvSize, layout, isFlipped))) return;
    const float origin[3] = {offset[0], offset[1], position.z + offset[2]};
    DrawLetters(*font, origin, color, vertexCount, positions, uvs);
  };
  float color[4], offset[3];
  // Shadow, outline and letters are queued in this order, from the back to the front.
  if (gp.GetShadow()) {
    gp.GetShadowColor(color);
    gp.GetShadowOffset(offset);
    draw(offset, color);
  }
  if (QORFreeTypeTextureFont* const pen =
          gp.GetOutline() ? font->GetOutlineFont(gp.GetOutlineRadius()) : nullptr) {
    // Only the depth is left for the origin, because TesselateString2D gets x and y of the
    // position itself.
    const float origin[3] = {0, 0, position.z};
    unsigned vertexCount;
    float *positions, *uvs;
    gp.GetOutlineColor(color);
    if (SUCCEEDED(pen->TesselateString2D(ConvertRTL(gp.GetString()), position.x, position.y,
                                         gp.GetBasePoints(), isFlipped, nullptr, vertexCount, &positions,
                                         &uvs)))
      DrawLetters(*pen, origin, color, vertexCount, positions, uvs);
    std::free(positions);
    std::free(uvs);
  }
  constexpr float nowhere[3] = {};
  draw(nowhere, textColor);
}

void SoftTexts::DrawLetters(const QORFreeTypeTextureFont& font, const float* origin, const float* color,
                            unsigned vertexCount, const float* positions, const float* uvs) {
  QORTexturePixelImage* const picture = font.GetTexturePixelImage();
  if (!picture) return;
  // Letters of the screen's size need no room around them. The distances go on further than they are needed.
  constexpr int distanceMargin = -4;
  // Distances decide first, whatever the face says; only a font without them asks whether its face
  // is subpixel.
  const int margin = font.HasDistances() ? distanceMargin : font.GetFace()->GetSubpixel() ? 0 : 1;
  SoftGlyphs::Texture texture = {
      QORHold<QORPixelImage>(picture), picture->GetPixelsToRead(), 0, 0, font.HasDistances(), margin};
  // Fills in the two zeros above, so it has to come before the texture is moved into the letters.
  picture->GetSize(texture.width, texture.height);
  const auto letters = std::make_shared<SoftGlyphs>(_geometry.GetProjection(), _raster.GetClip(),
                                                    std::move(texture), origin, SoftColor::FromRGBA(color));
  // Four corners make a letter, each with two floats: the third letter starts at vertex 8 and so
  // at float 16.
  for (unsigned vertex = 0; vertex < vertexCount; vertex += 4)
    letters->Add(positions + 2 * vertex, uvs + 2 * vertex);
  // The queue is told the work, not the area: 100 pixels count as 800 here, but as 100 in a
  // ScreenText.
  constexpr size_t WorkOfPixel = 8;  // each takes samples
  if (letters->GetPixelCount() != 0) _queue.AddPicture(letters, WorkOfPixel * letters->GetPixelCount());
}
