#pragma once

#include <vector>

#include "opentype/GlyphSets.h"

// The kinds of rules of a "GPOS" table that texts use. They point into the font file.

// How a glyph of a pair is moved, in font units.
struct GPOSInfo {
  int dx = 0, dy = 0;
};

// Two glyphs that follow one another, and what rules make of them.
struct GposPair {
  int first, second;
  char firstClass;  // see SfntFontData::GetGdefGlyphClass
  GPOSInfo &firstAdjust, &secondAdjust;
};

// A glyph that a mark may lie on.
struct GposCarrier {
  int glyph;
  char glyphClass;  // as above
};

// Moves a glyph whatever follows it. Here and below, Apply answers whether the subtable knows the glyphs.
class SinglePosSubtable {
 public:
  explicit SinglePosSubtable(const SfntBytes& table);
  bool Apply(const GposPair& pair) const;

 private:
  uint16_t posFormat, valueFormat;
  CoverageRecord coverage;
  size_t valueCount;
  SfntBytes values;
};

// Kerning: for each first glyph a list of second ones, or a table for classes of glyphs.
class PairPosSubtable {
 public:
  explicit PairPosSubtable(const SfntBytes& table);
  bool Apply(const GposPair& pair) const;

 private:
  // The values of both glyphs behind each other, or nothing.
  SfntBytes FindInPairSet(size_t coverageIndex, int second) const;
  SfntBytes FindInClasses(int first, int second) const;

  SfntBytes table;
  uint16_t posFormat, valueFormat1, valueFormat2;
  size_t valuesSize;
  CoverageRecord coverage;
  SfntArray<uint16_t> pairSetOffsets;
  ClassDefinition classDef1, classDef2;
};

// Sets a mark on the glyph before it. Marks belong to classes, and a base has a point for each class. The
// adjustments become the two points that meet.
class MarkBasePosSubtable {
 public:
  explicit MarkBasePosSubtable(const SfntBytes& table);
  bool Apply(const GposPair& pair) const;

 private:
  struct MarkRecord {
    uint16_t markClass, markAnchorOffset;
  };

  CoverageRecord markCoverage, baseCoverage;
  size_t classCount = 0;
  SfntBytes markAnchors, baseAnchors;  // what the offsets count from
  SfntArray<MarkRecord> markRecords;
  SfntArray<uint16_t> baseAnchorOffsets;  // base by base, one for each class
};
// The same with another mark as the base.
using MarkMarkPosSubtable = MarkBasePosSubtable;

// Subtables of one kind, of which the first that knows the glyphs counts. Other kinds leave all lists empty.
class GposLookup {
 public:
  explicit GposLookup(const SfntBytes& table);
  static size_t GetSubTableCount(const SfntBytes& table) { return table.U16(4); }

  void AdjustSingle(const GposPair& pair) const;
  bool AdjustPair(const GposPair& pair) const;
  bool AttachMark(const GposPair& pair) const;

 private:
  void AddSubtable(int lookupType, const SfntBytes& subtable);

  std::vector<SinglePosSubtable> singlePos;
  std::vector<PairPosSubtable> pairPos;
  std::vector<MarkBasePosSubtable> markBasePos;
  std::vector<MarkMarkPosSubtable> markMarkPos;
};
