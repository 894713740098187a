// What QORFont answers about the characters of an open file.
#include "fonts/QORFont.h"
#include "opentype/SfntFontData.h"

// Success means that both tables are there, not that the font has the character. On E_FAIL, glyph
// is left as it was.
HRESULT QORFont::GetGlyphIndex(FILE* file, char16_t code, int& glyph, unsigned faceOffset) {
  SfntFontData data;
  data.LoadSfntHeaders(file, faceOffset);
  if (!data.HasSfntTable(SfntCmap) || !data.HasSfntTable(SfntMaxp)) return E_FAIL;
  glyph = data.GetGlyphIndexFromCmapCache(code);
  return S_OK;
}

// The "maxp" table isn't required here. The caller owns the array, which must have room for the
// whole range.
HRESULT QORFont::GetAllGlyphIndices(FILE* file, int* glyphs, unsigned first, unsigned last,
                                    unsigned faceOffset) {
  SfntFontData data;
  data.LoadSfntHeaders(file, faceOffset);
  if (!glyphs || !data.HasSfntTable(SfntCmap)) return E_FAIL;
  data.GetGlyphIndicesForRange(glyphs, first, last);
  return S_OK;
}
