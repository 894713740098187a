#pragma once

#include <memory>

#include "fonts/QORFont.h"

class OutlineGlyph;

// A slot of an outline font's glyph table. The font deletes the description, not the entry.
class QOR_EXPORT GlyphTableEntry : public OutlineSupportBase {
 public:
  static constexpr int16_t NoMetrics = -30000;  // value of top until metrics were read

  int16_t top = NoMetrics, bottom = -NoMetrics, right = NoMetrics, left = -NoMetrics;
  uint16_t glyphIndex = 0;  // 0 when there is none
  OutlineGlyph* description = nullptr;
};

// Names and style of an installed font, as its file gives them.
struct EnvOutlineFontHeaderType {
  static constexpr uint16_t NoCapHeight = 60000;

  std::string FamilyName, FullName, FontName;
  // For lists that users see.
  std::string ShortTabName, LongTabName;
  int16_t IsVariablePitch = -1;
  int32_t PCLStrokeWeight = -1000;  // 3 is bold
  std::string Weight;
  int16_t Width = -1000;  // 0 normal, negative narrower
  float ItalicAngle = -1000;
  int16_t IsItalic = -1, IsBold = -1;
  uint16_t CapHeight = NoCapHeight;
};

struct EnvOutlineFontGeneralInformationType {
  int fontIndex = 0;                                 // in QORFont::sEnvFontGenInfo
  std::unique_ptr<EnvOutlineFontHeaderType> header;  // null until a reader of the format makes it
};

// Base of the fonts whose characters are outlines. It keeps how finely they are turned into lines and
// triangles, prepares the glyphs of a text, and knows the names of all installed outline fonts.
//
// A text is shown in this order: InitTextShow sorts its characters into CodesToLoad and CodesToTessellate;
// LoadAndPrepareToTessGlyphList and TessGlyphList work them off; whoever did that resets the two sets.
class QOR_EXPORT QOROutlineFont : public QORFont {
  QORDeclareClass;

  ~QOROutlineFont() override;

  using QORFont::InitTextShow;
  void InitTextShow(const char16_t* text, int length) override;
  void InitTextShow(const QORUnicodeString& text) override;
  // Makes the descriptions of these characters.
  virtual void LoadDescriptionList(int count, char16_t* codes);
  void LoadAndPrepareToTessGlyphList(int count, char16_t* codes);
  void TessGlyphList(int count, char16_t* codes, int updateFontExtents);

  // How far outlines may be off, in font heights. Only a finer quality than the present one has an effect.
  double GetQuality() const { return IsQualitySet ? Quality : sTextQual; }
  void SetQuality(double quality);
  void ResetQuality();
  // Detail in percent, 10 to 90, for the next text; other values are ignored.
  void SetFontTesselationLevel(int level);

  // Reverses the bytes.
  static void sConvertnBytesFromBigEndianToSystem(void* to, const void* from, int count);

  static void sInitializeOutlineStaticData();
  // Makes the header of an entry that has none.
  static void sInitializeOutlineStaticFontInformation(int entry);
  static void sResetOutlineEnvironment();
  static void sGetFontOtherGeneralInformation(int fontIndex, QORUnicodeString& longTabName,
                                              QORUnicodeString& shortTabName, int& isBold, int& isItalic,
                                              QORUnicodeString& familyName, int& isVariablePitch,
                                              float& italicAngle, QORUnicodeString& weight,
                                              QORUnicodeString& fullName, QORUnicodeString& fontName);
  static void sGetFontOtherGeneralInformation(int fontIndex, QORString& longTabName, QORString& shortTabName,
                                              int& isBold, int& isItalic, QORString& familyName,
                                              int& isVariablePitch, float& italicAngle, QORString& weight,
                                              QORString& fullName, QORString& fontName);

  // One entry for each font of the registry that is no stroke font.
  static EnvOutlineFontGeneralInformationType* sEnvOutlineFontGenInfo;
  static int sEnvOutlineFontCount;
  static bool sEnvOutlineFontGenInfoFilled;

  // Null until there is something to do.
  std::unique_ptr<GlyphContourSink> CodesToLoad, CodesToTessellate;
  // Set when glyph entries are there from the start, or not needed.
  bool GlyphsFromMetrics = false;
  bool IsQualitySet = false;
  double Quality = -1;
  int TessellationLevel = 100;

 protected:
  explicit QOROutlineFont(int fontIndex);
  QOROutlineFont();

  // The glyph of a character whose entry is missing; false when the font's character map lacks it.
  virtual bool FindGlyphIndex(char16_t code, uint16_t& glyphIndex) const;
  bool HasBeside(char16_t letter, char16_t other) override;
  // The order above. Characters that the font lacks come from another one.
  void PrepareGlyphs(const char16_t* text, int length) override;

 private:
  bool FindOrBorrow(char16_t code);
  // Null for a font without one, after a report when it is no outline font.
  static const EnvOutlineFontHeaderType* sFindHeader(int fontIndex);
  static void sRenameOutlineFontGeneralInformationUniqueNUple();
};
