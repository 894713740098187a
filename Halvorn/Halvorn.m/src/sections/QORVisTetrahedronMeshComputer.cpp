#include "sections/QORVisTetrahedronMeshComputer.h"

#include <bit>
#include <ranges>
#include <set>
#include <span>

#include "Math/QORMathPlane.h"
#include "System/QORReportSink.h"
#include "sections/QORVisColumnBuilder.h"
#include "sections/QORVisMeshCoarsener.h"
#include "sections/QORVisPentahedron.h"

namespace {

using Cell = QORVisTetrahedron;
using Vertex = QORVisPolyhedronVertex;

// Usual are 20 for each section, and a few more for each column.
constexpr int MaxCells = 100'000, FewestToDoubt = 10'000, CellsToDoubt = 50, CellsOfAColumn = 30;

// The children of a cut cell. Its vertices are ranked by their cut edges, the one with most first.
class Divider {
 public:
  explicit Divider(Cell& parent) : _parent(parent) {
    std::ranges::stable_sort(_ranks, std::greater(),
                             [&](int index) { return parent.CountEdgePointsAt(index); });
  }

  void CutOffCorner() {
    AddTetrahedron(At(0), Between(0, 1), Between(0, 2), Between(0, 3));
    AddPentahedron({Between(0, 1), Between(0, 2), Between(0, 3)}, {At(1), At(2), At(3)});
  }

  void BuildTwoPentahedra() {
    std::swap(_ranks[1], _ranks[!Between(0, 1) ? 1 : !Between(0, 2) ? 2 : 3]);  // the first two stay together
    AddPentahedron({At(0), Between(0, 2), Between(0, 3)}, {At(1), Between(1, 2), Between(1, 3)});
    AddPentahedron({At(2), Between(0, 2), Between(1, 2)}, {At(3), Between(0, 3), Between(1, 3)});
  }

  // A pyramid remains, whose base takes the diagonal that the neighbour has.
  void CutThroughCorner() {
    if (_parent.GetSubTetraForFace(Between(0, 1), Between(0, 2), At(2))) std::swap(_ranks[1], _ranks[2]);
    AddTetrahedron(At(3), Between(0, 1), Between(0, 2), At(0));
    AddTetrahedron(At(3), Between(0, 1), Between(0, 2), At(1));
    AddTetrahedron(At(3), At(2), Between(0, 2), At(1));
  }

  void CutThroughEdge() {
    for (const int end : {0, 1}) AddTetrahedron(At(2), At(3), Between(0, 1), At(end));
  }

 private:
  Vertex* At(int rank) const { return _parent.GetVertices()[_ranks[rank]]; }
  Vertex* Between(int a, int b) const { return _parent.GetEdgePoint(_ranks[a], _ranks[b]); }

  void AddTetrahedron(Vertex* a, Vertex* b, Vertex* c, Vertex* d) {
    _parent.SetNewSubdivision(QORHolder<Cell>(Cell::Create(a, b, c, d)).get());
  }
  void AddPentahedron(const QORVisPentahedron::Base& a, const QORVisPentahedron::Base& b) {
    const QORHolder<QORVisPentahedron> prism(QORVisPentahedron::Create(a, b));
    prism->DivideInTetrahedron(_parent);
    _parent.SetNewSubdivision(prism.get());
  }

  Cell& _parent;
  std::array<int, 4> _ranks{0, 1, 2, 3};
};

// False when the cut fails.
bool ApplySubdivision(Cell& parent, Cell::CutResult result) {
  if (result != Cell::Undecided) parent.SetTested();
  if (result == Cell::CornerCutOff) Divider(parent).CutOffCorner();
  if (result == Cell::EdgeCutOff) Divider(parent).BuildTwoPentahedra();
  if (result == Cell::ThroughCorner) Divider(parent).CutThroughCorner();
  if (result == Cell::ThroughEdge) Divider(parent).CutThroughEdge();
  if (result == Cell::InPlane) parent.SetInvalid();
  return result != Cell::CutFailed;
}

// Whether an edge that lies on the wall goes from one side of the plane to the other.
bool HasEdgeAcross(const Cell& cell, QORVisSectionId wall, const QORMathPlane& plane) {
  bool hasBefore = false, hasBehind = false;
  for (const Vertex* const vertex : std::span(cell.GetVertices(), 4))
    if (vertex->IsInsideSection(wall))
      (plane.GetNormal() * (vertex->GetVertex() - plane.GetOrigin()) > 0 ? hasBefore : hasBehind) = true;
  return hasBefore && hasBehind;
}

int CountSections(const QORVisClippingGeom* geom) {
  int count = 0;
  return SUCCEEDED(geom->GetSectionCount(count)) ? count : 0;
}

}  // namespace

