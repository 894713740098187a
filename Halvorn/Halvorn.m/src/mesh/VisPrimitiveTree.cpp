/*
 * Makes box trees around the triangles and line segments of a primitive's large index sets and
 * decides whether a kept tree still fits. Find first adds up the indices of these sets, so a
 * primitive without a large one costs no tree. For others it gives the shared `trees` a recipe in
 * two stages: the first reads the primitive into boxes, the second builds the trees from those
 * boxes alone. Each tree remembers the state of the buffers from its construction, and Find hands
 * it out only while that state is unchanged.
 */
#include "mesh/VisPrimitiveTree.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numeric>

#include "mesh/QORPickTrees.h"
#include "primitives/VisBufferRuns.h"
#include "primitives/VisPrimitive.h"
#include "textures/l_VisRawBuffer.h"

namespace {

constinit QORPickTrees<VisPrimitiveTree> trees;

// Of those that stand alone in their set; 0 for others.
unsigned CountCorners(unsigned drawType) {
  // Other kinds of drawing answer 0 and are passed over by ForEachLargeSet, so ReadBoxes never
  // divides by 0.
  return drawType == VisDrawType_Triangles ? 3 : drawType == VisDrawType_Lines ? 2 : 0;
}

bool ReadPositions(const VisPrimitive& primitive, VisComponentRun& positions) {
  VisVerticesDescription* description = nullptr;
  if (FAILED(primitive.GetVerticesDescription(description))) return false;
  const QORHolder<VisVerticesDescription> hold(description);
  // ReadBoxes takes floats on the axes 0 to 2 without a further check, so other layouts must fail
  // here.
  return positions.Read(*description, VisVertexComponent_Position) && positions.kind == VisDataType_Float &&
         positions.dimension == 3;
}

// Calls `f` with the number and the indices of each set that may have a tree.
void ForEachLargeSet(const VisPrimitive& primitive, unsigned vertexCount, auto f) {
  // That is 1024 triangles or 1536 segments.
  constexpr unsigned LeastIndices = 3 * 1024;
  VisForEachIndexSet(primitive, [&](unsigned i, VisIndicesDescription* description, unsigned drawType) {
    VisIndexRun indices;
    // The kind is tested first, so the indices of strips and points aren't even read.
    if (CountCorners(drawType) != 0 && indices.Read(description, vertexCount) &&
        indices.count >= LeastIndices)
      f(i, indices, CountCorners(drawType));
    return true;
  });
}

}  // namespace

std::shared_ptr<const VisPrimitiveTree> VisPrimitiveTree::Find(const VisPrimitive& primitive) {
  VisComponentRun positions;
  if (!ReadPositions(primitive, positions)) return nullptr;
  unsigned indexCount = 0;
  ForEachLargeSet(primitive, positions.count,
                  [&](unsigned, const VisIndexRun& indices, unsigned) { indexCount += indices.count; });
  if (indexCount == 0) return nullptr;
  // The outer function runs with the primitive at hand. The inner one owns the boxes and the new
  // tree and doesn't touch the primitive.
  auto tree = trees.Find(&primitive, indexCount, [&](auto&) {
    const auto made = std::make_shared<VisPrimitiveTree>(primitive);
    return [made, read = made->ReadBoxes(primitive)](QORBoxTree::Work work) mutable {
      for (auto& [set, boxes] : read) made->_sets[set].emplace(std::move(boxes), work);
      return made;
    };
  });
  // A tree without content has no boxes. It answers null here but isn't forgotten, unlike one
  // whose buffers have changed, which makes room for a new one at a later call.
  if (!tree || (tree->_content && tree->_content == GetContent(primitive))) return tree;
  if (tree->_content) trees.Forget(&primitive);
  return nullptr;
}

void VisPrimitiveTree::Forget(const VisPrimitive& primitive) {
  trees.Forget(&primitive);
}

auto VisPrimitiveTree::GetContent(const VisPrimitive& primitive) -> std::optional<Content> {
  Content content;
  const auto add = [&content](const VisBufferRun& run) {
    if (!run.buffer) return true;
    const auto* const buffer = dynamic_cast<const l_VisRawBuffer*>(run.buffer.get());
    if (!buffer) return false;
    // Three numbers for each run: where it starts, the revision of its buffer and its length. So a
    // run that moves within an unchanged buffer counts as a change too.
    content.insert(content.end(), {reinterpret_cast<uintptr_t>(run.bytes), buffer->GetRevision(), run.count});
    return true;
  };
  VisComponentRun positions;
  bool isKnown = ReadPositions(primitive, positions) && add(positions);
  ForEachLargeSet(primitive, positions.count,
                  [&](unsigned, const VisIndexRun& indices, unsigned) { isKnown &= add(indices); });
  return isKnown ? std::optional(content) : std::nullopt;
}

// The content is taken before ReadBoxes reads the buffers. A write between the two then shows as a
// difference in Find, while the other order would hide it.
VisPrimitiveTree::VisPrimitiveTree(const VisPrimitive& primitive) : _content(GetContent(primitive)) {
  unsigned count = 0;
  primitive.GetNumberOfIndicesDescription(count);
  _sets.resize(count);
}

std::vector<std::pair<unsigned, QORBoxTree::Boxes>> VisPrimitiveTree::ReadBoxes(
    const VisPrimitive& primitive) const {
  std::vector<std::pair<unsigned, QORBoxTree::Boxes>> read;
  VisComponentRun positions;
  if (!_content || !ReadPositions(primitive, positions)) return read;
  ForEachLargeSet(primitive, positions.count,
                  [&](unsigned set, const VisIndexRun& indices, unsigned corners) {
                    // Elements are numbered from 0, and a remainder is dropped: 3074 indices of
                    // triangles give 1024 elements, and the last two indices belong to none.
                    std::vector<unsigned> elements(indices.count / corners);
                    std::iota(elements.begin(), elements.end(), 0);
                    // Atomic, so that the function for the boxes may run on several threads.
                    // Relaxed order is enough, as the flag guards no other data.
                    std::atomic<bool> isWhole = true;
                    QORBoxTree::Boxes boxes(std::move(elements), [&](unsigned element) {
                      QORBoxTree::Box box;
                      for (unsigned i = corners * element; i < corners * (element + 1); ++i) {
                        const unsigned vertex = indices[i];
                        float point[3] = {};
                        for (unsigned axis = 0; axis < 3 && vertex < positions.count; ++axis)
                          point[axis] = positions.Get<float>(vertex, axis);
                        // One coordinate that is infinite or NaN costs the whole set its tree, not
                        // just this element, since no box could enclose it.
                        if (!std::all_of(point, point + 3, [](float x) { return std::isfinite(x); }))
                          isWhole.store(false, std::memory_order_relaxed);
                        else
                          box.Add(point);
                      }
                      // Segments are shortened on their way through the tests, which rounds their ends.
                      for (int axis = 0; axis < 3; ++axis) {
                        // The margin grows with the coordinates: limits of -200 and 50 move
                        // outwards by about 0.0002 each. The larger magnitude counts for both
                        // sides.
                        const float margin =
                            1e-6f * std::max(std::abs(box.limits[0][axis]), std::abs(box.limits[1][axis]));
                        box.limits[0][axis] -= margin, box.limits[1][axis] += margin;
                      }
                      return box;
                    });
                    if (isWhole) read.emplace_back(set, std::move(boxes));
                  });
  return read;
}
