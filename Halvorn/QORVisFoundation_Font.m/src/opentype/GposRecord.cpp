#include "opentype/GposRecord.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

enum LookupType : uint16_t { PairAdjustment = 2, MarkToBase = 4, MarkToMark = 6, Extension = 9 };

// More than any font has. Damaged tables may refer to the same lookups again and again.
constexpr size_t MaxSubtables = 5000;

uint32_t ReadTag(const char* tag) {
  return SfntBytes(reinterpret_cast<const unsigned char*>(tag), 4).U32(0);
}

// Place of a glyph among those that a subtable is about, or -1.
int FindInCoverage(const SfntBytes& coverage, int glyph) {
  const size_t count = coverage.U16(2);
  const auto number = static_cast<unsigned>(glyph);
  if (coverage.U16(0) == 1) {
    const ptrdiff_t record = FindSfntRecord(coverage, 4, count, 2, number);
    return record < 0 ? -1 : static_cast<int>(record - 4) / 2;
  }
  if (coverage.U16(0) != 2) return -1;
  const ptrdiff_t range = FindSfntRange(coverage, 4, count, 6, number);
  if (range < 0) return -1;
  const auto record = static_cast<size_t>(range);
  return coverage.U16(record + 4) + glyph - coverage.U16(record);
}

size_t GetValueSize(unsigned format) {
  return 2 * static_cast<size_t>(std::popcount(format));
}

// Each bit of the format stands for a number: placement in x and y, advance in x and y, then corrections for
// small sizes.
void Apply(const SfntBytes& bytes, size_t at, unsigned format, GPOSInfo& adjust) {
  for (unsigned bit = 0; bit < 4; ++bit) {
    if (!(format >> bit & 1)) continue;
    (bit % 2 ? adjust.dy : adjust.dx) += bytes.I16(at);
    at += 2;
  }
}

void ApplyAnchor(const SfntBytes& anchor, GPOSInfo& adjust) {
  const int format = anchor.U16(0);
  if (format < 1 || format > 3) return;
  adjust.dx += anchor.I16(2);
  adjust.dy += anchor.I16(4);
}

// What a subtable says about a pair: two values behind each other, or nothing.
SfntBytes FindPair(const SfntBytes& table, size_t valuesSize, int first, int second) {
  const int place = FindInCoverage(table.From(table.U16(2)), first);
  if (place < 0) return {};
  if (table.U16(0) == 1 && place < table.U16(8)) {
    const SfntBytes set = table.From(table.U16(10 + 2 * static_cast<size_t>(place)));
    const ptrdiff_t record =
        FindSfntRecord(set, 2, set.U16(0), 2 + valuesSize, static_cast<unsigned>(second));
    if (record >= 0) return set.From(static_cast<size_t>(record) + 2, valuesSize);
  }
  if (table.U16(0) == 2) {
    const size_t firstClass = FindSfntClass(table.From(table.U16(8)), static_cast<unsigned>(first));
    const size_t secondClass = FindSfntClass(table.From(table.U16(10)), static_cast<unsigned>(second));
    const size_t firstCount = table.U16(12), secondCount = table.U16(14);
    if (firstClass < firstCount && secondClass < secondCount)
      return table.From(16 + (firstClass * secondCount + secondClass) * valuesSize, valuesSize);
  }
  return {};
}

// False when the subtable doesn't know the pair.
bool AdjustPair(const SfntBytes& table, int first, int second, GPOSInfo& firstAdjust,
                GPOSInfo& secondAdjust) {
  const unsigned format1 = table.U16(4), format2 = table.U16(6);
  const size_t size1 = GetValueSize(format1);
  const SfntBytes values = FindPair(table, size1 + GetValueSize(format2), first, second);
  Apply(values, 0, format1, firstAdjust);
  Apply(values, size1, format2, secondAdjust);
  return !values.IsEmpty();
}

