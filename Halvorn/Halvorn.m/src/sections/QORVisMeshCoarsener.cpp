#include "sections/QORVisMeshCoarsener.h"

#include <optional>
#include <span>

#include "Math/QORTolerance.h"

namespace {

using Cell = QORVisTetrahedron;
using Vertex = QORVisPolyhedronVertex;
using Cells = std::vector<Cell*>;

using Border = std::vector<const Vertex*>;

// The far ends of those edges at the vertex where the faces on this wall end.
Border FindBorder(const Vertex* vertex, const Cells& around, QORVisSectionId wall) {
  Border ends;
  for (const Cell* const cell : around) {
    for (int face = 0; face < 4; ++face) {
      const Cell::Face corners = cell->GetFace(face);
      if (cell->GetVertices()[face] == vertex ||
          std::less<const Cell*>()(cell, cell->GetAdjacentTetrahedronFromFace(face)) ||
          !std::ranges::all_of(corners, [&](const Vertex* corner) { return corner->IsInsideSection(wall); }))
        continue;
      for (const Vertex* const corner : corners)
        if (corner != vertex && std::erase(ends, corner) == 0) ends.push_back(corner);
    }
  }
  return ends;
}

bool LiesBetween(const Vertex* vertex, const Vertex* a, const Vertex* b) {
  const QORMathVector toA = a->GetVertex() - vertex->GetVertex(), toB = b->GetVertex() - vertex->GetVertex();
  return toA * toB < 0 && (toA ^ toB).Norm() <= QORGetDefaultTolerance().GetEpsilon() * (toA - toB).Norm();
}

// Of the walls that end at the vertex. It may slide only to what all of them have, so that the walls keep
// their shape; an empty one, where a wall has a corner, keeps it in its place.
std::vector<Border> FindBorders(const Vertex* vertex, const Cells& around) {
  std::vector<Border> borders;
  for (const QORVisSectionId wall : vertex->GetSections()) {
    Border border = FindBorder(vertex, around, wall);
    if (border.empty()) continue;
    if (border.size() != 2 || !LiesBetween(vertex, border[0], border[1])) return {{}};
    borders.push_back(std::move(border));
  }
  return borders;
}

// 0 where rounding may have decided its sign. An error in a corner counts by the area opposite, so one short
// edge leaves the volume as unsure as the long ones make it.
double HeightOver(const Vertex* a, const Vertex* b, const Vertex* c, const Vertex* top,
                  const QORMathPoint& middle) {
  constexpr double Rounding = 1e-16;
  const QORMathPoint& origin = a->GetVertex();
  const QORMathVector u = b->GetVertex() - origin, v = c->GetVertex() - origin, w = top->GetVertex() - origin;
  const double volume = (u ^ v) * w, areas = (u ^ v).Norm() + (v ^ w).Norm() + (w ^ u).Norm();
  const double reach = (origin - middle).Norm() + std::max({u.Norm(), v.Norm(), w.Norm()});
  const bool isSure = std::abs(volume) > Rounding * (areas * reach + u.Norm() * v.Norm() * w.Norm());
  return isSure ? volume / (u ^ v).Norm() : 0;
}

// Whether none of the cells that remain turns over or becomes flat, and none that goes leaves a notch.
bool KeepsCells(const Vertex* vertex, const Vertex* target, const Cells& around, const QORMathPoint& middle) {
  return std::ranges::all_of(around, [&](const Cell* cell) {
    if (cell->IsAdjacentToVertex(target))
      return cell->GetAdjacentTetrahedronFromOppositeVertex(vertex) ||
             cell->GetAdjacentTetrahedronFromOppositeVertex(target);
    const auto [a, b, c] = cell->GetFace(cell->IndexOf(vertex));
    const double before = HeightOver(a, b, c, vertex, middle), after = HeightOver(a, b, c, target, middle);
    return before * after > 0 && std::abs(after) >= std::min(std::abs(before) / 2, Vertex::OnPlaneDistance);
  });
}

// Whether only the cells between them join what lies around both. Where rounding has folded narrow cells over
// one another they may meet elsewhere, too, and more than two cells would come to share a face.
bool MeetOnlyAtEdge(const Vertex* vertex, const Vertex* target, const Cells& around) {
  std::vector<const Vertex*> beside;
  Cell* between = nullptr;
  for (Cell* const cell : around) {
    if (cell->IsAdjacentToVertex(target)) between = cell;
    for (const Vertex* const other : cell->GetFace(cell->IndexOf(vertex)))
      if (other != target && !std::ranges::count(beside, other)) beside.push_back(other);
  }
  const auto meetElsewhere = [&](const Vertex* a, const Vertex* b) {
    bool isBeside = false;
    for (const Cell* const cell : around) {
      if (!cell->IsAdjacentToEdge(a, b)) continue;
      if (cell->IsAdjacentToVertex(target)) return false;
      isBeside = true;
    }
    return isBeside;
  };
  for (const Cell* const cell : between->GetCellsAround(target)) {
    if (cell->IsAdjacentToVertex(vertex)) continue;
    Cell::Face common = cell->GetFace(cell->IndexOf(target));
    const auto end = std::partition(common.begin(), common.end(), [&](const Vertex* other) {
      return std::ranges::count(beside, other) > 0;
    });
    for (auto a = common.begin(); a != end; ++a)
      for (auto b = common.begin(); b <= a; ++b)
        if (meetElsewhere(*a, *b)) return false;
  }
  return true;
}

}  // namespace

