#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "geometry/QORBoxTree.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizArrays.h"

// Tells picks which triangles of a large face may lie in some place. It is made when a face is picked again,
// a large one beside the picks, after some more. All who look at the face share it, on any thread, and it
// ends when the face or its vertices change.
class QOR_EXPORT QORVizFaceTree {
 public:
  using View = QORViz3DFaceView;

  // Whoever begins to pick tells.
  static void BeginPick();
  // Of smaller faces, all triangles are looked at as quickly.
  static bool IsWorthwhile(const View& face);
  // Null for such faces, until the tree is made, and while the vertices are being edited.
  static std::shared_ptr<const QORVizFaceTree> Find(const View& face, const QORVizVertexBuffer& buffer);
  // Whoever changes one of these, or frees it, tells.
  static void Forget(const QORViz3DFace& face);
  static void Forget(const QORVizVertexBuffer& buffer);

  QORVizFaceTree(const View& face, const QORVizVertexBuffer& buffer);

  // Triangles are numbered by where the last of their indices lies, among those of all sections.
  const QORBoxTree& GetBoxes() const { return *_boxes; }
  // Of numbers in rising order, those of a section.
  std::span<const unsigned> Select(std::span<const unsigned> numbers, View::Section section) const;
  struct Triangle {
    View::Section section;
    unsigned element;      // the number of the triangle, the strip or the fan in its section
    unsigned first, last;  // index of the element, and of the triangle, in their section
  };
  Triangle Locate(unsigned number) const {
    return number < _sectionStarts[View::Strips] ? Triangle{View::Triangles, number / 3, number - 2, number}
                                                 : LocateInRun(number);
  }
  // Where the corners lie among the floats of the vertices. All triangles of a strip turn the same way.
  std::array<size_t, 3> GetCorners(const View& face, unsigned number) const {
    const auto [section, _, first, last] = Locate(number);
    const auto at = [&, section = section](unsigned i) {
      return QORVizIndices::Get(face.indices[section], face.indexType, i) * size_t{face.packed ? 3u : 1u};
    };
    const unsigned odd = section == View::Strips ? (last - first) % 2 : 0;
    return {at(section == View::Fans ? first : last - 2 + odd), at(last - 1 - odd), at(last)};
  }

 private:
  // None when a triangle has a corner that is missing or not finite.
  std::optional<QORBoxTree::Boxes> ReadBoxes(const View& face, const QORVizVertexBuffer& buffer) const;
  Triangle LocateInRun(unsigned number) const;

  const float* const _vertices;
  unsigned _sectionStarts[4];        // and the end
  std::vector<unsigned> _runStarts;  // of the strips, then of the fans
  unsigned _stripCount;
  std::optional<QORBoxTree> _boxes;
};
