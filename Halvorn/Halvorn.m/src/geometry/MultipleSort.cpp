/*
 * Sorts, thins out and searches items of `dimension` numbers that lie in a row, compared number by
 * number from the first. Sorting fills a map from each former place to the new one; stripping
 * expects sorted items and that same map, and carries it on to the places after merging. Searching
 * needs sorted items too. The Single functions are the case of dimension 1, while the Opt ones
 * work on an array of pointers, move only those, and have maps that count items instead of
 * numbers.
 */
#include "geometry/MultipleSort.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <numeric>
#include <span>
#include <vector>

namespace {

// Items that are equal up to a level.
struct Range {
  // Both ends belong to the range, so it is empty when `first` is greater than `last`.
  int first, last, level;
  int splits;  // that led to it
};

// Items that are sorted already lose only one of their number by a split, which would take quadratic time.
constexpr int MostSplits = 256;

template <class T>
void SortStably(T* values, int* origins, int count, int dimension) {
  // Items are written back over the very arrays they come from, so both are copied first.
  // `order[i]` is the former index of the item that goes to i.
  const std::vector<T> formerValues(values, values + count * dimension);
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

template <class T>
bool AreClose(const T* a, const T* b, int dimension, T tolerance) {
  using Difference = std::conditional_t<std::is_integral_v<T>, int64_t, T>;
  // Integers are subtracted in 64 bits, as the difference of two distant ints would overflow. NaN
  // is close to nothing, not even to itself.
  return std::equal(a, a + dimension, b,
                    [&](Difference x, Difference y) { return std::abs(x - y) <= tolerance; });
}

}  // namespace

template <class T>
void MultipleSort(T* values, int dimension, int total, int* map) {
  if (!values || dimension < 1 || total <= 0) return;
  std::vector<int> origins(total);
  std::iota(origins.begin(), origins.end(), 0);
  const auto swap = [&](int a, int b) {
    if (a == b) return;
    std::swap_ranges(values + a * dimension, values + (a + 1) * dimension, values + b * dimension);
    std::swap_ranges(origins.begin() + a * dimension, origins.begin() + (a + 1) * dimension,
                     origins.begin() + b * dimension);
  };

  // Ranges wait on a stack of their own instead of in recursion. Numbers beyond the last full item
  // are neither moved nor given a new place.
  std::vector<Range> pending{{0, total / dimension - 1, 0, 0}};
  while (!pending.empty()) {
    const Range range = pending.back();
    pending.pop_back();
    if (range.first >= range.last) continue;
    // The stable sort compares whole items. The levels already dealt with are equal throughout the
    // range and do not change the result.
    if (range.splits == MostSplits) {
      const int begin = range.first * dimension;
      SortStably(values + begin, origins.data() + begin, range.last - range.first + 1, dimension);
      continue;
    }
    const auto key = [&](int item) { return values[item * dimension + range.level]; };
    // Splits three ways by one number of the items. Keys 5 3 8 5 1 become 5 3 1 5 8 in the first
    // loop, then 1 3 5 5 8 with the pivot in its place. Items 0 to 1 and 4 to 4 go on at this
    // level, and items 2 to 3 at the next.
    const T pivot = key(range.first);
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
    // Items equal at the last level are equal altogether and need no more sorting.
    if (range.level < dimension - 1) pending.push_back({place, lastEqual, range.level + 1, splits});
  }
  // `origins` tells where each number came from, and the map is its inverse: 7 2 5 sorts to 2 5 7
  // with origins 1 2 0, so the map is 2 0 1.
  for (int place = 0; map && place < total; ++place) map[origins[place]] = place;
}

template <class T>
void MultipleStrip(T* values, int dimension, int* total, int* map, std::type_identity_t<T> tolerance) {
  if (!values || !total || dimension < 1 || *total < dimension) return;
  const int count = *total / dimension;
  if (count == 1) {
    if (map) std::iota(map, map + dimension, 0);
    return;
  }
  std::vector<int> places(count);
  for (int i = 1; i < count; ++i) {
    const T* const item = values + i * dimension;
    // Compares direct neighbours, before anything is moved, so closeness passes along a chain: 0,
    // 0.6 and 1.2 with tolerance 1 all become the first.
    places[i] = places[i - 1] + !AreClose(item - dimension, item, dimension, tolerance);
  }
  for (int i = 1; i < count; ++i) {
    // Copies just the first item of each group. Its new place is never behind its old one, so no
    // item is overwritten before it has been read.
    if (places[i] != places[i - 1] && places[i] != i)
      std::copy_n(values + i * dimension, dimension, values + places[i] * dimension);
  }
  for (int k = 0; map && k < count * dimension; ++k)
    map[k] = places[map[k] / dimension] * dimension + map[k] % dimension;
  *total = (places.back() + 1) * dimension;
}

template <class T>
int MultipleSearch(const T* values, int dimension, int total, const T* key,
                   std::type_identity_t<T> tolerance) {
  if (!values || !key || dimension < 1 || total < dimension) return -1;
  int low = 0, high = total / dimension;
  // Ends when the midpoint repeats, as `low` becomes the probe itself and not the one after. With
  // 3 items and a key above all of them, the probes are 1 and 2, then 2 again. Among several close
  // items, the one returned is whichever is probed first.
  for (int probe = -1; std::midpoint(low, high) != probe;) {
    probe = std::midpoint(low, high);
    const T* const item = values + probe * dimension;
    if (AreClose(key, item, dimension, tolerance)) return probe * dimension;
    (std::lexicographical_compare(key, key + dimension, item, item + dimension) ? high : low) = probe;
  }
  return -1;
}

template <class T>
void SingleSort(T* values, int count, int* map) {
  MultipleSort(values, 1, count, map);
}

template <class T>
void SingleStrip(T* values, int* count, int* map, std::type_identity_t<T> tolerance) {
  MultipleStrip(values, 1, count, map, tolerance);
}

template <class T>
int SingleSearch(const T* values, int count, std::type_identity_t<T> key, std::type_identity_t<T> tolerance) {
  return MultipleSearch(values, 1, count, &key, tolerance);
}

template <class T>
void MultipleSortOpt(T** items, int dimension, int count, int* map) {
  if (!items || count < 1) return;
  struct Entry {
    T* item;
    int origin;
  };
  std::vector<Entry> entries(count);
  for (int i = 0; i < count; ++i) entries[i] = {items[i], i};
  // Stable, so equal items keep their order. A dimension of 0 or less makes all items equal and
  // leaves the array as it was.
  std::ranges::stable_sort(entries, std::ranges::lexicographical_compare,
                           [&](const Entry& entry) { return std::span(entry.item, std::max(dimension, 0)); });
  for (int i = 0; i < count; ++i) {
    items[i] = entries[i].item;
    if (map) map[entries[i].origin] = i;
  }
}

template <class T>
void MultipleStripOpt(T** items, int dimension, int* count, int* map, std::type_identity_t<T> tolerance) {
  if (!items || !count || *count < 1) return;
  std::vector<int> places(*count);
  int last = 0;
  for (int i = 1; i < *count; ++i) {
    // Compares with the last item kept, unlike MultipleStrip: of 0, 0.6 and 1.2 with tolerance 1,
    // the third stays. Pointers to merged items are dropped from the front part, and nothing is
    // freed.
    if (!AreClose(items[i], items[last], std::max(dimension, 0), tolerance)) items[++last] = items[i];
    places[i] = last;
  }
  for (int i = 0; map && i < *count; ++i) map[i] = places[map[i]];
  *count = last + 1;
}

// The templates are defined in this source, so a further number type needs its own line below.
#define INSTANTIATE(T)                                          \
  template void SingleSort(T*, int, int*);                      \
  template void SingleStrip(T*, int*, int*, T);                 \
  template int SingleSearch(const T*, int, T, T);               \
  template void MultipleSort(T*, int, int, int*);               \
  template void MultipleStrip(T*, int, int*, int*, T);          \
  template int MultipleSearch(const T*, int, int, const T*, T); \
  template void MultipleSortOpt(T**, int, int, int*);           \
  template void MultipleStripOpt(T**, int, int*, int*, T)

INSTANTIATE(int);
INSTANTIATE(float);
INSTANTIATE(double);
