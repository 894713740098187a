#pragma once

#include <map>

#include "outlines/QORPostScriptFont.h"
#include "outlines/Type1PrivateDictionary.h"

// What the ".inf" file of an installed Type 1 font tells beside QOROutlineFont's header.
struct EnvType1FontHeaderType {
  MetricsFileState infState = MetricsFileState::NotLookedFor;
  std::string MSMenuName;  // the font's file name where the file doesn't tell
};

struct EnvType1FontGeneralInformationType {
  int postScriptIndex = 0;  // in QORPostScriptFont::sEnvPostScriptFontGenInfo
  EnvType1FontHeaderType header;
};

// A PostScript Type 1 font. Its file starts with a plain text, the header; the private part behind it is
// encrypted and holds the charstrings. Files named "pfb" consist of binary segments, others are plain text
// throughout.
//
// An ".inf" file beside the font may tell its menu name, weight and capital height.
class QOR_EXPORT QORType1Font : public QORPostScriptFont {
  QORDeclareClass;

  explicit QORType1Font(int fontIndex);
  QORType1Font();
  ~QORType1Font() override;

  const Type1PrivateDictionary& GetPrivateDictionary() const { return _private; }
  // Of the font's usual stems, in font units.
  double ComputeBaseStemWidth() const;
  CharStringContext GetCharStringContext(int) const override { return {&_subroutines, _matrix}; }

  // The characters of a glyph by its usual name, or one such as "uni20AC". ".notdef" stands for "_".
  static GlyphCodes sDetermineUnicodeCode(std::string_view glyphName);

  static void sInitializeType1StaticData();
  static void sResetType1Environment();
  // Fills the headers of all Type 1 fonts, once.
  static void sComputeType1FontGeneralInformation();
  // One entry for each Type 1 font of the registry.
  static EnvType1FontGeneralInformationType* sEnvType1FontGenInfo;
  static int sEnvType1FontCount;
  static bool sEnvType1FontGenInfoFilled;

  // The header of a file: of a segmented one its first segment, else all up to the private part.
  static std::string sLoadPFBHeader(const std::string& path, std::string_view file);
  static std::string sLoadFileItselfHeader(std::string_view file);
  // The rest of the header's line from "/key" on, or empty. In plain files the key starts a line.
  static std::string_view sReadPFBTextItem(std::string_view header, std::string_view key);
  static std::string_view sReadAsciiTextItem(std::string_view header, std::string_view key);
  // The private part, decrypted. Throws when there is none.
  static std::string sReadPFBPrivateText(const std::string& path, std::string_view file);
  static std::string sReadAsciiPrivateText(const std::string& path, std::string_view file);

  // The codes of glyphs in the font's own encoding. False when the header gives none.
  using Encoding = std::map<std::string, unsigned char, std::less<>>;
  static bool sReadPFBTextEncoding(std::string_view header, Encoding& encoding);
  static bool sReadAsciiTextEncoding(std::string_view header, Encoding& encoding);

 protected:
  GlyphCodes FindCodes(std::string_view glyphName, uint16_t&) const override {
    return sDetermineUnicodeCode(glyphName);
  }

 private:
  // A file of either form.
  struct File {
    explicit File(const std::string& path);
    std::string_view FindItem(std::string_view key) const {
      return isSegmented ? sReadPFBTextItem(header, key) : sReadAsciiTextItem(header, key);
    }
    bool ReadEncoding(Encoding& encoding) const {
      return isSegmented ? sReadPFBTextEncoding(header, encoding) : sReadAsciiTextEncoding(header, encoding);
    }
    std::string ReadPrivateText() const {
      return isSegmented ? sReadPFBPrivateText(path, content) : sReadAsciiPrivateText(path, content);
    }

    const std::string& path;
    const bool isSegmented;
    std::string content, header;
  };

  // Of an entry of the table, whose headers it makes where they are missing.
  static Entry sInitializeType1StaticFontInformation(int type1Index);
  static int sFindType1Index(int fontIndex);
  static void sReadInfGeneralInformation(int type1Index);
  static void sReadFileItselfHeaderGeneralInformation(const File& file, const Entry& entry);

  void ReadFileItselfHeaderOtherInformation(const File& file);
  // Answers where the subroutines end: their bytes may look like anything.
  size_t ReadSubroutines(std::string_view text);
  void ReadPrivateDictionary(std::string_view text, uint16_t knownCapHeight);
  int16_t ChooseCapHeight() const;
  void UpdateCharacterSet();
  void ReadCharStrings(std::string_view text);
  void AddGlyph(std::string_view name, std::string_view charString);
  void SetDefaultGlyph();
  void TesselateWholeFont();

  float _matrix[4] = {1, 0, 0, 1};
  int _lenIV = 4;
  Type1PrivateDictionary _private;
  std::vector<std::vector<unsigned char>> _subroutines;

  // While the font is read.
  std::unique_ptr<OutlineGlyph> _missingGlyph;  // ".notdef"
  Encoding _encoding;
  bool _hasEncoding = false;
  unsigned char _byteCode = ' ';
};
