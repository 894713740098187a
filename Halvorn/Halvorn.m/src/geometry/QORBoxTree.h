#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

#include "System/QORExport.h"

// Tells which of many items may lie in some place, without looking at them all. It holds boxes around a few
// neighbours each, boxes around these boxes, and so on: 11 bytes an item. Items are told by numbers.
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

  // `getBox` answers the finite box of an item.
  template <class GetBox>
  QORBoxTree(std::vector<unsigned> items, GetBox getBox) : _items(std::move(items)) {
    Box all;
    for (const unsigned item : _items) all.Add(getBox(item));
    std::vector<Place> places(_items.size());
    std::ranges::transform(_items, places.begin(), [&](unsigned item) {
      return Place{GetKey(getBox(item), all), item};
    });
    Sort(places);
    std::vector<Box> leaves((_items.size() + LeafSize - 1) / LeafSize);
    for (size_t i = 0; i < _items.size(); ++i) {
      _items[i] = places[i].item;
      leaves[i / LeafSize].Add(getBox(_items[i]));
    }
    AddLevels(std::move(leaves));
  }

  // Around everything.
  Box GetBounds() const {
    Box bounds;
    for (const Box& box : _levels.back()) bounds.Add(box);
    return bounds;
  }
  // Appends the numbers of all items in boxes that pass, in rising order. A box that doesn't pass is asked
  // for once, with all that lies in it.
  void Find(auto&& passes, std::vector<unsigned>& found) const {
    const size_t first = found.size();
    Visit(passes, _levels.size() - 1, 0, _levels.back().size(), found);
    std::sort(found.begin() + static_cast<ptrdiff_t>(first), found.end());
  }

 private:
  static constexpr unsigned LeafSize = 4, NodeSize = 8;
  struct Place {
    uint32_t key;
    unsigned item;
  };

  // Neighbours have similar keys.
  static uint32_t GetKey(const Box& box, const Box& all);
  static void Sort(std::vector<Place>& places);
  void AddLevels(std::vector<Box> leaves);

  void Visit(auto& passes, size_t level, size_t first, size_t last, std::vector<unsigned>& found) const {
    for (size_t i = first; i < last; ++i) {
      if (!passes(_levels[level][i])) continue;
      if (level != 0) {
        Visit(passes, level - 1, i * NodeSize, std::min((i + 1) * NodeSize, _levels[level - 1].size()),
              found);
        continue;
      }
      const size_t end = std::min((i + 1) * LeafSize, _items.size());
      found.insert(found.end(), _items.begin() + static_cast<ptrdiff_t>(i * LeafSize),
                   _items.begin() + static_cast<ptrdiff_t>(end));
    }
  }

  std::vector<unsigned> _items;
  std::vector<std::vector<Box>> _levels;  // the first ones hold the items
};
