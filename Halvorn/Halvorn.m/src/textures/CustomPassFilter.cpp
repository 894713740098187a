#include "textures/CustomPassFilter.h"

#include <algorithm>
#include <vector>

namespace {

// The live filters by their numbers.
std::vector<std::weak_ptr<const uint32_t>>& UsedIds() {
  static auto& ids = *new std::vector<std::weak_ptr<const uint32_t>>;
  return ids;
}

}  // namespace

CustomPassFilter::CustomPassFilter(uint32_t id) {
  auto& ids = UsedIds();
  if (ids.size() <= id) ids.resize(size_t{id} + 1);
  _id = ids[id].lock();
  if (!_id) ids[id] = _id = std::make_shared<const uint32_t>(id);
}

CustomPassFilter CustomPassFilter::Generate() {
  auto& ids = UsedIds();
  const auto free = std::ranges::find_if(ids, [](const auto& id) { return id.expired(); });
  return CustomPassFilter(static_cast<uint32_t>(free - ids.begin()));
}

uint32_t CustomPassFilter::GetUsedFilterNumber() {
  return static_cast<uint32_t>(
      std::ranges::count_if(UsedIds(), [](const auto& id) { return !id.expired(); }));
}