HRESULT QORVisTetrahedronMeshComputer::Compute(QORVisHeldList<Cell>& mesh) {
  const HRESULT result = _mesh.IsEmpty() ? BuildMesh() : S_OK;
  if (FAILED(result)) _mesh.Empty();
  mesh = _mesh;
  return result;
}

HRESULT QORVisTetrahedronMeshComputer::BuildMesh() {
  int most = 0;
  for (const QORVisClippingGeom* const geom : _geoms) most = std::max(most, CountSections(geom));
  if (most == 0 || most > QORVisSectionId::MaxSection || _geoms.Size() > QORVisSectionId::MaxGeom)
    return E_FAIL;
  // Among walls that are hardly longer than their points are exact, the cells may multiply without end. They
  // do so in one order, but hardly in two.
  for (const bool isInOrder : {true, false}) {
    std::vector<int> others;
    if (FAILED(QORVisColumnBuilder(_geoms, _box).Build(_mesh, others))) break;
    if (SUCCEEDED(CutWithAll(others, isInOrder))) return S_OK;
  }
  QORSendReport(
      {QORReportKind::TraceWarning, "Sections can't be computed, and cut nothing\n", nullptr, 0, nullptr});
  return E_FAIL;
}

// Or in halves, quarters and so on.
HRESULT QORVisTetrahedronMeshComputer::CutWithAll(const std::vector<int>& geoms, bool isInOrder) {
  const int ofColumns = _mesh.Size() / 3 * CellsOfAColumn;
  for (const int geom : geoms) {
    const int count = CountSections(_geoms[geom]);
    const int most =
        ofColumns + (isInOrder ? std::min(FewestToDoubt + CellsToDoubt * count, MaxCells) : MaxCells);
    const auto cut = [&](int section) {
      return _mesh.Size() <= most && SUCCEEDED(CutWithSection(geom, section));
    };
    for (int section = 0; isInOrder && section < count; ++section)
      if (!cut(section)) return E_FAIL;
    for (int step = isInOrder ? 0 : std::bit_floor(static_cast<unsigned>(count)); step > 0; step /= 2)
      for (int section = step - 1; section < count; section += 2 * step)
        if (!cut(section)) return E_FAIL;
  }
  return S_OK;
}

HRESULT QORVisTetrahedronMeshComputer::CutWithSection(int geom, int section) {
  QORMathPlane plane;
  if (QORMathVector normal; FAILED(_geoms[geom]->GetSectionPlane(section, plane, normal))) return S_OK;
  const QORVisSectionId wall(geom, section), noWall(geom, QORVisSectionId::MaxSection);
  const auto cutByWall = [&](Cell& cell) { return cell.IntersectWithPlane(_geoms[geom], plane, wall); };
  Cells pieces;
  if (FAILED(Subdivide(plane, wall, cutByWall, pieces))) return E_FAIL;

  // Where two planes meet at a flat angle, rounding would decide where they do, if at all. A cut across the
  // wall gives the next one edges to start from.
  if (QORMathPlane end; SUCCEEDED(_geoms[geom]->GetFlatJoint(section, end))) {
    const auto cutAtEnd = [&](Cell& cell) {
      return cell.IsChanged() && HasEdgeAcross(cell, wall, end)
                 ? cell.IntersectWithPlane(nullptr, end, noWall)
                 : Cell::Undecided;
    };
    if (FAILED(Subdivide(end, noWall, cutAtEnd, pieces))) return E_FAIL;
  }

  QORVisMeshCoarsener coarsener(_box.middle);
  for (Cell* const piece : pieces) coarsener.Examine(*piece);
  for (Cell* const cell : ForgetPlanesBesideWalls(geom)) coarsener.Examine(*cell);
  coarsener.Run();
  _mesh.RemoveIf([](const Cell* cell) { return cell->IsRemoved(); });
  return S_OK;
}

