#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "outlines/GlyphNames.h"
#include "outlines/QOROutlineFont.h"

// An installed TrueType font that looks like a PostScript font; it draws the pictures of its characters.
struct RelatedTrueTypeRecord {
  int height = 0, averageWidth = 0, weight = 0, italic = 0, characterSet = 0, pitchAndFamily = 0;
  QORUnicodeString faceName;
  bool isUnicode = true;  // else characters are found by the codes that the PostScript font gives them
};

// A line of the file "PostScriptRelatedTrueType".
struct RelatedTTFFullName {
  std::string fontName;  // of the PostScript font's file
  std::string fullName;  // of the TrueType font
};

// Of a file with metrics beside a font.
enum class MetricsFileState : int16_t { NotLookedFor = -1, Missing, Found };

// What is known of an installed PostScript font beside QOROutlineFont's header.
struct EnvPostScriptFontGeneralInformationType {
  int outlineIndex = 0;  // in QOROutlineFont::sEnvOutlineFontGenInfo
  MetricsFileState afmState = MetricsFileState::NotLookedFor;
};

// A character of a font whose characters have codes of its own. 0 stands for no code.
struct FontSpecificCharacter {
  std::string name;
  char16_t code = 0xFFFF;
  char16_t substitute = 0;               // the minus sign, for a hyphen that must do for both
  char16_t unicode[2] = {u'\0', u'\0'};  // unless other characters have these codes
};

// Base of Type 1 and CID-keyed fonts: their metrics files, names and encryption.
//
// Widths and heights of the characters come from an AFM file beside the font (or, for installed fonts, beside
// the same font in another folder), the outlines from the font itself. A concrete class calls
// ReadAfmOtherInformation in its constructor, which fills the glyph table, and adds the descriptions.
class QOR_EXPORT QORPostScriptFont : public QOROutlineFont {
 public:
  ~QORPostScriptFont() override;

  using QORFont::Get;
  void Get(int& underlinePosition, int& underlineThickness) const {
    underlinePosition = _underlinePosition, underlineThickness = _underlineThickness;
  }
  // Takes these two values from the AFM file, where it has them.
  void ReadAfmOtherGeneralInformation();
  // 1 when characters have the font's own codes, else 0.
  void EncodingScheme(int& scheme) const { scheme = _hasSpecificEncoding; }
  // Null without one.
  RelatedTrueTypeRecord* GetRelatedTrueType() const {
    return static_cast<RelatedTrueTypeRecord*>(m_pSubstituteData);
  }

  // What a charstring needs of its font: a font of several parts has one set for each.
  struct CharStringContext {
    const std::vector<std::vector<unsigned char>>* subroutines;
    const float* matrix;  // glyph to font units, row by row
  };
  virtual CharStringContext GetCharStringContext(int part) const = 0;

  // From the metrics files beside a font file. E_FAIL also when they tell neither the font's width class nor
  // its stem width, or when a "pfb" font has no ".inf" file; the other values are there then.
  static HRESULT GetPSFontMetrics(const char* fontPath, QORFontMetrics& metrics);

  // Type 1 encryption, in place if wanted. The key moves on, so that a text can be decrypted in parts.
  static void sDecrypt(uint16_t& key, const unsigned char* cipher, unsigned char* plain, size_t length);
  // Charstrings and subroutines start with `lenIV` random bytes; a negative number means that they are plain.
  static std::vector<unsigned char> sDecryptCharString(std::string_view cipher, int lenIV);

  static void sInitializePostScriptStaticData();
  static void sResetPostScriptEnvironment();
  // One entry for each Type 1 and CID-keyed font of the registry.
  static EnvPostScriptFontGeneralInformationType* sEnvPostScriptFontGenInfo;
  static int sEnvPostScriptFontCount;
  static RelatedTTFFullName* sRelatedTrueTypeFullName;
  static int sRelatedTrueTypeFullNameCount;

