#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "geometry/QORBoxTree.h"

class VisPrimitive;

// As QORVizFaceTree, for the triangles and segments of a primitive of the render engine. It ends with the
// primitive, and when somebody writes into its buffers.
class VisPrimitiveTree {
 public:
  static std::shared_ptr<const VisPrimitiveTree> Find(const VisPrimitive& primitive);
  static void Forget(const VisPrimitive& primitive);

  explicit VisPrimitiveTree(const VisPrimitive& primitive);

  // Around the elements of an index set, from 0 on; null for a small one, and one of strips or points.
  const QORBoxTree* GetBoxes(unsigned indexSet) const {
    return indexSet < _sets.size() && _sets[indexSet] ? &*_sets[indexSet] : nullptr;
  }

 private:
  // The revisions of its buffers; none when one of them can't tell.
  using Content = std::vector<uint64_t>;
  static std::optional<Content> GetContent(const VisPrimitive& primitive);
  // Of the sets that get a tree, with their numbers.
  std::vector<std::pair<unsigned, QORBoxTree::Boxes>> ReadBoxes(const VisPrimitive& primitive) const;

  const std::optional<Content> _content;
  std::vector<std::optional<QORBoxTree>> _sets;
};
