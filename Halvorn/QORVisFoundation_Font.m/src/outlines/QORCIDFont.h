#pragma once

#include "outlines/QORCMAP.h"
#include "outlines/QORPostScriptFont.h"

// A PostScript font for tens of thousands of characters. Its glyphs have numbers (CIDs) in place of names,
// which a CMap finds for the characters; they are read when a text first shows them. It consists of parts
// that have their own subroutines.
class QOR_EXPORT QORCIDFont : public QORPostScriptFont {
 public:
  explicit QORCIDFont(int fontIndex);

  void LoadDescriptionList(int count, char16_t* codes) override;
  CharStringContext GetCharStringContext(int part) const override {
    return {&_parts[part].subroutines, _parts[part].matrix};
  }

  // The tables of the CMap files.
  static void sInitializeCIDStaticData() { QORCMAP::sBuildCMapTable(); }
  static void sResetCIDEnvironment() { QORCMAP::sResetCMapTable(); }
  // Fills the headers of all CID-keyed fonts.
  static void sComputeCIDFontGeneralInformation();

 protected:
  bool FindGlyphIndex(char16_t code, uint16_t& glyphIndex) const override;
  GlyphCodes FindCodes(std::string_view glyphName, uint16_t& glyphIndex) const override;

 private:
  class PartialFile;
  struct Part {
    float matrix[4] = {1, 0, 0, 1};
    int lenIV = 4;
    uint32_t subroutineMap = 0;
    int offsetSize = 3, subroutineCount = 0;
    std::vector<std::vector<unsigned char>> subroutines;
  };
  // Who made the numbers of the glyphs, and for which characters.
  struct Collection {
    std::string fontName, registry = "Adobe", ordering = "Japan1";
  };

  // The plain text at the start of a file; the data start behind it.
  static std::string ReadCIDFontHeader(const std::string& path, uint32_t& dataStart);
  static Collection ParseCIDFontHeader(std::string_view header, const Entry& entry);
  void ParseCIDFontDictionary(std::string_view header);
  static Part ParsePart(std::string_view text, const std::vector<double>& fontMatrix);
  void ReadCIDSubroutines();
  // Null for a glyph without outline or a damaged one.
  std::unique_ptr<OutlineGlyph> ReadGlyph(const PartialFile& file, char16_t code, int cid);
  void SetCapHeight(uint16_t known);
  void SetDefaultGlyph();

  const QORCMAP* _map = nullptr;
  std::vector<Part> _parts;
  uint32_t _dataStart = 0, _mapOffset = 0;
  int _partSize = 0, _offsetSize = 0;  // bytes in an entry of the map from CIDs to charstrings
  int _glyphCount = 0;
};