// Replaces the cells that are cut by their children. Those join `pieces`, and the cells leave it.
HRESULT QORVisTetrahedronMeshComputer::Subdivide(const QORMathPlane& plane, QORVisSectionId id,
                                                 const Intersect& intersect, Cells& pieces) {
  Cells undecided;
  for (Cell* const cell : _mesh) {
    const Cell::CutResult result = intersect(*cell);
    if (!ApplySubdivision(*cell, result)) return E_FAIL;
    if (result == Cell::Undecided) undecided.push_back(cell);
  }
  // A point that one of them adds may call for more in another.
  const auto isReached = [](const Cell* cell) { return cell->IsInSubdivision(); };
  int changed = 0;
  for (bool again = true; std::exchange(again, false);) {
    for (Cell* const cell : undecided | std::views::filter(isReached)) {
      cell->IntersectWithPlaneForLimitrophTetrahedron(plane, id, changed);
      again |= changed;
    }
  }
  for (Cell* const cell : undecided | std::views::filter(isReached))
    if (!ApplySubdivision(*cell, cell->IntersectWithPlaneForLimitrophTetrahedron(plane, id, changed)))
      return E_FAIL;
  for (Cell* const cell : _mesh | std::views::filter(isReached))
    if (FAILED(cell->ComputeNeighbourForChildren())) return E_FAIL;
  ReplaceByChildren(pieces);
  return S_OK;
}

void QORVisTetrahedronMeshComputer::ReplaceByChildren(Cells& pieces) {
  const auto isCut = [](const Cell* cell) { return cell->GetSubdivisionType() != QORVisNoSubdivision; };
  std::erase_if(pieces, isCut);
  QORVisHeldList<Cell> cutMesh;
  for (Cell* const cell : _mesh) {
    if (!isCut(cell)) {
      cell->EndSubdivision();
      cutMesh.Append(cell);
      continue;
    }
    for (Cell* const piece : cell->GetPieces()) {
      cutMesh.Append(piece);
      pieces.push_back(piece);
    }
  }
  _mesh = std::move(cutMesh);
}

// Cuts run on beyond the ends of their walls. Vertices out there need not stay on the plane, nor stay at all.
// Answers cells that have such vertices.
QORVisTetrahedronMeshComputer::Cells QORVisTetrahedronMeshComputer::ForgetPlanesBesideWalls(int geom) {
  std::set<const Vertex*> examined;
  std::set<std::pair<const Vertex*, int>> besideWalls;
  Cells affected;
  for (Cell* const cell : _mesh) {
    if (!cell->TakeChanged()) continue;
    for (const Vertex* const vertex : std::span(cell->GetVertices(), 4)) {
      if (!std::ranges::count(vertex->GetSections(), geom, &QORVisSectionId::geom) ||
          !examined.insert(vertex).second)
        continue;
      const Cells around = cell->GetCellsAround(vertex);
      for (const QORVisSectionId id : vertex->GetSections()) {
        if (id.geom != geom || IsOnWall(*vertex, around, id)) continue;
        besideWalls.insert({vertex, id.section});
        std::ranges::copy(around, std::back_inserter(affected));
      }
    }
  }
  for (Cell* const cell : affected) cell->SetChanged();
  Cells freed;
  for (Cell* const cell : _mesh) {
    if (!cell->TakeChanged()) continue;
    for (Vertex* const vertex : std::span(cell->GetVertices(), 4)) {
      for (int i = vertex->GetGeomAndSectionNumCount(); i-- > 0;) {
        const QORVisSectionId id = vertex->GetSections()[i];
        if (id.geom != geom || !besideWalls.contains({vertex, id.section})) continue;
        vertex->RemoveSection(id);
        freed.push_back(cell);
      }
    }
  }
  return freed;
}

// Whether a face at the vertex lies on the wall.
bool QORVisTetrahedronMeshComputer::IsOnWall(const Vertex& vertex, const Cells& around,
                                             QORVisSectionId wall) const {
  return std::ranges::any_of(around, [&](const Cell* cell) {
    for (int face = 0; face < 4; ++face) {
      const auto [a, b, c] = cell->GetFace(face);
      if (cell->GetVertices()[face] != &vertex && a->IsInsideSection(wall) && b->IsInsideSection(wall) &&
          _geoms[wall.geom]->IsTriangleInsideSection(wall.geom, wall.section, a, b, c))
        return true;
    }
    return false;
  });
}
