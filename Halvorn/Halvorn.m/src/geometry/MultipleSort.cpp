#include "geometry/MultipleSort.h"

#include <algorithm>
#include <numeric>
#include <span>
#include <vector>

namespace {

// Items that are equal up to a level.
struct Range {
  int first, last, level;
  int splits;  // that led to it
};

// Items that are sorted already lose only one of their number by a split, which would take quadratic time.
constexpr int MostSplits = 256;

void SortStably(float* values, int* origins, int count, int dimension) {
  const std::vector<float> formerValues(values, values + count * dimension);
  const std::vector<int> formerOrigins(origins, origins + count * dimension);
  const auto item = [&](int i) { return std::span(formerValues).subspan(i * dimension, dimension); };
  std::vector<int> order(count);
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, std::ranges::lexicographical_compare, item);
  for (int i = 0; i < count; ++i) {
    std::ranges::copy(item(order[i]), values + i * dimension);
    std::copy_n(formerOrigins.begin() + order[i] * dimension, dimension, origins + i * dimension);
  }
}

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

  std::vector<Range> pending{{0, total / dimension - 1, 0, 0}};
  while (!pending.empty()) {
    const Range range = pending.back();
    pending.pop_back();
    if (range.first >= range.last) continue;
    if (range.splits == MostSplits) {
      const int begin = range.first * dimension;
      SortStably(values + begin, origins.data() + begin, range.last - range.first + 1, dimension);
      continue;
    }
    const auto key = [&](int item) { return values[item * dimension + range.level]; };
    const float pivot = key(range.first);
    int place = range.first;
    for (int i = range.first + 1; i <= range.last; ++i) {
      if (key(i) < pivot) swap(++place, i);
    }
    swap(range.first, place);
    int lastEqual = place;
    for (int i = place + 1; i <= range.last; ++i) {
      if (key(i) == pivot) swap(++lastEqual, i);
    }
    const int splits = range.splits + 1;
    pending.push_back({range.first, place - 1, range.level, splits});
    pending.push_back({lastEqual + 1, range.last, range.level, splits});
    if (range.level < dimension - 1) pending.push_back({place, lastEqual, range.level + 1, splits});
  }
  for (int place = 0; map && place < total; ++place) map[origins[place]] = place;
}
