#pragma once

#include <span>
#include <string>
#include <vector>

#include "opentype/SfntFontData.h"
#include "outlines/QOROutlineFont.h"

class SfntGlyph;

// An installed TrueType or OpenType font in the table of its kind.
struct EnvSfntFontGeneralInformationType {
  int outlineIndex = 0;    // in QOROutlineFont::sEnvOutlineFontGenInfo
  std::string familyName;  // empty until the file was read
};

// What the TrueType and the OpenType fonts have in common: both lay out whole texts, and their files name and
// describe them alike.
class QOR_EXPORT SfntFont : public QOROutlineFont {
 public:
  // Read one table of an open file. The offset is that of a font in a collection. E_FAIL without the table.
  static HRESULT ReadNameTable(FILE* file, QORUnicodeString& family, QORUnicodeString& subfamily,
                               QORUnicodeString& uniqueId, QORUnicodeString& fullName,
                               QORUnicodeString& postScriptName, unsigned faceOffset = 0);
  // The range takes four words.
  static HRESULT ReadOS2Table(FILE* file, int& weightClass, int& widthClass, unsigned* unicodeRange,
                              unsigned faceOffset = 0);
  static HRESULT ReadPostTable(FILE* file, int& italicAngle, int& underlinePosition, int& underlineThickness,
                               int& isFixedPitch, unsigned faceOffset = 0);

  // Of the last text that was turned into triangles: its vertices, and the points of each of its contours.
  int polygonTriangleCount = 0, polygonContourCount = 0;
  std::vector<int> polygonContourPointCounts;

 protected:
  using QOROutlineFont::QOROutlineFont;

  // The cell of a character, from the metrics of texts.
  void SetCell(const OTFMetricsStruct& metrics, int capHeight);

  // Putting the triangles of a text together; false without memory.
  void StartPolygon(QOR2DGeomTextTriPrimitiveList& out);
  bool AppendToPolygon(SfntGlyph& glyph, const float* offset, const float* matrix,
                       QOR2DGeomTextTriPrimitiveList& out);

  // For the tables of installed fonts.
  using FontTable = std::vector<EnvSfntFontGeneralInformationType>;
  static FontTable sListFonts(QORFontType type);
  // Fills the font's header. What the file doesn't name is named after the file: then E_FAIL, or a font error
  // when it can't be opened.
  static HRESULT sReadHeader(EnvSfntFontGeneralInformationType& font);
  // Reads what is unread, whatever becomes of single files, and derives the names for lists and the styles.
  static void sCompleteHeaders(std::span<EnvSfntFontGeneralInformationType> fonts);
};
