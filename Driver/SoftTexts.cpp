#include "SoftTexts.h"

#include <cstdlib>

#include "Image/QORScreenFont.h"
#include "SoftColor.h"
#include "SoftGlyphs.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeTextureFont.h"
#include "textures/QORTexturePixelImage.h"
#include "twod/ConvertRTL.h"

void SoftTexts::Draw(const QORUnicodeString& text, const SoftRaster::Vertex& at, QORAnchorPoint anchor,
                     const QORCharacterFont& fonts, int fontIndex, uint32_t color) {
  int width, height, descent;
  fonts.GetStringSize(text, &width, &height, &descent, fontIndex);

  int penX = at.GetColumn() - width * (anchor % 3) / 2;
  int baseLine = at.GetRow();
  if (anchor <= BOTTOMRIGHT) baseLine -= descent;
  if (anchor >= TOPLEFT) baseLine += height - descent;

  const SoftRaster::Blending blending(_raster);
  for (const QORScreenGlyph* const glyph : fonts.GetScreenFont(fontIndex).GetGlyphs(text)) {
    for (int y = 0; y < glyph->height; ++y)
      for (int x = 0; x < glyph->width; ++x)
        if (const uint32_t coverage = glyph->coverage[y * glyph->width + x])
          _raster.Pixel(penX + glyph->left + x, baseLine - glyph->bottom - y, at.z,
                        SoftColor::WithAlpha(color, coverage));
    penX += glyph->advance;
  }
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
  if (gp.GetShadow()) {
    gp.GetShadowColor(color);
    gp.GetShadowOffset(offset);
    draw(offset, color);
  }
  if (QORFreeTypeTextureFont* const pen =
          gp.GetOutline() ? font->GetOutlineFont(gp.GetOutlineRadius()) : nullptr) {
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
  const QORTexturePixelImage* const picture = font.GetTexturePixelImage();
  if (!picture) return;
  // Letters of the screen's size need no room around them. The distances go on further than they are needed.
  constexpr int distanceMargin = -4;
  const int margin = font.HasDistances() ? distanceMargin : font.GetFace()->GetSubpixel() ? 0 : 1;
  SoftGlyphs::Texture texture = {picture->GetPixelsToRead(), 0, 0, font.HasDistances(), margin};
  picture->GetSize(texture.width, texture.height);
  SoftGlyphs letters(_raster, _geometry, texture, origin);
  const SoftRaster::Blending blending(_raster);
  for (unsigned vertex = 0; vertex < vertexCount; vertex += 4)
    letters.Draw(positions + 2 * vertex, uvs + 2 * vertex, SoftColor::FromRGBA(color));
}
