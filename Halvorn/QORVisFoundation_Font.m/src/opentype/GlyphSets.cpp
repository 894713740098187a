/*
 * Looks up glyphs in coverage tables and class definitions, which both come as a plain list or as
 * ranges. The readers fill the array for the format at hand, and lookups try the ranges first,
 * then the list. The searches need entries in ascending order.
 */
#include "opentype/GlyphSets.h"

#include <functional>
#include <optional>

namespace {

enum Format { OneByOne = 1, Ranges = 2 };

std::optional<GlyphRange> FindRange(const SfntArray<GlyphRange>& ranges, int glyph) {
  const size_t place =
      ranges.FindLowerBound(static_cast<uint32_t>(glyph), std::mem_fn(&GlyphRange::endGlyphID));
  // The first range that ends at or after the glyph may still start behind it: with 10-20 and
  // 30-40, glyph 25 finds the second and fails.
  if (place == ranges.GetCount() || glyph < ranges[place].startGlyphID) return {};
  return ranges[place];
}

}  // namespace

CoverageRecord ReadCoverageTable(const SfntBytes& table) {
  CoverageRecord coverage;
  if (table.U16(0) == OneByOne) coverage.glyphArray = SfntArray<uint16_t>::Counted(table, 2);
  if (table.U16(0) == Ranges) coverage.rangeRecords = SfntArray<GlyphRange>::Counted(table, 2);
  return coverage;
}

bool IsInLoadedCoverage(int glyph, const CoverageRecord& coverage, size_t& coverageIndex) {
  if (const std::optional<GlyphRange> range = FindRange(coverage.rangeRecords, glyph)) {
    // A range from 30 with value 11 gives glyph 33 the index 14.
    coverageIndex = static_cast<size_t>(range->value + glyph - range->startGlyphID);
    return true;
  }
  const SfntArray<uint16_t>& glyphs = coverage.glyphArray;
  const size_t place = glyphs.FindLowerBound(static_cast<uint32_t>(glyph), std::identity());
  if (place == glyphs.GetCount() || glyphs[place] != glyph) return false;
  coverageIndex = place;
  return true;
}

ClassDefinition::ClassDefinition(const SfntBytes& table) {
  if (table.U16(0) == OneByOne) {
    classStartGlyph = table.U16(2);
    classValues = SfntArray<uint16_t>::Counted(table, 4);
  } else if (table.U16(0) == Ranges) {
    classRanges = SfntArray<GlyphRange>::Counted(table, 2);
  }
}

unsigned ClassDefinition::GetClass(int glyph) const {
  if (const std::optional<GlyphRange> range = FindRange(classRanges, glyph)) return range->value;
  // The list begins at classStartGlyph: if that is 50, glyph 53 has entry 3.
  return glyph < classStartGlyph ? 0 : classValues[static_cast<size_t>(glyph - classStartGlyph)];
}
