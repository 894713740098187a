#include "opentype/GposRecord.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

enum LookupType : uint16_t { SingleAdjustment = 1, PairAdjustment = 2, MarkToBase = 4, MarkToMark = 6 };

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

void AdjustSingle(const SfntBytes& table, int glyph, GPOSInfo& adjust) {
  const int place = FindInCoverage(table.From(table.U16(2)), glyph);
  const unsigned valueFormat = table.U16(4);
  if (place < 0) return;
  if (table.U16(0) == 1) Apply(table, 6, valueFormat, adjust);
  if (table.U16(0) == 2 && place < table.U16(6)) {
    Apply(table, 8 + static_cast<size_t>(place) * GetValueSize(valueFormat), valueFormat, adjust);
  }
}

bool AdjustPair(const SfntBytes& table, int first, int second, GPOSInfo& firstAdjust,
                GPOSInfo& secondAdjust) {
  const int place = FindInCoverage(table.From(table.U16(2)), first);
  if (place < 0 || place >= table.U16(8)) return false;
  const SfntBytes set = table.From(table.U16(10 + 2 * static_cast<size_t>(place)));
  const unsigned format1 = table.U16(4), format2 = table.U16(6);
  const size_t size1 = GetValueSize(format1), width = 2 + size1 + GetValueSize(format2);
  const ptrdiff_t found = FindSfntRecord(set, 2, set.U16(0), width, static_cast<unsigned>(second));
  if (found < 0) return false;
  const auto record = static_cast<size_t>(found);
  firstAdjust = secondAdjust = {};
  Apply(set, record + 2, format1, firstAdjust);
  Apply(set, record + 2 + size1, format2, secondAdjust);
  return true;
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

bool IsComplete(const GPOSInfo& adjust) {
  return adjust.dx != 0 && adjust.dy != 0;
}

}  // namespace

HRESULT GposRecord::GetLoadedGPOSInfo(const Pair& pair, const char* scriptTag, GPOSInfo& firstAdjust,
                                      GPOSInfo& secondAdjust, bool& isAttachment) {
  const Script& script = GetScript(scriptTag);
  if (script.subtables.empty()) return script.result;
  bool isSettled = false;
  for (const auto& [type, isKerning, startsFeature, table] : script.subtables) {
    if (startsFeature && (IsComplete(firstAdjust) || IsComplete(secondAdjust))) break;
    if (type == SingleAdjustment) {
      AdjustSingle(table, pair.first, firstAdjust);
    } else if (type == PairAdjustment) {
      if (AdjustPair(table, pair.first, pair.second, firstAdjust, secondAdjust)) isSettled |= isKerning;
    } else {
      isSettled = true;
      if (pair.firstClass == (type == MarkToBase ? 'm' : 'b')) continue;
      if (table.U16(0) != 1) {
        firstAdjust = secondAdjust = {};
        return E_FAIL;
      }
      if (!isAttachment && AttachMark(table, pair.first, pair.second, firstAdjust, secondAdjust))
        isAttachment = true;
    }
  }
  return isSettled ? S_OK : E_FAIL;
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
  size_t offset = 0;
  for (size_t i = 0; i < scriptCount && offset == 0; ++i) {
    if (scripts.U32(2 + 6 * i) == ReadTag(tag)) offset = scripts.U16(2 + 6 * i + 4);
  }
  if (offset == 0) {
    script.result = S_OK;
    return script;
  }
  const SfntBytes table = scripts.From(offset);
  if (table.U16(0) == 0) return script;
  const SfntBytes language = table.From(table.U16(0));
  for (size_t i = 0; i < language.U16(4); ++i) {
    const size_t feature = language.U16(6 + 2 * i), record = 2 + 6 * feature;
    if (feature >= featureCount || !features.Has(record, 6)) continue;
    const uint32_t name = features.U32(record);
    const bool isKerning = name == ReadTag("kern");
    if (!isKerning && name != ReadTag("halt") && name != ReadTag("palt") && name != ReadTag("mark") &&
        name != ReadTag("mkmk"))
      continue;
    ReadFeature(features.From(features.U16(record + 4)), isKerning, script.subtables);
  }
  return script;
}

void GposRecord::ReadFeature(const SfntBytes& feature, bool isKerning,
                             std::vector<Subtable>& subtables) const {
  const SfntBytes lookups = _table.From(_table.U16(8));
  bool startsFeature = true;
  for (size_t i = 0; i < feature.U16(2); ++i) {
    const size_t number = feature.U16(4 + 2 * i);
    if (number >= lookups.U16(0)) continue;
    const SfntBytes lookup = lookups.From(lookups.U16(2 + 2 * number));
    const uint16_t type = lookup.U16(0);
    if (type != SingleAdjustment && type != PairAdjustment && type != MarkToBase && type != MarkToMark)
      continue;
    for (size_t k = 0; k < lookup.U16(4) && subtables.size() < MaxSubtables; ++k) {
      const SfntBytes table = lookup.From(lookup.U16(6 + 2 * k));
      if (type == PairAdjustment && table.U16(0) != 1) continue;
      subtables.push_back({type, isKerning, startsFeature, table});
      startsFeature = false;
    }
  }
}
