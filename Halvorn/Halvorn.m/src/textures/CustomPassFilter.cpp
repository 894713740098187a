#include "textures/CustomPassFilter.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "System/QORMutex.h"

namespace {

// Scenes that several threads edit share the numbers.
constinit QORMutex idsMutex;

// The filters by their numbers: a number is free without an entry or with an expired one.
std::map<uint32_t, std::weak_ptr<const uint32_t>>& UsedIds() {
  static auto& ids = *new std::map<uint32_t, std::weak_ptr<const uint32_t>>;
  return ids;
}

}  // namespace

CustomPassFilter::CustomPassFilter(uint32_t id) {
  const std::lock_guard lock(idsMutex);
  auto& used = UsedIds()[id];
  _id = used.lock();
  if (!_id) used = _id = std::make_shared<const uint32_t>(id);
}

CustomPassFilter CustomPassFilter::Generate() {
  const std::lock_guard lock(idsMutex);
  uint32_t lowestFree = 0;
  for (const auto& [id, filter] : UsedIds()) {
    if (id != lowestFree || filter.expired()) break;
    ++lowestFree;
  }
  return CustomPassFilter(lowestFree);
}

uint32_t CustomPassFilter::GetUsedFilterNumber() {
  const std::lock_guard lock(idsMutex);
  return static_cast<uint32_t>(
      std::ranges::count_if(UsedIds(), [](const auto& used) { return !used.second.expired(); }));
}
