#pragma once

#include <deque>
#include <unordered_map>

#include "sections/QORVisTetrahedron.h"

// Takes vertices out of a section mesh by collapsing their edges: those that no wall needs, and those that
// nearly meet another. Without it every cut would multiply the cells. Cells that vanish are marked as
// removed; they must live until the run has ended.
class QORVisMeshCoarsener {
 public:
  // Rounding grows with the distance from the middle of the mesh.
  explicit QORVisMeshCoarsener(const QORMathPoint& middle) : _middle(middle) {}

  void Examine(QORVisTetrahedron& cell);
  void Run();

 private:
  using Vertex = QORVisPolyhedronVertex;
  using Cells = std::vector<QORVisTetrahedron*>;

  Vertex* FindTarget(const Vertex* vertex, const Cells& around) const;
  void CollapseEdge(Vertex* kept, const Vertex* merged, const Cells& around);

  const QORMathPoint _middle;
  std::deque<const Vertex*> _queue;
  std::unordered_map<const Vertex*, QORVisTetrahedron*> _cellOfQueued;
};