  // Words that tell a font's style, taken out of names for lists.
  static void sFillItalicInformation(EnvOutlineFontHeaderType& header, std::string_view& longWord,
                                     std::string_view& shortWord);
  static void sFillBoldInformation(const EnvOutlineFontHeaderType& header, std::string_view& longWord,
                                   std::string_view& shortWord);
  static void sSupressItalicAndBoldStringFromLongTabName(std::string_view italicWord,
                                                         std::string_view weightWord, std::string& name);
  static constexpr auto& sSupressItalicAndBoldStringFromShortTabName =
      sSupressItalicAndBoldStringFromLongTabName;
  // S_OK when a word of the name tells the width: negative narrower, 0 normal, positive wider.
  static HRESULT sComputeWidthFromLongTabName(std::string_view name, int16_t& width);
  // "NewSerif-Roman" becomes "New Serif Roman".
  static void sModifyShortTabNameToOurTaste(std::string& name);

 protected:
  explicit QORPostScriptFont(int fontIndex);
  QORPostScriptFont() = default;

  // An installed font with what is known of it.
  struct Entry {
    const EnvFontGeneralInformationType& font;
    EnvOutlineFontHeaderType& header;
    EnvPostScriptFontGeneralInformationType& info;
  };
  // Of an entry of the table, whose header it makes where that is missing.
  static Entry sInitializePostScriptStaticFontInformation(int postScriptIndex);
  // The entry of a font of the registry, and the other way round.
  static int sFindPostScriptIndex(int fontIndex);
  static const EnvFontGeneralInformationType& sGetRegistryEntry(int postScriptIndex);
  // Reads weight, slant, pitch, name and capital height, once.
  static void sReadAfmGeneralInformation(const Entry& entry);
  // Sets the names for lists and the style. A menu name stays as it is.
  static void sFillTabNames(EnvOutlineFontHeaderType& header, std::string_view longName,
                            std::string_view shortName, bool isMenuName, bool isBold);
  static bool sIsBoldWeight(std::string_view weight) {
    return weight == "Bold" || weight == "bold" || weight == "BOLD";
  }
  // A font's file name without its extension.
  static std::string_view sGetPlainName(const EnvFontGeneralInformationType& font);
  // What follows a key on the first line of a file that starts with it; false without one.
  static bool sReadAsciiFileItem(const std::string& path, std::string_view key, std::string& value);
  // The file of metrics that belongs to a font file; the extension is tried in capitals, too. Empty without
  // one.
  static std::string sFindMetricsFile(const std::string& fontPath, const char* extension);

  bool IsForSymbols() const override { return _hasSpecificEncoding; }
  // Fills the glyph table from the font's AFM file. False without one, after a report.
  virtual bool ReadAfmOtherInformation();
  // The characters of a glyph by its name in the AFM file.
  virtual GlyphCodes FindCodes(std::string_view glyphName, uint16_t& glyphIndex) const = 0;
  FontSpecificCharacter DetermineFontSpecificUnicodeCode(std::string_view glyphName) const;

  // The height of a flat capital letter that the glyph table knows, or 0.
  int16_t FindCapitalHeight() const;
  // Both take the numbers as the files have them; some may be missing.
  void SetFontBox(std::vector<double> box);
  static void sScaleFontMatrix(std::vector<double> fontMatrix, float scaled[4]);

  void ForgetRelatedTrueType();
  GlyphTableEntry& GetOrMakeEntry(char16_t code);
  void SetDescription(char16_t code, OutlineGlyph* description);

  static constexpr int16_t UsualCapHeight = 700;

  int16_t _underlinePosition = 0, _underlineThickness = 0;
  // Symbol fonts can be shown with their own codes.
  bool _hasSpecificEncoding = false;

 private:
  static void sReadRelatedFonts();
  void AddUnicodeOfSpecificCharacters();

  std::vector<FontSpecificCharacter> _specificCharacters;
};