void QORVisMeshCoarsener::Examine(Cell& cell) {
  for (const Vertex* const vertex : std::span(cell.GetVertices(), 4))
    if (_cellOfQueued.insert_or_assign(vertex, &cell).second) _queue.push_back(vertex);
}

void QORVisMeshCoarsener::Run() {
  for (; !_queue.empty(); _queue.pop_front()) {
    const Vertex* const vertex = _queue.front();
    const Cells around = _cellOfQueued.extract(vertex).mapped()->GetCellsAround(vertex);
    if (Vertex* const target = FindTarget(vertex, around)) CollapseEdge(target, vertex, around);
  }
}

// The nearest one that it can join. Of two that nearly meet, that with more walls stays.
QORVisPolyhedronVertex* QORVisMeshCoarsener::FindTarget(const Vertex* vertex, const Cells& around) const {
  const auto hasAllWalls = [&](const Vertex* other) {
    return std::ranges::all_of(vertex->GetSections(),
                               [&](QORVisSectionId wall) { return other->IsInsideSection(wall); });
  };
  std::vector<std::pair<double, Vertex*>> targets;
  for (const Cell* const cell : around) {
    for (Vertex* const other : cell->GetFace(cell->IndexOf(vertex))) {
      if (other->GetGeomAndSectionNumCount() < vertex->GetGeomAndSectionNumCount()) continue;
      const double distance = other->GetVertex().DistanceTo(vertex->GetVertex());
      if (distance < Vertex::OnPlaneDistance || hasAllWalls(other)) targets.emplace_back(distance, other);
    }
  }
  std::ranges::stable_sort(targets, {}, &std::pair<double, Vertex*>::first);
  std::optional<std::vector<Border>> borders;
  const auto keepsWalls = [&](const Vertex* target) {
    if (!borders) borders = FindBorders(vertex, around);
    return std::ranges::all_of(*borders,
                               [&](const Border& border) { return std::ranges::count(border, target) > 0; });
  };
  for (size_t i = 0; i < targets.size(); ++i) {
    const auto [distance, target] = targets[i];
    // Each comes once for every cell that has it.
    bool isTried = false;
    for (size_t k = i; !isTried && k-- > 0 && targets[k].first == distance;)
      isTried = targets[k].second == target;
    if (!isTried && (distance < Vertex::OnPlaneDistance || keepsWalls(target)) &&
        KeepsCells(vertex, target, around, _middle) && MeetOnlyAtEdge(vertex, target, around))
      return target;
  }
  return nullptr;
}

void QORVisMeshCoarsener::CollapseEdge(Vertex* kept, const Vertex* merged, const Cells& around) {
  const QORHolder<const Vertex> alive = QORHold(merged);
  kept->AddGeomAndSectionNum(merged);
  Cells changed;
  for (Cell* const cell : around) {
    if (!cell->IsAdjacentToVertex(kept)) {
      cell->ReplacePoint(merged, kept);
      changed.push_back(cell);
      continue;
    }
    Cell* const inner = cell->GetAdjacentTetrahedronFromOppositeVertex(kept);
    Cell* const outer = cell->GetAdjacentTetrahedronFromOppositeVertex(merged);
    if (inner) inner->ReplaceAdjacentTetrahedron(cell, outer);
    if (outer) outer->ReplaceAdjacentTetrahedron(cell, inner);
    if (outer) changed.push_back(outer);
    cell->SetInvalidAndRemoved();
  }
  // A vertex that was in the way may be free now.
  for (Cell* const cell : changed) Examine(*cell);
}
