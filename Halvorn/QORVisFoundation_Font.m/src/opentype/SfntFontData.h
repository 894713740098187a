#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string_view>

#include "System/QORExport.h"
#include "System/QORMappedFile.h"
#include "System/QORSysTypes.h"
#include "fonts/QORFontMetrics.h"
#include "opentype/CharacterMap.h"
#include "opentype/GlyphSets.h"

class GposRecord;
struct GPOSInfo;

// The tables of a font file that are known here.
enum SfntTable : int32_t {
  SfntCFF,
  SfntCmap,
  SfntGDEF,
  SfntGlyf,
  SfntGPOS,
  SfntGSUB,
  SfntHead,
  SfntHhea,
  SfntHmtx,
  SfntKern,
  SfntLoca,
  SfntMaxp,
  SfntName,
  SfntOS2,
  SfntPCLT,
  SfntPost,
  SfntVhea,
  SfntVmtx,
  SfntTableCount  // any other table
};

// Metrics of texts, in font units.
struct OTFMetricsStruct {
  int32_t height = 0, ascent = 0, descent = 0;
  int32_t internalLeading = 0, externalLeading = 0;
  int32_t avgCharWidth = 0, maxCharWidth = 0;
  int32_t firstChar = 0, lastChar = 0, defaultChar = 128, breakChar = 32;
  int32_t italic = 0, underlined = 0, struckOut = 0;  // 0, or any other value
  int32_t pitch = 0;
  int32_t reserved = 0;
};
using TTFMetricsStruct = OTFMetricsStruct;

// How far a glyph moves the pen, and the room at its left or its top.
struct SfntLongMetric {
  uint16_t advance;
  int16_t sideBearing;
};

// What a glyph in "glyf" starts with.
struct SfntGlyphHeader {
  int16_t numberOfContours;  // -1 for a glyph that is put together from others
  int16_t xMin, yMin, xMax, yMax;
};

struct SfntKernPair {
  uint16_t left, right;  // glyphs
  int16_t value;
};

// A TrueType or OpenType file, or one font of a collection. Loading reads the small headers; arrays and
// outlines stay where they are in the file, which is mapped into memory. Several threads may ask a loaded
// font. Damaged tables count as short or missing ones.
//
// What answers a HRESULT gives E_FAIL when a table is missing, and then keeps what it could fill.
class QOR_EXPORT SfntFontData {
 public:
  SfntFontData();
  ~SfntFontData();
  SfntFontData(const SfntFontData&) = delete;
  SfntFontData& operator=(const SfntFontData&) = delete;

  // The offset is that of the font's table directory. Only the first call that succeeds counts.
  HRESULT LoadSfntFontFile(const char* path, uint32_t faceOffset);
  // The stream may be closed afterwards; its position stays.
  HRESULT LoadSfntTableDirectory(FILE* stream, uint32_t faceOffset);
  // For a few questions to a file: without what places pairs of glyphs, which takes most of the time.
  HRESULT LoadSfntHeaders(FILE* stream, uint32_t faceOffset);
  bool IsSfntLoaded() const { return loaded; }

  bool HasSfntTable(SfntTable table) const { return table < SfntTableCount && !tables[table].IsEmpty(); }
  const SfntBytes& GetTable(SfntTable table) const { return tables[table]; }
  // From the start of the file.
  HRESULT GetSfntTableOffset(SfntTable table, uint32_t& offset) const;

  // The font as a whole.
  int GetUnitsPerEm() const { return unitsPerEm; }
  int GetNumGlyphs() const { return numGlyphs; }
  HRESULT ReadHorizontalHeader(QORFontHorHeader& header) const;
  HRESULT ReadVerticalHeader(QORFontVerHeader& header) const;
  // Ascent and descent are those of columns if that is wanted and the font has a "vhea" table. Nearly every
  // font of today lacks the "PCLT" table, which comes last.
  HRESULT ReadFontMetricsFields(OTFMetricsStruct& metrics, bool vertical) const;
  // Four words tell which blocks of characters the font covers.
  HRESULT ReadOS2WeightWidth(int& weight, int& width, uint32_t* unicodeRange = nullptr) const;
  HRESULT ReadPanose(QORFontPanose& values) const;
  HRESULT ReadPostScriptInfo(QORFontPostScriptInfo& info) const;
  // The English names for Windows; with `anyPlatform` those for other systems where they are missing.
  HRESULT ReadNameTableStrings(QORFontNames& names, bool anyPlatform = false) const;

