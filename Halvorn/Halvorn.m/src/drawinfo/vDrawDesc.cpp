/*
 * Packs draw lists into one stream of 32-bit words and reads them back in place. AddDraws writes a
 * header, a table of levels and the lists, and an entry notes the view mode key and the word where
 * the header starts. Readers step through the entries with NextDraw and choose a level by its
 * threshold. Positions are kept as offsets, so the stream may move when it grows, but pointers
 * into it don't survive the next addition.
 */
#include "drawinfo/vDrawDesc.h"

#include <algorithm>
#include <cmath>

DrawListHeader* LODListHeader::GetPackedRecord(unsigned level) {
  if (lodCount == 0) return reinterpret_cast<DrawListHeader*>(this + 1);
  if (level >= lodCount) return nullptr;
  return reinterpret_cast<DrawListHeader*>(reinterpret_cast<char*>(this) + GetLevels()[level].offset);
}

static unsigned SelectLevel(const LODListHeader* header, float value) {
  // Thresholds must ascend, as the search stops at the first one above the value. With 0.5 and 2
  // for levels 1 and 2, a value of 1 gives level 1 and 2 gives level 2. Zero, negative values and
  // NaN give the finest, and so does a header without levels.
  const auto levels = header->GetLevels();
  unsigned level = 0;
  while (value > 0 && level + 1 < levels.size() && levels[level + 1].threshold <= value) ++level;
  return level;
}

const DrawListHeader* SelectDrawInfoLodBlock(const LODListHeader* header, float value) {
  return header->GetPackedRecord(SelectLevel(header, value));
}

std::pair<float, float> vDrawDesc::GetLevelRange(float value) const {
  // Narrowed by each entry in turn: if one changes level at 0.5 and 2 and another at 1, a value of
  // 0.7 gives 0.5 to 1. Sides without a limit stay infinite.
  std::pair range(-HUGE_VALF, HUGE_VALF);
  for (const Entry& entry : _entries) {
    const auto* const header = reinterpret_cast<const LODListHeader*>(&_stream[entry.offset]);
    const auto levels = header->GetLevels();
    const unsigned level = SelectLevel(header, value);
    if (level > 0) range.first = std::max(range.first, levels[level].threshold);
    if (level + 1 < levels.size()) range.second = std::min(range.second, levels[level + 1].threshold);
  }
  return range;
}

LODListHeader* vDrawDesc::AddDraws(ViewModeKey key, unsigned lodCount, const unsigned* drawCounts) {
  if (!drawCounts) return nullptr;
  const size_t start = _stream.size();
  _entries.push_back({key, static_cast<uint32_t>(start)});
  // One word for the count and two for each level: with two levels the first list starts at word
  // 5, offset 20. Its count and three draws of 6 words take 19 words, so the second starts at word
  // 24, offset 96.
  _stream.resize(start + 1 + size_t{2} * lodCount);
  _stream[start] = lodCount;
  // Without levels there is still one list, directly after the header and with no offset written.
  for (size_t level = 0; level < std::max(lodCount, 1u); ++level) {
    const size_t list = _stream.size();
    if (lodCount > 0)
      _stream[start + 1 + 2 * level] = static_cast<uint32_t>((list - start) * sizeof(uint32_t));
    _stream.resize(list + 1 + drawCounts[level] * (sizeof(DrawRecord) / sizeof(uint32_t)));
    _stream[list] = drawCounts[level];
  }
  // Taken only after the last resize, which may have moved the stream.
  return reinterpret_cast<LODListHeader*>(&_stream[start]);
}

DrawListHeader* vDrawDesc::AddDraw(ViewModeKey key, unsigned drawCount) {
  return AddDraws(key, 0, &drawCount)->GetPackedRecord(0);
}

void vDrawDesc::AddDraws(ViewModeKey key, std::span<const Level> levels) {
  if (levels.size() == 1) return AddDraw(key, levels[0].draws);
  std::vector<unsigned> counts;
  for (const Level& level : levels) counts.push_back(static_cast<unsigned>(level.draws.size()));
  LODListHeader* const header = AddDraws(key, static_cast<unsigned>(counts.size()), counts.data());
  for (unsigned i = 0; i < counts.size(); ++i) {
    header->GetLevels()[i].threshold = levels[i].threshold;
    std::ranges::copy(levels[i].draws, header->GetPackedRecord(i)->GetDraws().begin());
  }
}

void vDrawDesc::AddDraw(ViewModeKey key, std::span<const DrawRecord> draws) {
  std::ranges::copy(draws, AddDraw(key, static_cast<unsigned>(draws.size()))->GetDraws().begin());
}

const LODListHeader* vDrawDesc::NextDraw(unsigned& cursor, ViewModeKey& key) const {
  if (cursor >= _entries.size()) return nullptr;
  // The cursor is already past the entry that is returned, so the same cursor can be passed again
  // to go on from there.
  const Entry& entry = _entries[cursor++];
  key = entry.key;
  return reinterpret_cast<const LODListHeader*>(&_stream[entry.offset]);
}

const LODListHeader* vDrawDesc::NextDraw(unsigned& cursor, uint32_t viewMode) const {
  ViewModeKey key;
  while (const LODListHeader* const header = NextDraw(cursor, key)) {
    if (key.Matches(viewMode)) return header;
  }
  return nullptr;
}

uint64_t vDrawDesc::GetSizeInBytes() const {
  return _entries.size() * sizeof(Entry) + _stream.size() * sizeof(uint32_t);
}
