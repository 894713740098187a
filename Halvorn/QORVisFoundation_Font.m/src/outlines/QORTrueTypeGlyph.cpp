#include "outlines/QORTrueTypeGlyph.h"

#include "outlines/QORTrueTypeFont.h"

QORTrueTypeGlyph::QORTrueTypeGlyph(const QORTrueTypeFont& font, char16_t character)
    : SfntGlyph(character), _font(font), _glyphIndex(font.GetSfnt().GetGlyphIndexFromCmapCache(character)) {
  CopyFontMetrics(font);
  top = bottom = right = left = 0;
  font.GetSfnt().ReadGlyphExtentAndAdvance(_glyphIndex, top, bottom, right);
}

HRESULT QORTrueTypeGlyph::LoadOutline(GlyphOutline& outline) {
  return _font.GetOpenTypeFont().LoadOutline(_glyphIndex, outline);
}