  // Whether letters show as something else, such as Greek ones or signs of tolerances.
  bool IsForSymbols() const;
  // The glyph of a character, or 0.
  int GetGlyphIndexFromCmapCache(char16_t code) const;
  // Of the characters from `first` to before `last`, each at the place of its code; a symbol at that of its
  // low byte. The places of missing characters stay as they are.
  HRESULT GetGlyphIndicesForRange(int* glyphs, unsigned first, unsigned last) const;

  // Metrics of glyphs. The glyphs behind the last long metric share its advance.
  uint16_t GetNumberOfHMetrics() const { return static_cast<uint16_t>(hMetrics.GetCount()); }
  uint16_t GetNumOfLongVerMetrics() const { return static_cast<uint16_t>(vMetrics.GetCount()); }
  HRESULT ReadLongHorMetric(int glyph, SfntLongMetric& metric) const;
  HRESULT ReadLongVerMetric(int glyph, SfntLongMetric& metric) const;
  uint16_t GetAdvanceWidth(int glyph) const;
  // Of all glyphs. The caller frees the array with delete[], also after a failure.
  HRESULT ReadAdvanceWidths(uint16_t& count, int32_t*& widths) const;

  // Glyphs in "glyf". A space has no data, and the bounds of the glyph behind it, whose height it takes in a
  // column.
  SfntBytes GetGlyphData(int glyph) const;
  // The form of the table that tells their places: 0 short, 1 long.
  uint16_t GetSfntMetricsValue() const { return indexToLocFormat; }
  HRESULT ReadGlyphXBounds(int glyph, int& xMax, int& xMin) const;
  HRESULT ReadGlyphYBounds(int glyph, int& yMax, int& yMin) const;
  HRESULT ReadGlyphExtentAndAdvance(int glyph, int& top, int& bottom, int& advance) const;

  // Pairs of characters.
  //
  // 'b' base, 'l' ligature, 'm' mark, 'c' component of a ligature; E_FAIL for a character without class.
  HRESULT GetGdefGlyphClass(char16_t code, char& letter) const;
  // From the "kern" table.
  int GetKernPairValue(char16_t left, char16_t right) const;
  const SfntArray<SfntKernPair>& GetKernPairs() const { return kernPairs; }
  // From the "GPOS" table; see GposRecord::PositionPair.
  HRESULT GetLoadedGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstAdjust, GPOSInfo& secondAdjust,
                            const char* scriptTag, bool& markAttachment) const;
  // Which character of a letter with its marks carries one more mark there; see GposRecord::AttachMark.
  int AttachMark(std::u16string_view letter, char16_t mark, const char* scriptTag, GPOSInfo& onCarrier,
                 GPOSInfo& onMark) const;

 private:
  void ReadDirectory(uint32_t faceOffset);
  void ReadHeadFields();
  void ReadCmapTable();
  void ReadLocaTable();
  void ReadHmtxTable();
  void ReadVmtxTable();
  void ReadOS2Fields();
  void ReadPostFields();
  void ReadNameTableRecords();
  void ReadKernPairs();

  // Where a glyph starts in "glyf"; one more entry ends the last glyph.
  bool ReadLocaEntry(int glyph, uint32_t& offset) const;
  bool ReadGlyphHeader(int glyph, SfntGlyphHeader& header) const;

  struct NameRecord {
    uint16_t platformID, encodingID, languageID, nameID, length, offset;
  };

  QORMappedFile mapping;
  SfntBytes file;  // its bytes
  bool loaded = false;
  std::array<SfntBytes, SfntTableCount> tables;

  uint16_t numGlyphs = 0, unitsPerEm = 0, indexToLocFormat = 0;
  CharacterMap cmap;
  // One of them, as indexToLocFormat says. Short entries count pairs of bytes.
  SfntArray<uint16_t> locaShort;
  SfntArray<uint32_t> locaLong;

  int16_t ascender = 0, descender = 0, lineGap = 0;
  SfntArray<SfntLongMetric> hMetrics;
  int16_t vertTypoAscender = 0, vertTypoDescender = 0;
  SfntArray<SfntLongMetric> vMetrics;

  uint16_t xAvgCharWidth = 0, usWeightClass = 0, usWidthClass = 0;
  std::array<uint32_t, 4> ulUnicodeRange{};
  uint16_t fsSelection = 0, usFirstCharIndex = 0, usLastCharIndex = 0;
  int16_t usWinAscent = 0, usWinDescent = 0;
  uint16_t pcltPitch = 0;
  QORFontPostScriptInfo post;

  SfntArray<NameRecord> nameRecords;
  SfntBytes nameTexts;

  ClassDefinition glyphClassDef;
  SfntArray<SfntKernPair> kernPairs;
  bool areKernPairsSorted = true;
  std::unique_ptr<GposRecord> gpos;  // null when the font has nothing of use there
};
