/*
 * Finds the index ranges of a rep's primitives by the number of their map, and fetches the draw
 * information of one piece of a rep. An adapter built on finished draw information forwards each
 * query to it; one built on maps looks the map up itself and hands out pointers into it. Those
 * pointers are borrowed and hold only until the maps change.
 */
#include "strategies/vImplDrawable_CommonDef.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "drawinfo/vImplDrawableUtils.h"

namespace {

using Ranges = std::vector<vIndexBufferRange>;

// The count is that of the first list alone. An empty list gives null, and without a first list
// the second is withheld too.
unsigned HandOut(const Ranges& first, const Ranges& beside, const vIndexBufferRange*& ranges,
                 const vIndexBufferRange*& second) {
  ranges = first.empty() ? nullptr : first.data();
  second = first.empty() || beside.empty() ? nullptr : beside.data();
  return static_cast<unsigned>(first.size());
}

}  // namespace

// The maps of a custom rep are numbered by their position.
const GPIdxMap& vDrawInfoAdapter::FindMap(uint32_t id) const {
  // Never deleted, so that the reference stays valid even while statics are destroyed at exit.
  static const auto& none = *new GPIdxMap;
  // The number is compared too, as the map at that position may carry another.
  if (id < _maps->size() && (*_maps)[id].m_GPId == id) return (*_maps)[id];
  const auto found = std::ranges::find(*_maps, id, &GPIdxMap::m_GPId);
  return found != _maps->end() ? *found : none;
}

unsigned vDrawInfoAdapter::GetGPMap(uint32_t id, const vIndexBufferRange*& ranges,
                                    const vIndexBufferRange*& second) const {
  if (_finished) return _finished->GetGPMap(id, ranges, second);
  const GPIdxMap& map = FindMap(id);
  return HandOut(map.m_IdxMap, map.m_SecondIdxMap, ranges, second);
}

unsigned vDrawInfoAdapter::GetLODGPMap(uint32_t id, const vIndexBufferRange*& ranges,
                                       const vIndexBufferRange*& second) const {
  if (_finished) return _finished->GetLODGPMap(id, ranges, second);
  const GPIdxMap& map = FindMap(id);
  return HandOut(map.m_LODIdxMap, map.m_SecondLODIdxMap, ranges, second);
}

std::span<const vIndexBufferRange> vDrawInfoAdapter::GetRanges(uint32_t id, bool ofLODs) const {
  const vIndexBufferRange *ranges = nullptr, *second = nullptr;
  const unsigned count = ofLODs ? GetLODGPMap(id, ranges, second) : GetGPMap(id, ranges, second);
  return {ranges, count};
}

vDrawInformation* GetRepDrawInfo(const QORRepWeakRef* rep, unsigned index) {
  const QORRep* const living = rep ? rep->GiveRep() : nullptr;
  if (!living) return nullptr;
  vDrawInformation* const drawInfo = vImplDrawableUtils::GetRepDrawInformation(*living, index);
  return QORCheckPointer(drawInfo) ? drawInfo : nullptr;
}
