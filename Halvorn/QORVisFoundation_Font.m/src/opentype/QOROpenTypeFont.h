#pragma once

#include <unordered_map>

#include "System/QORListVal.h"
#include "opentype/CffFont.h"
#include "opentype/GlyphOutline.h"
#include "opentype/GposLookup.h"
#include "opentype/QOROpenTypeGlyph.h"
#include "opentype/SfntFont.h"
#include "opentype/SfntGlyphCache.h"
#include "opentype/SfntTables.h"

// A font whose file is read here, without a system service: TrueType and OpenType files, and the fonts of
// collections. A damaged file makes a font that lacks characters. One thread at a time may use it.
//
// Characters that it lacks come from other fonts: those that are linked to it, then the usual ones of this
// machine, in the style of this font where there is one, at last whatever font the screen shows them in.
class QOR_EXPORT QOROpenTypeFont : public SfntFont {
  QORDeclareClass;

  explicit QOROpenTypeFont(int fontIndex);
  // Without a file, and so without characters.
  QOROpenTypeFont();
  ~QOROpenTypeFont() override;

  const QORUnicodeString& GetFamilyName() const { return familyName; }
  // Of the font's table directory in a collection.
  unsigned GetFontFaceOffset() const { return faceOffset; }
  const SfntFontData& GetSfnt() const { return sfnt; }
  SfntTables GetTables(SfntTables::Extent extent = SfntTables::Headers) const {
    return {*this, &sfnt, extent};
  }
  SfntFontData* GetSfntFontData() override { return &sfnt; }
  bool isCFFTablePresent() const { return isCFF; }
  // Of uprights, or -1.
  int GetStemWidth() const { return cff.GetStdVW(); }

  // A character in the present detail, for the life of the font; never null. What no font has looks like
  // character 0.
  QOROpenTypeGlyph* GetGlyph(char16_t code);
  // See SfntFontData::GetGlyphIndicesForRange.
  HRESULT GetAllGlyphIndices(int* indices, char16_t first, char16_t last) const;
  using QORFont::GetAllGlyphIndices;
  // Whether this font itself shows these characters.
  bool CheckIfAllCharactersPresent(int count, const char16_t* codes);
  // E_FAIL for a damaged glyph; its outline is empty.
  HRESULT LoadOutline(int glyph, GlyphOutline& outline) const;

  // For applications that draw characters themselves; see QOROpenTypeGlyph.
  QORRawCollPV GetGlyphOutlineW(char16_t code);
  HRESULT GetGlyphCompositeInfo(char16_t code, int& isComposite, int& componentCount,
                                QORRawCollint& contourCounts);
  HRESULT GetGlyphMetrics(char16_t code, int* vertical, int* horizontal);

