#pragma once

#include <array>
#include <cstdint>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"
#include "opentype/SfntBytes.h"

struct QORFontHorHeader;
struct QORFontNames;
struct QORFontPanose;
struct QORFontPostScriptInfo;
struct QORFontVerHeader;

// The tables of a font file that are read here.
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
  SfntTableCount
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

// A TrueType or OpenType file, or one font of a collection. The file stays mapped into memory and every
// question is answered from its tables: nothing is read ahead, and several threads may ask. Damaged tables
// count as short or missing ones.
//
// What answers a HRESULT gives E_FAIL when a table is missing, and then keeps what it could fill.
class QOR_EXPORT SfntFontData {
 public:
  SfntFontData() = default;
  ~SfntFontData();
  SfntFontData(const SfntFontData&) = delete;
  SfntFontData& operator=(const SfntFontData&) = delete;

  // The offset is that of the font's table directory. Only the first call that succeeds counts.
  HRESULT LoadSfntFontFile(const char* path, uint32_t faceOffset);
  bool IsSfntLoaded() const { return _file != nullptr; }
  bool HasSfntTable(SfntTable table) const { return !_tables[table].IsEmpty(); }
  const SfntBytes& GetTable(SfntTable table) const { return _tables[table]; }

  int GetUnitsPerEm() const { return GetTable(SfntHead).U16(18); }
  int GetNumGlyphs() const { return _numGlyphs; }

  // The glyph of a character, or 0.
  int GetGlyphIndex(char16_t code) const;
  // 'b' base, 'l' ligature, 'm' mark, 'c' component of a ligature, or 0.
  char GetGdefGlyphClass(int glyph) const;
  // From the "kern" table.
  int GetKernPairValue(int left, int right) const;

  // Of a glyph, from "glyf": empty for a space.
  SfntBytes GetGlyphData(int glyph) const;
  // Number of contours, then left, bottom, right and top. A space has those of the glyph behind it, whose
  // height it takes in a column.
  SfntBytes GetGlyphHeader(int glyph) const;
  uint16_t GetAdvanceWidth(int glyph) const { return GetLongMetric(SfntHhea, SfntHmtx, glyph).U16(0); }
  // Advance and the bearing at the glyph's left or top; empty without such metrics.
  SfntBytes GetHorMetric(int glyph) const { return GetLongMetric(SfntHhea, SfntHmtx, glyph); }
  SfntBytes GetVerMetric(int glyph) const { return GetLongMetric(SfntVhea, SfntVmtx, glyph); }
  HRESULT ReadGlyphExtentAndAdvance(int glyph, int& top, int& bottom, int& advance) const;

  HRESULT ReadHorizontalHeader(QORFontHorHeader& header) const;
  HRESULT ReadVerticalHeader(QORFontVerHeader& header) const;
  // Ascent and descent are those of columns if that is wanted and the font has a "vhea" table. Nearly every
  // font of today lacks the "PCLT" table, which comes last.
  HRESULT ReadFontMetricsFields(OTFMetricsStruct& metrics, bool vertical) const;
  HRESULT ReadOS2WeightWidth(int& weight, int& width) const;
  HRESULT ReadPanose(QORFontPanose& panose) const;
  HRESULT ReadPostScriptInfo(QORFontPostScriptInfo& info) const;
  // The English names for Windows.
  HRESULT ReadNameTableStrings(QORFontNames& names) const;
  // Of all glyphs. The caller frees the array with delete[], also after a failure.
  HRESULT ReadAdvanceWidths(uint16_t& count, int32_t*& widths) const;

 private:
  void ReadDirectory(const SfntBytes& file, uint32_t offset);
  void FindCharacterMap();
  bool GetGlyphOffsets(int glyph, uint32_t& begin, uint32_t& end) const;
  SfntBytes GetLongMetric(SfntTable header, SfntTable metrics, int glyph) const;

  void* _file = nullptr;
  size_t _fileSize = 0;
  std::array<SfntBytes, SfntTableCount> _tables;
  SfntBytes _characterMap;
  bool _isSymbolFont = false;
  uint16_t _numGlyphs = 0;
};
