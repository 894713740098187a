#pragma once

#include "opentype/QOROpenTypeFont.h"
#include "outlines/QORTrueTypeGlyph.h"

using EnvTrueTypeFontGeneralInformationType = EnvSfntFontGeneralInformationType;

// A TrueType font as texts from before version 18000 show it: without kerning and without characters of other
// fonts, on a pen that moves by whole units. The OpenType engine reads the file, and serves later texts and
// small ones.
class QOR_EXPORT QORTrueTypeFont : public SfntFont {
  QORDeclareClass;

  explicit QORTrueTypeFont(int fontIndex);
  // Without a file, and so without characters.
  QORTrueTypeFont();

  QOROpenTypeFont& GetOpenTypeFont() { return _openType; }
  const QOROpenTypeFont& GetOpenTypeFont() const { return _openType; }
  const SfntFontData& GetSfnt() const { return _openType.GetSfnt(); }

  // A character in the present detail, for the life of the font; never null.
  QORTrueTypeGlyph* GetGlyph(char16_t code);
  // For applications that draw characters themselves; see QORTrueTypeGlyph.
  QORRawCollPV GetGlyphOutlineW(char16_t code) { return GetGlyph(code)->GetRawOutline(); }
  HRESULT GetGlyphMetrics(char16_t code, int* vertical, int* horizontal);

  // In font units: the text's matrix is still to be applied.
  HRESULT GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                          QOR2DGeomTextPolylineList& out) override;
  HRESULT GetTextPolygon(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                         QOR2DGeomTextTriPrimitiveList& out) override;

  bool ShowSmallText(const QORUnicodeString& text, const QOR2DGeomTextAttributeSet& attributes,
                     const QOR2DGeomTextBoundingBox& box, float pixels) override {
    return !sTTFR17 && _openType.ShowSmallText(text, attributes, box, pixels);
  }

  // Questions to an open file; see also SfntFont.
  //
  // Those of columns where the font has such; see SfntFontData::ReadFontMetricsFields.
  HRESULT GetFontMetrics(FILE* file, TTFMetricsStruct& metrics) const;
  using QORFont::GetFontMetrics;
  // The cell of a character: it reaches from 0 to the advance.
  HRESULT GetCharBoundingBox(FILE* file, char16_t code, int& top, int& bottom, int& right, int& left) const;

  // What the registry keeps about the TrueType fonts, those of collections among them; under the font lock.
  static void sInitializeTrueTypeStaticData();
  // Reads the names and the style of one of them. A font error when its file can't be opened.
  static void ReadTableData(int entry);
  // The same for all, without errors.
  static void sComputeTrueTypeFontGeneralInformation();
  static void sResetTrueTypeEnvironment();

  static EnvTrueTypeFontGeneralInformationType* sEnvTrueTypeFontGenInfo;
  static int sEnvTrueTypeFontCount;
  static bool sEnvTrueTypeFontGenInfoFilled;

 protected:
  SfntFontData* GetSfntFontData() override { return _openType.GetSfntFontData(); }
  TextLayout GetTextLayout() const override { return TextInFontUnits; }
  bool HasBeside(char16_t, char16_t other) override {
    return GetSfnt().GetGlyphIndexFromCmapCache(other) > 0;
  }
  void MeasureCharacter(char16_t code, const QOR2DGeomTextAttributeSet& attributes,
                        GlyphMeasure& measure) override;

 private:
  // Calls append(glyph, offset) for each character, in the present detail, which then is full again.
  template <class Append>
  HRESULT PlaceGlyphs(const QORUnicodeString& text, const QOR2DGeomTextAttributeSet& attributes,
                      Append append);

  QOROpenTypeFont _openType;
  SfntGlyphCache<QORTrueTypeGlyph> _glyphCache;
};
