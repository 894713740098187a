/*
 * Parses one GPOS lookup and applies its rules to a pair of glyphs. The GposLookup constructor
 * sorts the subtables by type into lists; each subtable reads its header at once but fetches
 * values and anchors only in Apply. Apply finds a glyph in the coverage, turns its place there or
 * its class into the position of a record, and writes through the references in GposPair, so these
 * const methods do change the caller's adjustments. Single and pair values are added to what is
 * there, while mark anchors replace it.
 */
#include "opentype/GposLookup.h"

namespace {

enum LookupType { SingleAdjustment = 1, PairAdjustment = 2, MarkToBase = 4, MarkToMark = 6, Extension = 9 };

// Each bit of its format stands for a number in the file. Those behind the first four are corrections for
// small sizes.
struct ValueRecord {
  // Two bytes for each set bit, also for bits that the constructor skips, since the next record
  // lies behind those numbers as well. Format 0x0005 takes 4 bytes, and so does 0x0011.
  static size_t GetSize(unsigned format) { return 2 * static_cast<size_t>(std::popcount(format)); }

  ValueRecord(const SfntBytes& bytes, unsigned format) {
    size_t at = 0;
    for (int* const field : {&xPlacement, &yPlacement, &xAdvance, &yAdvance}) {
      // Only numbers that are present take up room, so the position moves on with set bits alone.
      // Format 4 holds just xAdvance, which is then read from byte 0.
      if (format & 1) *field = bytes.I16(2 * at++);
      format >>= 1;
    }
  }
  void AddTo(GPOSInfo& adjust) const {
    adjust.dx += xPlacement + xAdvance;
    adjust.dy += yPlacement + yAdvance;
  }

  int xPlacement = 0, yPlacement = 0, xAdvance = 0, yAdvance = 0;
};

struct Anchor {
  uint16_t anchorFormat;
  int16_t xCoordinate, yCoordinate;
};

// Formats 1 to 3 begin with the same three fields, and what formats 2 and 3 add is left unread. An
// unknown format gives the point (0, 0), and the mark still counts as attached.
GPOSInfo ReadAnchor(const SfntBytes& bytes, size_t offset) {
  const auto anchor = bytes.Read<Anchor>(offset);
  if (anchor.anchorFormat < 1 || anchor.anchorFormat > 3) return {};
  return {anchor.xCoordinate, anchor.yCoordinate};
}

CoverageRecord ReadCoverageAt(const SfntBytes& table, size_t field) {
  return ReadCoverageTable(table.Subtable(table.U16(field)));
}

// Stops at the first subtable that answers true, so the order in the file decides and later ones
// add nothing.
template <class Subtable>
bool ApplyFirst(const std::vector<Subtable>& subtables, const GposPair& pair) {
  return std::ranges::any_of(subtables, [&](const Subtable& subtable) { return subtable.Apply(pair); });
}

}  // namespace

// Format 1 has one value for all its glyphs, format 2 one for each.
SinglePosSubtable::SinglePosSubtable(const SfntBytes& table)
    : posFormat(table.U16(0)),
      valueFormat(table.U16(4)),
      coverage(ReadCoverageAt(table, 2)),
      valueCount(posFormat == 2 ? table.U16(6) : posFormat == 1),
      values(table.From(posFormat == 2 ? 8 : 6)) {}

bool SinglePosSubtable::Apply(const GposPair& pair) const {
  size_t index;
  if (!IsInLoadedCoverage(pair.first, coverage, index)) return false;
  // All glyphs of format 1 share the first record, and valueCount is 1 there. An unknown format
  // has valueCount 0 and ends at the next check.
  if (posFormat == 1) index = 0;
  if (index >= valueCount) return false;
  ValueRecord(values.From(index * ValueRecord::GetSize(valueFormat)), valueFormat).AddTo(pair.firstAdjust);
  return true;
}

// Members are set in the order of the header, so valuesSize must stay declared behind both value
// formats that it is computed from.
PairPosSubtable::PairPosSubtable(const SfntBytes& table)
    : table(table),
      posFormat(table.U16(0)),
      valueFormat1(table.U16(4)),
      valueFormat2(table.U16(6)),
      valuesSize(ValueRecord::GetSize(valueFormat1) + ValueRecord::GetSize(valueFormat2)),
      coverage(ReadCoverageAt(table, 2)) {
  if (posFormat == 1) pairSetOffsets = SfntArray<uint16_t>::Counted(table, 8);
  if (posFormat == 2) {
    classDef1 = ClassDefinition(table.Subtable(table.U16(8)));
    classDef2 = ClassDefinition(table.Subtable(table.U16(10)));
  }
}

