/*
 * Answers picks with box trees over the triangles of large faces, which all threads share through
 * one cache. Find looks a tree up by the address of an index array and has it made from the boxes
 * that ReadBoxes gathers; Select and Locate lead from triangle numbers back to the sections of the
 * face. Since addresses are the keys, Forget has to be called before an array is changed or freed.
 */
#include "mesh/QORVizFaceTree.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <utility>

#include "mesh/QORPickTrees.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBuffer.h"

namespace {

using View = QORViz3DFaceView;

// The arrays of a face stay where they are until it changes.
const void* GetOwner(const View& face) {
  for (const void* const indices : face.indices)
    if (indices) return indices;
  return nullptr;
}

constinit QORPickTrees<QORVizFaceTree> trees;

}  // namespace

bool QORVizFaceTree::IsWorthwhile(const View& face) {
  constexpr unsigned LeastIndices = 3 * 32;
  // Counts indices, not triangles: 31 triangles have 93, and a strip of 3 brings them to the 96
  // that are enough.
  size_t indices = size_t{3} * face.count[View::Triangles];
  for (const auto section : {View::Strips, View::Fans})
    for (unsigned i = 0; i < face.count[section] && indices < LeastIndices; ++i)
      indices += face.lengths[section][i];
  return indices >= LeastIndices;
}

void QORVizFaceTree::BeginPick() {
  QORPickNumber.fetch_add(1, std::memory_order_relaxed);
}

std::shared_ptr<const QORVizFaceTree> QORVizFaceTree::Find(const View& face,
                                                           const QORVizVertexBuffer& buffer) {
  if (!IsWorthwhile(face) || buffer.IsInEdition()) return nullptr;
  const void* const owner = GetOwner(face);
  // Face and buffer are read at once, in the outer function. The work it returns holds only the
  // tree and the boxes, and so doesn't depend on them when it runs later.
  auto tree = trees.Find(owner, face.GetIndexCount(), [&](auto& buffers) {
    buffers.push_back(&buffer);
    auto made = std::make_shared<QORVizFaceTree>(face, buffer);
    auto boxes = made->ReadBoxes(face, buffer);
    return [made, boxes = std::move(boxes)](QORBoxTree::Work work) mutable {
      // Moving the boxes out leaves the optional engaged, so the next line still tells whether
      // there were any.
      if (boxes) made->_boxes.emplace(*std::move(boxes), work);
      return boxes ? made : nullptr;
    };
  });
  // The key covers only the indices, so the vertices have to be compared, too.
  if (!tree || tree->_vertices == buffer.GetVerticesReadOnly()) return tree;
  trees.Forget(owner);  // it lies over other vertices now
  return nullptr;
}

void QORVizFaceTree::Forget(const QORViz3DFace& face) {
  View view;
  if (!trees.IsEmpty() && face.GetView(view)) trees.Forget(GetOwner(view));
}

void QORVizFaceTree::Forget(const QORVizVertexBuffer& buffer) {
  trees.Forget(buffer);
}

QORVizFaceTree::QORVizFaceTree(const View& face, const QORVizVertexBuffer& buffer)
    : _vertices(buffer.GetVerticesReadOnly()), _stripCount(face.count[View::Strips]) {
  // Sections lie one after the other: 2 triangles, a strip of 4 and a fan of 5 indices give the
  // starts 0, 6 and 10 and the end 15, with runs at 6 and 10.
  unsigned place = 3 * face.count[View::Triangles];
  _sectionStarts[View::Triangles] = 0;
  for (const auto section : {View::Strips, View::Fans}) {
    _sectionStarts[section] = place;
    for (unsigned i = 0; i < face.count[section]; place += face.lengths[section][i++])
      _runStarts.push_back(place);
  }
  _sectionStarts[View::Fans + 1] = place;
  _runStarts.shrink_to_fit();
}

std::optional<QORBoxTree::Boxes> QORVizFaceTree::ReadBoxes(const View& face,
                                                           const QORVizVertexBuffer& buffer) const {
  std::vector<unsigned> triangles;
  triangles.reserve(face.count[View::Triangles]);
  for (unsigned i = 0; i < face.count[View::Triangles]; ++i) triangles.push_back(3 * i + 2);
  for (unsigned run = 0; run < _runStarts.size(); ++run) {
    const unsigned length =
        run < _stripCount ? face.lengths[View::Strips][run] : face.lengths[View::Fans][run - _stripCount];
    // A run has a triangle from its third index on: the strip of 4 at 6 gives 8 and 9, and runs of
    // fewer than 3 give none.
    for (unsigned k = 2; k < length; ++k) triangles.push_back(_runStarts[run] + k);
  }
  triangles.shrink_to_fit();

  const size_t floats = size_t{3} * buffer.GetNumberOfVertices();
  const auto isFit = [&](size_t corner) {
    // Corners count floats, so one that fits is a multiple of 3 with all three coordinates before
    // the end.
    return corner % 3 == 0 && corner < floats &&
           std::all_of(_vertices + corner, _vertices + corner + 3, [](float x) { return std::isfinite(x); });
  };
  // Atomic, so that boxes can be read on several threads. One bad corner is enough to give up the
  // tree.
  std::atomic<bool> isWhole = true;
  QORBoxTree::Boxes boxes(std::move(triangles), [&](unsigned number) {
    QORBoxTree::Box box;
    for (const size_t corner : GetCorners(face, number)) {
      if (isFit(corner))
        box.Add(_vertices + corner);
      else
        isWhole.store(false, std::memory_order_relaxed);
    }
    return box;
  });
  return isWhole ? std::optional(std::move(boxes)) : std::nullopt;
}

std::span<const unsigned> QORVizFaceTree::Select(std::span<const unsigned> numbers,
                                                 View::Section section) const {
  // The end is the start of the next section: of 2, 5, 8, 9 and 12, with strips from 6 to 10, it
  // gives 8 and 9. The result points into the numbers of the caller.
  return {std::ranges::lower_bound(numbers, _sectionStarts[section]),
          std::ranges::lower_bound(numbers, _sectionStarts[section + 1])};
}

QORVizFaceTree::Triangle QORVizFaceTree::LocateInRun(unsigned number) const {
  // The number must not lie before the first run, which Locate sees to. With runs at 6 and 10, 9
  // is in run 0, the strip, with first 0 and last 3. Empty runs share their start with the next,
  // and upper_bound passes them.
  const auto next = std::ranges::upper_bound(_runStarts, number);
  const auto run = static_cast<unsigned>(next - _runStarts.begin()) - 1;
  const bool isStrip = run < _stripCount;
  const View::Section section = isStrip ? View::Strips : View::Fans;
  const unsigned start = _sectionStarts[section];
  return {section, isStrip ? run : run - _stripCount, *(next - 1) - start, number - start};
}