  // How two characters that follow one another are moved; see GposRecord::PositionPair. With E_FAIL the
  // kerning value counts.
  HRESULT GetGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstAdjust, GPOSInfo& secondAdjust,
                      bool& markAttachment) const;
  int GetKerningValue(char16_t left, char16_t right) const;
  // A letter as SfntFontData::GetGdefGlyphClass gives it; that of a character without class stays as it is.
  HRESULT GetGDEFInfo(char16_t code, char& glyphClass) const;
  // Names scripts as fonts do: "latn", or "DFLT" for characters of any script.
  static const char* GetCharScript(char16_t code);

  HRESULT GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                          QOR2DGeomTextPolylineList& out) override;
  HRESULT GetTextPolygon(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                         QOR2DGeomTextTriPrimitiveList& out) override;
  bool ShowSmallText(const QORUnicodeString& text, const QOR2DGeomTextAttributeSet& attributes,
                     const QOR2DGeomTextBoundingBox& box, float pixels) override;
  // Along the base line from the start of a text in this font to where the next font goes on; (0, 0) when
  // none does. The attributes may be those of any font.
  QORMathPoint2D GetDistanceForGlyph(const QORUnicodeString& text, const QOROpenTypeFont* nextFont,
                                     const QOR2DGeomTextAttributeSet& attributes);

  // Fonts that help out. These answer the font that has a character and its glyph there, or null and 0.
  //
  // For a character that this font lacks. With -1 a file of the user's own characters should have had it.
  QOROpenTypeFont* GetAssociatedFontForCodeChar(char16_t code, int& found);
  // The same among those files only.
  QOROpenTypeFont* GetAssociatedTTEFont(char16_t code, int& found) const;
  void GetAllAssociatedTTEFonts(QORListValQORUnicodeString& names) const;
  // What helps out a font of this style that isn't of this class; null when no font has the character.
  static QOROpenTypeGlyph* sFindGlyph(char16_t code, QORFontStyle style);
  // A font of the same family in another style, in a file that is named alike.
  static QOROpenTypeFont* GetSameStyleFont(const QOROpenTypeFont* font, int bold, int italic, char16_t code,
                                           int& found);
  static QOROpenTypeFont* GetRequiredFontForStyle(const QORUnicodeString& family,
                                                  const QORUnicodeString& prefix, int bold, int italic,
                                                  char16_t code, int& found);
  static bool CheckFontForFamilyAndStyle(const QORUnicodeString& family, int fontIndex, int bold, int italic);

  // Questions to an open file; see also SfntFont.
  //
  // Of this font's place in it; see SfntFontData::ReadFontMetricsFields.
  HRESULT GetFontMetrics(FILE* file, OTFMetricsStruct& metrics) const;
  using QORFont::GetFontMetrics;
  static int isTablePresent(FILE* file, const char* tag, unsigned faceOffset = 0);
  // Adds a block of the C heap for each pair, which the caller frees: left glyph, right glyph and value, as
  // ints.
  static HRESULT ReadKernTable(FILE* file, QORRawCollPV& pairs, unsigned faceOffset);

  // What the registry keeps about the OpenType fonts; under the font lock.
  static void sInitializeOpenTypeStaticData();
  // Reads the names and the style of one of them. A font error when its file can't be opened.
  static HRESULT ReadTableData(int entry);
  // The same for all, without errors.
  static void sComputeOpenTypeFontGeneralInformation();
  static void sResetOpenTypeEnvironment();
  // How this class reads a TrueType font of the registry; null for other fonts, and with QOR_TTF_R17.
  static QOROpenTypeFont* sGetOTFForTTF(int fontIndex);
  // The font itself if it is of this class, else the answer above.
  static QOROpenTypeFont* sGetOpenTypeFont(QORFont* font);

 protected:
  QORFont& FindSfntGlyph(char16_t code, int& glyph) override;
  TextLayout GetTextLayout() const override { return TextInTextUnits; }
  bool HasBeside(char16_t letter, char16_t other) override;
  bool IsForSymbols() const override { return sfnt.IsForSymbols(); }
  void MeasureCharacters(std::u16string_view text, const QOR2DGeomTextAttributeSet& attributes,
                         std::span<GlyphMeasure> measures) override;

 private:
  struct TextGlyph;
  class MarkedLetter;
  struct PlacedGlyph;
  using Names = QORListValQORUnicodeString;

  int ComputeCapHeight(const OTFMetricsStruct& metrics);

  // The glyph that texts of this version show.
  QOROpenTypeGlyph& GetTextGlyph(char16_t code, unsigned version);
  // The characters of a text whose marks are joined, and how neighbours move one another.
  std::vector<TextGlyph> GetTextGlyphs(std::u16string_view text, const QOR2DGeomTextAttributeSet& attributes);
  std::vector<PlacedGlyph> PlaceGlyphs(const QORUnicodeString& text,
                                       const QOR2DGeomTextAttributeSet& attributes, QORMathPoint2Df& end);

  // Steps of the search for a font that helps out. It goes through a list of family names, to which each font
  // that it meets adds its own: first the links of a name count, then the usual fonts of the machine.
  QOROpenTypeFont* GetAssociatedFontForCodeChar(Names& names, int cursor, char16_t code, int& found);
  QOROpenTypeFont* GetAssociatedFontForCodeCharInternal(Names& names, int cursor, char16_t code, int& found);
  QOROpenTypeFont* GetFontPtrFromValueString(Names& names, const Names& entries, char16_t code, int& found);
  QOROpenTypeFont* GetFontPtrFromValueString(Names& names, const QORUnicodeString& value, char16_t code,
                                             int& found);
  QOROpenTypeFont* GetFontPtrForName(Names& names, const QORUnicodeString& entry);

  unsigned faceOffset = 0;
  SfntFontData sfnt;
  bool isCFF = false;
  CffFont cff;
  QORUnicodeString familyName;
  SfntGlyphCache<QOROpenTypeGlyph> glyphCache;
  std::unordered_map<uint32_t, GPOSInfo> kernedPairs;                  // by both characters
  std::unordered_map<QORUnicodeString, QOROpenTypeFont*> linkedFonts;  // null for links that lead nowhere
};
