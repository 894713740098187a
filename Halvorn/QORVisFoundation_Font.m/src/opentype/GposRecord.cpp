/*
 * Loads a GPOS table into features and lookups by script, and answers questions about neighbouring
 * glyphs from them. Loader goes from each script through its default language to the features of
 * five tags and on to their lookups. A lookup is parsed once and stored by number in the record,
 * and features hold pointers to it. PositionPair then tries marks first, kerning next and the
 * width features last, while AttachMark can also be asked about a longer row of glyphs.
 */
#include "opentype/GposRecord.h"

namespace {

constexpr uint32_t HalfWidths = MakeSfntTag("halt"), ProportionalWidths = MakeSfntTag("palt");
constexpr uint32_t Kerning = MakeSfntTag("kern");
constexpr uint32_t MarksOnBases = MakeSfntTag("mark"), MarksOnMarks = MakeSfntTag("mkmk");

bool IsOfUse(uint32_t tag) {
  return tag == HalfWidths || tag == ProportionalWidths || tag == Kerning || tag == MarksOnBases ||
         tag == MarksOnMarks;
}

// Of a script or a feature.
struct TagRecord {
  uint32_t GetTag() const { return uint32_t{tagHigh} << 16 | tagLow; }
  // The tag is split because a uint32_t would align the struct to 4 bytes and pad it to 8, while a
  // record in the file has 6.
  uint16_t tagHigh, tagLow, offset;
};

}  // namespace

class GposRecord::Loader {
 public:
  Loader(const SfntBytes& table, GposRecord& record);
  bool ReadScripts();

 private:
  bool ReadLangSys(const SfntBytes& langSys, Script& script);
  bool ReadFeature(const SfntBytes& table, GposFeature& feature, Script& script);
  // A damaged table may refer to the same things again and again; that would slow every pair down, too.
  bool Spend(size_t steps) { return (_stepsLeft -= static_cast<ptrdiff_t>(steps)) >= 0; }

  GposRecord& _record;
  SfntBytes _scriptList, _featureList, _lookupList;
  ptrdiff_t _stepsLeft = 100'000;  // far more than any font needs
};

GposRecord::Loader::Loader(const SfntBytes& table, GposRecord& record) : _record(record) {
  const size_t scriptListOffset = table.U16(4), featureListOffset = table.U16(6);
  const size_t lookupListOffset = table.U16(8);
  _scriptList = table.Subtable(scriptListOffset);
  _featureList = table.Subtable(featureListOffset);
  _lookupList = table.Subtable(lookupListOffset);
}

bool GposRecord::Loader::ReadScripts() {
  const auto scriptRecords = SfntArray<TagRecord>::Counted(_scriptList, 0);
  for (size_t i = 0; i < scriptRecords.GetCount(); ++i) {
    const SfntBytes script = _scriptList.Subtable(scriptRecords[i].offset);
    if (script.IsEmpty()) continue;
    const auto [entry, isNew] = _record.scripts.try_emplace(scriptRecords[i].GetTag());
    const size_t defaultLangSysOffset = script.U16(0);
    // If a tag comes twice, the first script stays and the second isn't read, or its features
    // would be appended to those of the first. False means only that the steps are used up.
    if (isNew && !ReadLangSys(script.Subtable(defaultLangSysOffset), entry->second)) return false;
  }
  return true;
}

bool GposRecord::Loader::ReadLangSys(const SfntBytes& langSys, Script& script) {
  const auto featureRecords = SfntArray<TagRecord>::Counted(_featureList, 0);
  const auto langSysFeatures = SfntArray<uint16_t>::Counted(langSys, 4);
  // The whole list is charged before the loop, features of no use included, since each of them
  // costs a look.
  if (!Spend(langSysFeatures.GetCount())) return false;
  for (size_t i = 0; i < langSysFeatures.GetCount(); ++i) {
    const TagRecord record = featureRecords[langSysFeatures[i]];
    if (!IsOfUse(record.GetTag())) continue;
    script.features.push_back({record.GetTag(), {}});
    // ReadFeature gets a reference to the last element of script.features, so it must not append
    // to that vector.
    if (!ReadFeature(_featureList.Subtable(record.offset), script.features.back(), script)) return false;
  }
  return true;
}