// A binary search, which relies on records sorted by second glyph. Behind the 2 bytes of the
// count, each record has 2 bytes of glyph and then the values: with valuesSize 2, record 3 starts
// at 2 + 3 * 4 = 14 and its values at 16.
SfntBytes PairPosSubtable::FindInPairSet(size_t coverageIndex, int second) const {
  const SfntBytes pairSet = table.Subtable(pairSetOffsets[coverageIndex]);
  size_t low = 0, high = pairSet.U16(0);
  while (low < high) {
    const size_t middle = (low + high) / 2, record = 2 + middle * (2 + valuesSize);
    const int secondGlyph = pairSet.U16(record);
    if (secondGlyph == second) return pairSet.From(record + 2, valuesSize);
    if (secondGlyph < second) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return {};
}

SfntBytes PairPosSubtable::FindInClasses(int first, int second) const {
  const size_t class1 = classDef1.GetClass(first), class1Count = table.U16(12);
  const size_t class2 = classDef2.GetClass(second), class2Count = table.U16(14);
  if (class1 >= class1Count || class2 >= class2Count) return {};
  // Rows belong to the first glyph's class, columns to the second's. With class2Count 5 and
  // valuesSize 2, classes 2 and 3 lead to 16 + (2 * 5 + 3) * 2 = 42. Glyphs without a class use
  // row or column 0.
  return table.From(16 + (class1 * class2Count + class2) * valuesSize, valuesSize);
}

bool PairPosSubtable::Apply(const GposPair& pair) const {
  size_t index;
  if (!IsInLoadedCoverage(pair.first, coverage, index)) return false;
  const SfntBytes values =
      posFormat == 2 ? FindInClasses(pair.first, pair.second) : FindInPairSet(index, pair.second);
  ValueRecord(values, valueFormat1).AddTo(pair.firstAdjust);
  ValueRecord(values.From(ValueRecord::GetSize(valueFormat1)), valueFormat2).AddTo(pair.secondAdjust);
  // A record that was found counts as an answer even if its numbers are all 0; that keeps later
  // subtables from moving the pair.
  return !values.IsEmpty();
}

MarkBasePosSubtable::MarkBasePosSubtable(const SfntBytes& table) {
  // Other formats leave classCount at 0 and markRecords empty, with which Apply can't succeed.
  if (table.U16(0) != 1) return;
  markCoverage = ReadCoverageAt(table, 2);
  baseCoverage = ReadCoverageAt(table, 4);
  classCount = table.U16(6);
  markAnchors = table.Subtable(table.U16(8));
  baseAnchors = table.Subtable(table.U16(10));
  markRecords = SfntArray<MarkRecord>::Counted(markAnchors, 0);
  // The matrix lies behind the 2 bytes of the base count and has classCount offsets for each base,
  // so classCount must be read before this.
  baseAnchorOffsets = {baseAnchors, 2, baseAnchors.U16(0) * classCount};
}

bool MarkBasePosSubtable::Apply(const GposPair& pair) const {
  size_t mark, base;
  if (!IsInLoadedCoverage(pair.second, markCoverage, mark) || mark >= markRecords.GetCount()) return false;
  const MarkRecord record = markRecords[mark];
  if (record.markClass >= classCount || !IsInLoadedCoverage(pair.first, baseCoverage, base)) return false;
  // With 3 classes, base 2 and mark class 1 use entry 2 * 3 + 1 = 7.
  const size_t baseAnchorOffset = baseAnchorOffsets[base * classCount + record.markClass];
  if (baseAnchorOffset == 0) return false;  // this base takes no such marks
  pair.firstAdjust = ReadAnchor(baseAnchors, baseAnchorOffset);
  pair.secondAdjust = ReadAnchor(markAnchors, record.markAnchorOffset);
  return true;
}

GposLookup::GposLookup(const SfntBytes& table) {
  const int lookupType = table.U16(0);
  const auto offsets = SfntArray<uint16_t>::Counted(table, 4);
  for (size_t i = 0, subTableCount = offsets.GetCount(); i < subTableCount; ++i) {
    const SfntBytes subtable = table.Subtable(offsets[i]);
    if (lookupType == Extension) {  // large tables need longer offsets
      // An extension subtable names the real type and a 32-bit offset that counts from its own
      // start, not from the lookup's.
      AddSubtable(subtable.U16(2), subtable.Subtable(subtable.U32(4)));
    } else {
      AddSubtable(lookupType, subtable);
    }
  }
}

// Types without a list are dropped. That includes an extension inside an extension, so nothing
// here recurses.
void GposLookup::AddSubtable(int lookupType, const SfntBytes& subtable) {
  if (lookupType == SingleAdjustment) singlePos.emplace_back(subtable);
  if (lookupType == PairAdjustment) pairPos.emplace_back(subtable);
  if (lookupType == MarkToBase) markBasePos.emplace_back(subtable);
  if (lookupType == MarkToMark) markMarkPos.emplace_back(subtable);
}

// The answer is dropped because a moved single glyph doesn't make the pair a known one; see
// GposRecord::Adjust.
void GposLookup::AdjustSingle(const GposPair& pair) const {
  ApplyFirst(singlePos, pair);
}

bool GposLookup::AdjustPair(const GposPair& pair) const {
  return ApplyFirst(pairPos, pair);
}

bool GposLookup::AttachMark(const GposPair& pair) const {
  // Class 'm' rules out the base rules and 'b' the mark rules. With any other class both are
  // tried, bases first.
  return (pair.firstClass != 'm' && ApplyFirst(markBasePos, pair)) ||
         (pair.firstClass != 'b' && ApplyFirst(markMarkPos, pair));
}
