#pragma once

#include "opentype/SfntGlyph.h"

class QORTrueTypeFont;

// A character of a TrueType font: the font's own glyph, or its sign for missing characters.
class QOR_EXPORT QORTrueTypeGlyph : public SfntGlyph {
 public:
  QORTrueTypeGlyph(const QORTrueTypeFont& font, char16_t character);

  char16_t GetCode() const { return code; }
  // To the next character.
  int GetAdvance() const { return right; }

  // How finely curves are drawn.
  float GetScale() const { return _TessellationFactor; }
  void SetScale(float scale) { SetTessellationFactor(scale); }

  // Of GlyphOutlinePoint. The points belong to the glyph.
  QORRawCollPV GetRawOutline() { return GetPoints(GlyphOutlinePoint::TrueType); }

 private:
  HRESULT LoadOutline(GlyphOutline& outline) override;

  const QORTrueTypeFont& _font;
  int _glyphIndex;
};
