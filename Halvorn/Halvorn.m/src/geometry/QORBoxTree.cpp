#include "geometry/QORBoxTree.h"

#include <array>
#include <numeric>

#include "geometry/MortonKey.h"

namespace {

constexpr unsigned KeyDepth = 10, KeyBits = 3 * KeyDepth;

}  // namespace

uint32_t QORBoxTree::GetKey(const Box& box, const Box& all) {
  uint32_t cell[3];
  for (int axis = 0; axis < 3; ++axis) {
    const double low = all.limits[0][axis], size = all.limits[1][axis] - low,
                 middle = (double{box.limits[0][axis]} + box.limits[1][axis]) / 2;
    constexpr uint32_t Last = (1u << KeyDepth) - 1;
    cell[axis] = size > 0 ? static_cast<uint32_t>((middle - low) / size * Last) : 0;
  }
  return static_cast<uint32_t>(MortonKey(cell[0], cell[1], cell[2], KeyDepth).GetCode());
}

// Digit by digit: a face may have millions of triangles, and somebody waits for the pick.
void QORBoxTree::Sort(std::vector<Place>& places) {
  constexpr unsigned DigitBits = 10, Digits = 1u << DigitBits;
  std::vector<Place> sorted(places.size());
  for (unsigned shift = 0; shift < KeyBits; shift += DigitBits) {
    const auto digit = [shift](const Place& place) { return place.key >> shift & (Digits - 1); };
    std::array<size_t, Digits + 1> starts{};
    for (const Place& place : places) ++starts[digit(place) + 1];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    for (const Place& place : places) sorted[starts[digit(place)]++] = place;
    places.swap(sorted);
  }
}

void QORBoxTree::AddLevels(std::vector<Box> leaves) {
  _levels.push_back(std::move(leaves));
  while (_levels.back().size() > NodeSize) {
    const std::vector<Box>& below = _levels.back();
    std::vector<Box> level((below.size() + NodeSize - 1) / NodeSize);
    for (size_t i = 0; i < below.size(); ++i) level[i / NodeSize].Add(below[i]);
    _levels.push_back(std::move(level));
  }
}