// Marks belong to classes; a base has a point for each of them.
bool AttachMark(const SfntBytes& table, int base, int mark, GPOSInfo& baseAdjust, GPOSInfo& markAdjust) {
  const int markPlace = FindInCoverage(table.From(table.U16(2)), mark);
  const int basePlace = FindInCoverage(table.From(table.U16(4)), base);
  const size_t classCount = table.U16(6);
  const SfntBytes marks = table.From(table.U16(8)), bases = table.From(table.U16(10));
  if (markPlace < 0 || markPlace >= marks.U16(0) || basePlace < 0 || basePlace >= bases.U16(0)) return false;
  const size_t record = 2 + 4 * static_cast<size_t>(markPlace), markClass = marks.U16(record);
  if (markClass >= classCount) return false;
  const size_t point = bases.U16(2 + 2 * (static_cast<size_t>(basePlace) * classCount + markClass));
  if (point == 0) return false;
  baseAdjust = markAdjust = {};
  ApplyAnchor(bases.From(point), baseAdjust);
  ApplyAnchor(marks.From(marks.U16(record + 2)), markAdjust);
  return true;
}

}  // namespace

HRESULT GposRecord::GetLoadedGPOSInfo(const Pair& pair, const char* scriptTag, GPOSInfo& firstAdjust,
                                      GPOSInfo& secondAdjust, bool& isAttachment) {
  const Script& script = GetScript(scriptTag);
  int done = -1;
  for (const auto& [type, lookup, table] : script.subtables) {
    if (type == PairAdjustment) {
      if (lookup != done && AdjustPair(table, pair.first, pair.second, firstAdjust, secondAdjust))
        done = lookup;
    } else if (pair.firstClass != (type == MarkToBase ? 'm' : 'b') && table.U16(0) == 1 &&
               AttachMark(table, pair.first, pair.second, firstAdjust, secondAdjust)) {
      isAttachment = true;
      return S_OK;
    }
  }
  return script.hasKerning ? S_OK : E_FAIL;
}

const GposRecord::Script& GposRecord::GetScript(const char* tag) {
  const auto [entry, isNew] = _scripts.try_emplace(ReadTag(tag));
  if (isNew) entry->second = ReadScript(tag);
  return entry->second;
}

GposRecord::Script GposRecord::ReadScript(const char* tag) const {
  Script script;
  if (!_table.U16(4) || !_table.U16(6) || !_table.U16(8)) return script;
  const SfntBytes scripts = _table.From(_table.U16(4)), features = _table.From(_table.U16(6));
  const size_t scriptCount = scripts.U16(0), featureCount = features.U16(0);
  const auto find = [&](const char* name) -> size_t {
    for (size_t record = 2; record < 2 + 6 * scriptCount; record += 6)
      if (scripts.U32(record) == ReadTag(name)) return scripts.U16(record + 4);
    return 0;
  };
  size_t offset = find(tag);
  if (offset == 0) offset = find("DFLT");
  const SfntBytes table = offset ? scripts.From(offset) : SfntBytes();
  const SfntBytes language = table.U16(0) ? table.From(table.U16(0)) : SfntBytes();
  for (const char* const name : {"mark", "mkmk", "kern"}) {
    for (size_t i = 0; i < language.U16(4); ++i) {
      const size_t feature = language.U16(6 + 2 * i), record = 2 + 6 * feature;
      if (feature >= featureCount || features.U32(record) != ReadTag(name)) continue;
      ReadFeature(features.From(features.U16(record + 4)), script.subtables);
      script.hasKerning = strcmp(name, "kern") == 0;
    }
  }
  return script;
}

void GposRecord::ReadFeature(const SfntBytes& feature, std::vector<Subtable>& subtables) const {
  const SfntBytes lookups = _table.From(_table.U16(8));
  for (size_t i = 0; i < feature.U16(2); ++i) {
    const int number = feature.U16(4 + 2 * i);
    if (number >= lookups.U16(0)) continue;
    const SfntBytes lookup = lookups.From(lookups.U16(2 + 2 * static_cast<size_t>(number)));
    for (size_t k = 0; k < lookup.U16(4) && subtables.size() < MaxSubtables; ++k) {
      uint16_t type = lookup.U16(0);
      SfntBytes table = lookup.From(lookup.U16(6 + 2 * k));
      if (type == Extension) {
        type = table.U16(2);
        table = table.From(table.U32(4));
      }
      if (type == PairAdjustment || type == MarkToBase || type == MarkToMark)
        subtables.push_back({type, number, table});
    }
  }
}
