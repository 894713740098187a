#pragma once

#include "SoftRaster.h"
#include "primitives/QORGPTypes.h"

class QORCharacterFont;
class QORFreeTypeTextGP;
class QORFreeTypeTextureFont;
class QORUnicodeString;
class SoftDrawQueue;
class SoftGeometry;

// Draws texts whose letters are pictures.
class SoftTexts {
 public:
  SoftTexts(SoftRaster& raster, const SoftGeometry& geometry, SoftDrawQueue& queue)
      : _raster(raster), _geometry(geometry), _queue(queue) {}

  // Upright, in a font of the screen.
  void Draw(const QORUnicodeString& text, const SoftRaster::Vertex& at, QORAnchorPoint anchor,
            const QORCharacterFont& fonts, int fontIndex, uint32_t color);
  // The letters are parts of a texture; each pixel of it is a unit of the model. The colour has an alpha.
  void Draw(const QORFreeTypeTextGP& gp, const float* textColor);

 private:
  void DrawLetters(const QORFreeTypeTextureFont& font, const float* origin, const float* color,
                   unsigned vertexCount, const float* positions, const float* uvs);

  SoftRaster& _raster;
  const SoftGeometry& _geometry;
  SoftDrawQueue& _queue;
};
