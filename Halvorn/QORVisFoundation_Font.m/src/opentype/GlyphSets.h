#pragma once

#include "System/QORExport.h"
#include "opentype/SfntBytes.h"

// How layout tables speak of many glyphs at once.

struct GlyphRange {
  uint16_t startGlyphID, endGlyphID;
  uint16_t value;  // the class of them all, or the coverage index of the first
};

// The glyphs that a subtable is about, in order: one by one, or as ranges.
struct CoverageRecord {
  SfntArray<uint16_t> glyphArray;
  SfntArray<GlyphRange> rangeRecords;
};

// Empty for an unknown format.
QOR_EXPORT CoverageRecord ReadCoverageTable(const SfntBytes& table);
// Answers the glyph's place among them, too.
QOR_EXPORT bool IsInLoadedCoverage(int glyph, const CoverageRecord& coverage, size_t& coverageIndex);

// Sorts glyphs into classes: a run of glyphs one by one, or ranges.
class ClassDefinition {
 public:
  ClassDefinition() = default;
  explicit ClassDefinition(const SfntBytes& table);

  // 0 for the glyphs that it leaves out.
  unsigned GetClass(int glyph) const;

 private:
  uint16_t classStartGlyph = 0;
  SfntArray<uint16_t> classValues;
  SfntArray<GlyphRange> classRanges;
};
