#pragma once

#include <map>

#include "outlines/QORPostScriptFont.h"

// A PostScript Type 1 font. Its file starts with a plain text, the header; the private part behind it is
// encrypted and holds the charstrings. Files named "pfb" consist of binary segments, others are plain text
// throughout.
//
// An ".inf" file beside the font may tell its menu name, weight and capital height.
class QOR_EXPORT QORType1Font : public QORPostScriptFont {
  QORDeclareClass;

  explicit QORType1Font(int fontIndex);

  CharStringContext GetCharStringContext(int) const override { return {&_subroutines, _matrix}; }

  // Fills the headers of all Type 1 fonts.
  static void sComputeType1FontGeneralInformation();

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
  static bool sReadTextEncoding(std::string_view header, Encoding& encoding);

 protected:
  GlyphCodes FindCodes(std::string_view glyphName, uint16_t&) const override {
    return DetermineUnicodeCode(glyphName);
  }

 private:
  // A file of either form.
  struct File {
    explicit File(const std::string& path);
    std::string_view FindItem(std::string_view key) const {
      return isSegmented ? sReadPFBTextItem(header, key) : sReadAsciiTextItem(header, key);
    }
    std::string ReadPrivateText() const {
      return isSegmented ? sReadPFBPrivateText(path, content) : sReadAsciiPrivateText(path, content);
    }

    const std::string& path;
    const bool isSegmented;
    std::string content, header;
  };

  static void sReadInfGeneralInformation(const Entry& entry);
  static void sReadFileItselfHeaderGeneralInformation(const File& file, const Entry& entry);

  void ReadFileItselfHeaderOtherInformation(const File& file);
  // Both answer where they stopped reading.
  size_t ReadSubroutines(std::string_view text);
  void ReadPrivateDictionary(std::string_view text);
  int16_t FindCapHeight() const;
  void UpdateCharacterSet(bool isAsian);
  void ReadCharStrings(std::string_view text);
  void AddGlyph(std::string_view name, std::string_view charString);
  void SetDefaultGlyph();
  void TesselateWholeFont();

  float _matrix[4] = {1, 0, 0, 1};
  int _lenIV = 4;
  std::vector<std::vector<unsigned char>> _subroutines;

  // While the font is read.
  std::unique_ptr<OutlineGlyph> _missingGlyph;  // ".notdef"
  Encoding _encoding;
  bool _hasEncoding = false;
  unsigned char _byteCode = ' ';
};
