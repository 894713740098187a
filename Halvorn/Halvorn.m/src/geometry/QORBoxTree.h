#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "System/QORExport.h"

// A bounding volume hierarchy ("BVH"): tells which of many items may lie in some place, without looking at
// them all. It holds boxes around a few neighbours each, boxes around these boxes, and so on: 11 bytes an
// item, or 31 where each has a box of its own. Items are told by numbers.
class QOR_EXPORT QORBoxTree {
 public:
  struct Box {
    void Add(const float* point) {
      for (int axis = 0; axis < 3; ++axis) {
        limits[0][axis] = std::min(limits[0][axis], point[axis]);
        limits[1][axis] = std::max(limits[1][axis], point[axis]);
      }
    }
    void Add(const Box& box) {
      Add(box.limits[0]);
      Add(box.limits[1]);
    }

    static constexpr float Far = std::numeric_limits<float>::max();
    float limits[2][3] = {{Far, Far, Far}, {-Far, -Far, -Far}};  // the lowest corner and the highest one
  };

  // Eight boxes side by side, so that a processor can look at several of them at once.
  struct Node {
    static constexpr unsigned Size = 8, Lanes = 4;
    using Floats [[gnu::vector_size(sizeof(float) * Lanes)]] = float;

    Box Get(unsigned i) const {
      Box box;
      for (int side = 0; side < 2; ++side)
        for (int axis = 0; axis < 3; ++axis)
          box.limits[side][axis] = limits[side][axis][i / Lanes][i % Lanes];
      return box;
    }
    void Set(unsigned i, const Box& box) {
      for (int side = 0; side < 2; ++side)
        for (int axis = 0; axis < 3; ++axis)
          limits[side][axis][i / Lanes][i % Lanes] = box.limits[side][axis];
    }

    Floats limits[2][3][Size / Lanes];
  };

  // What a tree is made of: with these, nobody needs to look at the items again.
  class Boxes {
   public:
    // `getBox` answers the finite box of an item, on any processor.
    template <class GetBox>
    Boxes(std::vector<unsigned> items, GetBox getBox)
        : _items(std::move(items)), _boxes(std::make_unique_for_overwrite<Box[]>(_items.size())) {
      ForBlocks(_items.size(), OnAllProcessors, [&](size_t first, size_t last) {
        for (size_t i = first; i < last; ++i) _boxes[i] = getBox(_items[i]);
      });
    }

   private:
    friend class QORBoxTree;

    std::vector<unsigned> _items;
    std::unique_ptr<Box[]> _boxes;
  };

  enum Work { OnAllProcessors, OnThisThread };
  explicit QORBoxTree(Boxes boxes, Work work = OnAllProcessors, unsigned leafSize = 4);
  // Such items cost more than a look at their box.
  template <class GetBox>
  QORBoxTree(std::vector<unsigned> items, GetBox getBox)
      : QORBoxTree(Boxes(std::move(items), std::move(getBox)), OnAllProcessors, 1) {}

  // Around everything.
  Box GetBounds() const { return _bounds; }
  // Appends the numbers of all items in boxes that pass, in rising order. A box that doesn't pass is asked
  // for once, with all that lies in it.
  void Find(auto&& passes, std::vector<unsigned>& found) const {
    const auto getPassing = [&](const Node& node, unsigned count) {
      unsigned passing = 0;
      for (unsigned i = 0; i < count; ++i) passing |= unsigned{passes(node.Get(i))} << i;
      return passing;
    };
    Find(
        getPassing, [](unsigned) { return true; }, found);
  }
  // The same for those who look at a whole node, and answer a bit for each of its first boxes that passes. Of
  // the items there, only those count that are wanted.
  void Find(auto&& getPassing, auto&& isWanted, std::vector<unsigned>& found) const {
    const size_t first = found.size();
    if (!_items.empty()) Visit(getPassing, isWanted, _levels.size() - 1, 0, found);
    std::sort(found.begin() + static_cast<ptrdiff_t>(first), found.end());
  }

 private:
  struct Middle {
    float at[3];
    unsigned place;  // of the item among those given
  };

  // Calls `task` for ranges below `count`, on all processors only where that pays.
  static void ForBlocks(size_t count, Work work, const std::function<void(size_t first, size_t last)>& task);
  void Split(std::span<Middle> middles, Work work) const;
  // Puts so many in front of all others.
  static void BringLowest(std::span<Middle> middles, size_t count, int axis);
  void AddLevels(std::vector<Box> boxes, Work work);

  void Visit(auto& getPassing, auto& isWanted, size_t level, size_t node,
             std::vector<unsigned>& found) const {
    const size_t first = node * Node::Size;
    const auto count = static_cast<unsigned>(std::min<size_t>(_counts[level] - first, Node::Size));
    for (unsigned passing = getPassing(_levels[level][node], count); passing; passing &= passing - 1) {
      const size_t box = first + static_cast<unsigned>(__builtin_ctz(passing));
      if (level != 0) {
        Visit(getPassing, isWanted, level - 1, box, found);
        continue;
      }
      const size_t end = std::min((box + 1) * _leafSize, _items.size());
      for (size_t i = box * _leafSize; i < end; ++i)
        if (isWanted(_items[i])) found.push_back(_items[i]);
    }
  }

  unsigned _leafSize;
  std::vector<unsigned> _items;
  Box _bounds;
  std::vector<std::vector<Node>> _levels;  // the first ones hold the items, the last one is the root
  std::vector<size_t> _counts;             // of the boxes in each level
};