bool GposRecord::Loader::ReadFeature(const SfntBytes& table, GposFeature& feature, Script& script) {
  const auto lookupOffsets = SfntArray<uint16_t>::Counted(_lookupList, 0);
  const auto lookupIndices = SfntArray<uint16_t>::Counted(table, 2);
  for (size_t i = 0, lookupIndexCount = lookupIndices.GetCount(); i < lookupIndexCount; ++i) {
    const SfntBytes lookup = _lookupList.Subtable(lookupOffsets[lookupIndices[i]]);
    // Charged for each reference, even to a lookup that is already parsed, because every reference
    // costs time again whenever a pair is adjusted.
    if (!Spend(1 + GposLookup::GetSubTableCount(lookup))) return false;
    if (lookup.IsEmpty()) continue;
    // A number that is already there gives back the existing lookup. The pointer stays valid
    // because a std::map doesn't move its elements; a container that does would break the
    // features.
    feature.lookups.push_back(&_record.lookups.try_emplace(lookupIndices[i], lookup).first->second);
    // The set sorts the numbers and drops repeats: features that name 7, 3 and 7 give 3, 7.
    script.lookups.insert(lookupIndices[i]);
  }
  return true;
}

std::unique_ptr<GposRecord> GposRecord::LoadGposFeatures(const SfntBytes& table) {
  auto record = std::make_unique<GposRecord>();
  // Without any lookup the record couldn't answer anything, so it counts as none.
  if (!Loader(table, *record).ReadScripts() || record->lookups.empty()) return nullptr;
  return record;
}

// A listed script without useful features is still found, and doesn't fall back to "DFLT".
const GposRecord::Script* GposRecord::FindScript(const char* scriptTag) const {
  auto script = scripts.find(MakeSfntTag(scriptTag));
  if (script == scripts.end()) script = scripts.find(MakeSfntTag("DFLT"));
  return script == scripts.end() ? nullptr : &script->second;
}

int GposRecord::AttachMark(std::span<const GposCarrier> carriers, int mark, const char* scriptTag,
                           GPOSInfo& onCarrier, GPOSInfo& onMark) const {
  const Script* const script = FindScript(scriptTag);
  if (!script) return -1;
  int carrier = -1;
  // Each lookup may move the mark once more, from the nearest glyph that it knows.
  for (const uint16_t number : script->lookups) {
    const GposLookup& lookup = lookups.at(number);
    // A later lookup that succeeds replaces the carrier and both points of an earlier one. After a
    // base and a mark, a mark-to-base lookup 3 answers 0, then a mark-to-mark lookup 5 may answer
    // 1, and 1 is returned with the points of lookup 5. If none succeeds, the points stay
    // untouched.
    for (int i = static_cast<int>(carriers.size()) - 1; i >= 0; --i) {
      const auto [glyph, glyphClass] = carriers[static_cast<size_t>(i)];
      if (!lookup.AttachMark({glyph, mark, glyphClass, onCarrier, onMark})) continue;
      carrier = i;
      break;
    }
  }
  return carrier;
}

bool GposRecord::Adjust(const Features& features, uint32_t tag, const GposPair& pair) {
  bool isKnown = false;
  for (const GposFeature& feature : features) {
    if (feature.tag != tag) continue;
    for (const GposLookup* const lookup : feature.lookups) {
      lookup->AdjustSingle(pair);
      // Unlike ||, this calls AdjustPair for each lookup even when the pair is already known, so
      // that the values of all lookups add up.
      isKnown |= lookup->AdjustPair(pair);
    }
  }
  return isKnown;
}

HRESULT GposRecord::PositionPair(const GposPair& pair, const char* scriptTag, bool& markAttachment) const {
  const Script* const script = FindScript(scriptTag);
  if (!script) return E_FAIL;
  const GposCarrier first{pair.first, pair.firstClass};
  // There is just one carrier, so 0 means attached and -1 not. markAttachment is only ever set to
  // true here; the caller has to clear it beforehand.
  if (AttachMark({&first, 1}, pair.second, scriptTag, pair.firstAdjust, pair.secondAdjust) == 0) {
    markAttachment = true;
    return S_OK;
  }
  if (Adjust(script->features, Kerning, pair)) return S_OK;
  // Both add to the adjustments although the result is E_FAIL, so the caller can still use them.
  Adjust(script->features, HalfWidths, pair);
  Adjust(script->features, ProportionalWidths, pair);
  return E_FAIL;
}
