#include "geometry/QORBoxTree.h"

#include <array>
#include <bit>
#include <numeric>

#include "geometry/MortonKey.h"

namespace {

constexpr unsigned KeyDepth = 10, KeyBits = 3 * KeyDepth;

}  // namespace

void QORBoxTree::Build(const std::vector<Box>& boxes) {
  if (boxes.empty()) return;
  for (const Box& box : boxes) _bounds.Add(box);
  std::vector<Place> places(boxes.size());
  for (unsigned i = 0; i < places.size(); ++i) places[i] = {GetKey(boxes[i], _bounds), i};
  Sort(places);
  std::vector<Middle> middles(places.size());
  for (size_t i = 0; i < places.size(); ++i) {
    const auto& [low, high] = boxes[places[i].item].limits;
    middles[i].item = places[i].item;
    for (int axis = 0; axis < 3; ++axis) middles[i].at[axis] = low[axis] / 2 + high[axis] / 2;
  }
  places = {};
  // Keys put neighbours together quickly, but leave boxes that overlap. Most boxes are low ones, which are
  // worth more care.
  constexpr size_t SplitSize = LeafSize * Node::Size * Node::Size * Node::Size;
  for (size_t first = 0; first < middles.size(); first += SplitSize)
    Split(std::span(middles).subspan(first, std::min(SplitSize, middles.size() - first)));

  std::vector<Box> leaves((middles.size() + LeafSize - 1) / LeafSize);
  std::vector<unsigned> items(middles.size());
  for (size_t i = 0; i < middles.size(); ++i) {
    items[i] = _items[middles[i].item];
    leaves[i / LeafSize].Add(boxes[middles[i].item]);
  }
  _items = std::move(items);
  AddLevels(std::move(leaves));
}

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

// In halves, across the longest side, where boxes of the tree will end.
void QORBoxTree::Split(std::span<Middle> middles) {
  if (middles.size() <= LeafSize) return;
  Box bounds;
  for (const Middle& middle : middles) bounds.Add(middle.at);
  const auto getLength = [&](int axis) { return bounds.limits[1][axis] - bounds.limits[0][axis]; };
  const int axis = std::max({0, 1, 2}, [&](int a, int b) { return getLength(a) < getLength(b); });
  const size_t half = std::bit_ceil(middles.size()) / 2;
  std::nth_element(middles.begin(), middles.begin() + static_cast<ptrdiff_t>(half), middles.end(),
                   [axis](const Middle& a, const Middle& b) { return a.at[axis] < b.at[axis]; });
  Split(middles.first(half));
  Split(middles.subspan(half));
}

void QORBoxTree::AddLevels(std::vector<Box> boxes) {
  for (;;) {
    std::vector<Node> nodes((boxes.size() + Node::Size - 1) / Node::Size);
    std::vector<Box> above(nodes.size());
    for (unsigned i = 0; i < nodes.size() * Node::Size; ++i) {
      const Box box = i < boxes.size() ? boxes[i] : Box();
      nodes[i / Node::Size].Set(i % Node::Size, box);
      if (i < boxes.size()) above[i / Node::Size].Add(box);
    }
    _levels.push_back(std::move(nodes));
    _counts.push_back(boxes.size());
    if (above.size() == 1) return;
    boxes = std::move(above);
  }
}
