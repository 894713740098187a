/*
 * Sorts items of several floats in place, by their first float and, among equals, by the next,
 * with a quicksort that splits each range into smaller, equal and larger items. On request it also
 * tells where each single float went.
 */
#include "services/MultipleSort.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

// Items that are equal up to a level.
struct Range {
  int first, last, level;
};

}  // namespace

void MultipleSort(float* values, int dimension, int total, int* map) {
  if (!values || dimension < 1 || total <= 0) return;
  std::vector<int> origins(total);
  std::iota(origins.begin(), origins.end(), 0);
  const auto swap = [&](int a, int b) {
    if (a == b) return;
    std::swap_ranges(values + a * dimension, values + (a + 1) * dimension, values + b * dimension);
    std::swap_ranges(origins.begin() + a * dimension, origins.begin() + (a + 1) * dimension,
                     origins.begin() + b * dimension);
  };

  // A stack of our own: a list that is sorted already would exhaust that of the thread.
  std::vector<Range> pending{{0, total / dimension - 1, 0}};
  while (!pending.empty()) {
    const Range range = pending.back();
    pending.pop_back();
    if (range.first >= range.last) continue;
    const auto key = [&](int item) { return values[item * dimension + range.level]; };
    const float pivot = key(range.first);
    int place = range.first;
    for (int i = range.first + 1; i <= range.last; ++i) {
      if (key(i) < pivot) swap(++place, i);
    }
    // The pivot moves between the smaller and the rest. Keys 5 3 5 1 become 5 3 1 5 in the first
    // pass and 1 3 5 5 here.
    swap(range.first, place);
    int lastEqual = place;
    for (int i = place + 1; i <= range.last; ++i) {
      if (key(i) == pivot) swap(++lastEqual, i);
    }
    pending.push_back({range.first, place - 1, range.level});
    pending.push_back({lastEqual + 1, range.last, range.level});
    // Only the equal items need the next float; after the last one they are done.
    if (range.level < dimension - 1) pending.push_back({place, lastEqual, range.level + 1});
  }
  // Indexed by the old position of a float, giving its new one.
  for (int place = 0; map && place < total; ++place) map[origins[place]] = place;
}
