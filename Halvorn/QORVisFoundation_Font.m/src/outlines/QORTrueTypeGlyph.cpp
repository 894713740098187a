/*
 * Looks the character up in the font's cmap cache once, when the glyph is made, and takes the
 * extents, the advance and later the outline by that glyph index.
 */
#include "outlines/QORTrueTypeGlyph.h"

#include "outlines/QORTrueTypeFont.h"

QORTrueTypeGlyph::QORTrueTypeGlyph(const QORTrueTypeFont& font, char16_t character)
    : SfntGlyph(character), _font(font) {
  CopyFontMetrics(font);
  const SfntTables tables = font.GetOpenTypeFont().GetTables();
  _glyphIndex = tables->GetGlyphIndexFromCmapCache(character);
  top = bottom = right = left = 0;
  tables->ReadGlyphExtentAndAdvance(_glyphIndex, top, bottom, right);
}

HRESULT QORTrueTypeGlyph::LoadOutline(GlyphOutline& outline) {
  return _font.GetOpenTypeFont().LoadOutline(_glyphIndex, outline);
}
