#pragma once

#include <array>
#include <memory>
#include <vector>

#include "opentype/CffFont.h"
#include "opentype/GlyphOutline.h"
#include "opentype/GposRecord.h"
#include "opentype/QOROpenTypeGlyph.h"
#include "opentype/SfntFontData.h"
#include "outlines/QOROutlineFont.h"

// A font whose file is read here, without a system service: TrueType and OpenType files, and the fonts of
// collections. A damaged file makes a font that lacks characters.
//
// Characters that it lacks come from other fonts: those that are linked to it, then the usual ones of this
// machine, in the style of this font where there is one.
class QOR_EXPORT QOROpenTypeFont : public QOROutlineFont {
  QORDeclareClass;

  explicit QOROpenTypeFont(int fontIndex);
  ~QOROpenTypeFont() override;

  const QORUnicodeString& GetFamilyName() const { return _familyName; }
  const SfntFontData& GetSfnt() const { return _sfnt; }
  SfntFontData* GetSfntFontData() override { return &_sfnt; }
  bool isCFFTablePresent() const { return _sfnt.HasSfntTable(SfntCFF); }
  // Of uprights, or -1.
  int GetStemWidth() const { return _cff.GetStdVW(); }

  // A character in the present detail, for the life of the font. What no font has looks like character 0.
  QOROpenTypeGlyph& GetGlyph(char16_t code);
  // Whether this font itself shows these characters.
  bool CheckIfAllCharactersPresent(int count, const char16_t* codes);
  // False for a damaged glyph; its outline is empty.
  bool LoadOutline(int glyph, GlyphOutline& outline) const;
  // For applications that draw characters themselves.
  std::vector<GlyphOutlinePoint> GetGlyphOutlineW(char16_t code);
  // Contours of each part that the character is put together from.
  void GetGlyphCompositeInfo(char16_t code, bool& isComposite, std::vector<int>& contourCounts);

  // How two characters that follow one another are moved; see GposRecord. With E_FAIL the kerning value
  // counts.
  HRESULT GetGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstAdjust, GPOSInfo& secondAdjust,
                      bool& isAttachment);
  int GetKerningValue(char16_t left, char16_t right) const;

  HRESULT GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                          QOR2DGeomTextPolylineList& out) override;
  HRESULT GetTextPolygon(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                         QOR2DGeomTextTriPrimitiveList& out) override;
  // From the start of a text to what follows it.
  QORMathPoint2D GetDistanceForGlyph(const QORUnicodeString& text,
                                     const QOR2DGeomTextAttributeSet& attributes);

  // The font that shows a character which this one lacks, and its glyph there; null without one.
  QOROpenTypeFont* GetAssociatedFontForCodeChar(char16_t code, int& glyph);
  // Names scripts as fonts do: "latn", or "DFLT" for characters of any script.
  static const char* GetCharScript(char16_t code);

  // The object that reads an entry of the registry whose font is in use; null for other formats.
  static QOROpenTypeFont* sGetOTFForTTF(int fontIndex);
  // Reads the names and styles of all installed fonts of these formats.
  static void sComputeOpenTypeFontGeneralInformation();

 protected:
  SfntFontData* FindSfntGlyph(char16_t code, int& glyph) override;
  TextLayout GetTextLayout() const override { return TextInTextUnits; }
  void MeasureCharacter(char16_t code, char16_t next, const QOR2DGeomTextAttributeSet& attributes,
                        GlyphMeasure& measure) override;

 private:
  class GlyphCache;
  struct PairAdjustment;
  struct PlacedGlyph;
  // A font that may help out, and those of its family that have the style of this one.
  struct LinkedFont {
    QOROpenTypeFont* font;
    std::vector<QOROpenTypeFont*> inStyle;
  };

  void SetMetrics();
  std::vector<LinkedFont> FindLinkedFonts() const;
  // The glyph that texts of this version show.
  QOROpenTypeGlyph& GetTextGlyph(char16_t code, unsigned version);
  PairAdjustment GetPairAdjustment(char16_t code, char16_t next, const QOR2DGeomTextAttributeSet& attributes);
  std::vector<PlacedGlyph> PlaceGlyphs(const QORUnicodeString& text,
                                       const QOR2DGeomTextAttributeSet& attributes, QORMathPoint2Df& end);

  SfntFontData _sfnt;
  CffFont _cff;
  std::unique_ptr<GposRecord> _gpos;
  QORUnicodeString _familyName;
  std::unique_ptr<std::vector<LinkedFont>> _linkedFonts;  // null until a character is missing
  std::array<std::unique_ptr<GlyphCache>, MaxOutlineDetail + 1> _glyphCaches;  // one for each detail
};
