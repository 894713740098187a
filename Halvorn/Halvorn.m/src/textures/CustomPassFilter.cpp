#include "textures/CustomPassFilter.h"

#include <algorithm>
#include <map>

namespace {

// The filters by their numbers: a number is free without an entry or with an expired one.
std::map<uint32_t, std::weak_ptr<const uint32_t>>& UsedIds() {
  static auto& ids = *new std::map<uint32_t, std::weak_ptr<const uint32_t>>;
  return ids;
}

}  // namespace

CustomPassFilter::CustomPassFilter(uint32_t id) {
  auto& used = UsedIds()[id];
  _id = used.lock();
  if (!_id) used = _id = std::make_shared<const uint32_t>(id);
}

CustomPassFilter CustomPassFilter::Generate() {
  uint32_t lowestFree = 0;
  for (const auto& [id, filter] : UsedIds()) {
    if (id != lowestFree || filter.expired()) break;
    ++lowestFree;
  }
  return CustomPassFilter(lowestFree);
}

uint32_t CustomPassFilter::GetUsedFilterNumber() {
  return static_cast<uint32_t>(
      std::ranges::count_if(UsedIds(), [](const auto& used) { return !used.second.expired(); }));
}
