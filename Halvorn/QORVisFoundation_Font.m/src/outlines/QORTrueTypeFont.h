#pragma once

#include "opentype/QOROpenTypeFont.h"

// A TrueType font as texts from before version 18000 show it: without kerning and without characters of other
// fonts, on a pen that moves by whole units. The OpenType engine reads the file, and serves later texts.
class QOR_EXPORT QORTrueTypeFont : public QOROutlineFont {
  QORDeclareClass;

  explicit QORTrueTypeFont(int fontIndex);

  QOROpenTypeFont& GetOpenTypeFont() { return _openType; }

  HRESULT GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                          QOR2DGeomTextPolylineList& out) override;
  HRESULT GetTextPolygon(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                         QOR2DGeomTextTriPrimitiveList& out) override;

 protected:
  SfntFontData* GetSfntFontData() override { return _openType.GetSfntFontData(); }
  TextLayout GetTextLayout() const override { return TextInFontUnits; }
  void MeasureCharacter(char16_t code, char16_t next, const QOR2DGeomTextAttributeSet& attributes,
                        GlyphMeasure& measure) override;

 private:
  // The font's own glyph, or its sign for missing characters.
  QOROpenTypeGlyph& GetGlyph(char16_t code);
  // Calls append(glyph, x) for each character, in the present detail.
  template <class Append>
  HRESULT PlaceGlyphs(const QORUnicodeString& text, const QOR2DGeomTextAttributeSet& attributes,
                      Append append);

  QOROpenTypeFont _openType;
};
