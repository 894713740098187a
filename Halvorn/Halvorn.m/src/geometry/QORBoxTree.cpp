#include "geometry/QORBoxTree.h"

#include <array>
#include <bit>
#include <mutex>

#include "threading/QORParallelFor.h"

QORBoxTree::QORBoxTree(Boxes boxes, Work work, unsigned leafSize)
    : _leafSize(leafSize), _items(std::move(boxes._items)) {
  if (_items.empty()) return;
  const auto middles = std::make_unique_for_overwrite<Middle[]>(_items.size());
  std::mutex mutex;
  ForBlocks(_items.size(), work, [&](size_t first, size_t last) {
    Box bounds;
    for (size_t i = first; i < last; ++i) {
      const Box& box = boxes._boxes[i];
      middles[i].place = static_cast<unsigned>(i);
      for (int axis = 0; axis < 3; ++axis)
        middles[i].at[axis] = box.limits[0][axis] / 2 + box.limits[1][axis] / 2;
      bounds.Add(box);
    }
    const std::lock_guard guard(mutex);
    _bounds.Add(bounds);
  });
  Split({middles.get(), _items.size()}, work);
  const std::vector<unsigned> items = _items;
  std::vector<Box> leaves((_items.size() + _leafSize - 1) / _leafSize);
  ForBlocks(_items.size(), work, [&](size_t first, size_t last) {
    for (size_t i = first; i < last; ++i) {
      _items[i] = items[middles[i].place];
      leaves[i / _leafSize].Add(boxes._boxes[middles[i].place]);
    }
  });
  AddLevels(std::move(leaves), work);
}

void QORBoxTree::ForBlocks(size_t count, Work work, const std::function<void(size_t, size_t)>& task) {
  constexpr size_t Block = 1 << 14;  // whole leaves and nodes
  if (count <= Block || work == OnThisThread) return task(0, count);
  QORParallelFor((count + Block - 1) / Block,
                 [&](size_t i) { task(i * Block, std::min((i + 1) * Block, count)); });
}

// In halves, across the longest side, where boxes of the tree will end.
void QORBoxTree::Split(std::span<Middle> middles, Work work) const {
  if (middles.size() <= _leafSize) return;
  Box bounds;
  for (const Middle& middle : middles) bounds.Add(middle.at);
  const auto getLength = [&](int axis) { return bounds.limits[1][axis] - bounds.limits[0][axis]; };
  const int axis = std::max({0, 1, 2}, [&](int a, int b) { return getLength(a) < getLength(b); });
  const size_t half = std::bit_ceil(middles.size()) / 2;
  BringLowest(middles, half, axis);
  const std::span<Middle> halves[] = {middles.first(half), middles.subspan(half)};
  constexpr size_t Worthwhile = 1 << 14;
  if (middles.size() >= Worthwhile && work == OnAllProcessors)
    QORParallelFor(2, [&](size_t i) { Split(halves[i], OnAllProcessors); });
  else
    for (const std::span<Middle> part : halves) Split(part, work);
}

// As std::nth_element does, but without a branch for each comparison: a processor guesses half of them wrong,
// and somebody waits for the pick.
void QORBoxTree::BringLowest(std::span<Middle> middles, size_t count, int axis) {
  const auto part = [&](auto isLow) {
    size_t low = 0;
    for (Middle& middle : middles) {
      const bool moves = isLow(middle.at[axis]);
      std::swap(middle, middles[low]);
      low += moves;
    }
    return low;
  };
  constexpr size_t Few = 32;
  while (middles.size() > Few) {
    std::array<float, 7> samples;
    for (size_t i = 0; i < samples.size(); ++i)
      samples[i] = middles[(2 * i + 1) * middles.size() / (2 * samples.size())].at[axis];
    std::ranges::sort(samples);
    const float border = samples[count * samples.size() / middles.size()];
    size_t low = part([border](float at) { return at < border; });
    if (low == 0) {
      low = part([border](float at) { return at <= border; });
      if (count < low) return;  // all of these are equal
    }
    if (count == low) return;
    if (count < low) {
      middles = middles.first(low);
    } else {
      middles = middles.subspan(low);
      count -= low;
    }
  }
  std::ranges::nth_element(middles, middles.begin() + static_cast<ptrdiff_t>(count), {},
                           [axis](const Middle& middle) { return middle.at[axis]; });
}

void QORBoxTree::AddLevels(std::vector<Box> boxes, Work work) {
  for (;;) {
    std::vector<Node> nodes((boxes.size() + Node::Size - 1) / Node::Size);
    std::vector<Box> above(nodes.size());
    ForBlocks(nodes.size() * Node::Size, work, [&](size_t first, size_t last) {
      for (size_t i = first; i < last; ++i) {
        const Box box = i < boxes.size() ? boxes[i] : Box();
        nodes[i / Node::Size].Set(static_cast<unsigned>(i % Node::Size), box);
        if (i < boxes.size()) above[i / Node::Size].Add(box);
      }
    });
    _levels.push_back(std::move(nodes));
    _counts.push_back(boxes.size());
    if (above.size() == 1) return;
    boxes = std::move(above);
  }
}
