// The tetrahedron's part in cutting the mesh with a plane.

#include "Math/QORMathPlane.h"
#include "sections/QORVisClippingGeom.h"
#include "sections/QORVisPentahedron.h"
#include "sections/QORVisTetrahedron.h"

namespace {

// The number of vertices stands for the type: the casts in GetPieces rely on it.
bool IsPrism(const QORVisPolyhedron* cell) {
  return cell->GetNumberOfVertices() == 6;
}

}  // namespace

// A record may be there already, as UpdateNeighbourEdges opens one for the cells around a cut
// edge. Emptying it drops the points that neighbours have put there, so this must not come between
// the intersections of one cut.
void QORVisTetrahedron::InitForSubdivision() {
  if (_cut)
    *_cut = {};
  else
    _cut = std::make_unique<QORVisTetrahedronSubdivision>();
}

// Without the record GetPieces answers the cell itself, so the pieces must have been taken over
// before.
void QORVisTetrahedron::EndSubdivision() {
  _cut.reset();
}

void QORVisTetrahedron::SetTested() {
  if (_cut) _cut->isTested = true;
}

void QORVisTetrahedron::UnsetTested() {
  if (_cut) _cut->isTested = false;
}

int QORVisTetrahedron::GetEdgeFromVertices(int a, int b) {
  // The position in Edges, whichever index comes first: 0 and 3 give 2, 1 and 2 give 3, 2 and 3
  // give 5. Equal indices have no edge and must be kept out.
  return a + b - (a == 0 || b == 0);
}

QORVisPolyhedronVertex* QORVisTetrahedron::GetEdgePoint(int a, int b) const {
  // CountEdgePointsAt also asks for an index paired with itself, and relies on null for that.
  return _cut && a != b ? _cut->edgePoints[GetEdgeFromVertices(a, b)].get() : nullptr;
}

int QORVisTetrahedron::CountEdgePointsAt(int index) const {
  int count = 0;
  for (int other = 0; other < 4; ++other) count += GetEdgePoint(index, other) != nullptr;
  return count;
}

// Those on the plane get the offset 0. That goes by the vertex alone, so all its cells agree.
QORVisTetrahedron::Offsets QORVisTetrahedron::MarkVerticesOnPlane(const QORMathPlane& plane,
                                                                  QORVisSectionId id) {
  Offsets offsets;
  for (int i = 0; i < 4; ++i) {
    offsets[i] = plane.GetNormal() * (GetCorner(i) - plane.GetOrigin());
    const bool isOnGeom = std::ranges::count(_vertices[i]->GetSections(), id.geom, &QORVisSectionId::geom);
    if (std::abs(offsets[i]) >= (isOnGeom ? Vertex::OnJointDistance : Vertex::OnPlaneDistance)) continue;
    // Exactly 0, so that no edge from this vertex changes sign and gets a point, and so that
    // IntersectWithPlane can count the zeros.
    offsets[i] = 0;
    _isChanged = true;
    _vertices[i]->AddGeomAndSectionNum(id.geom, id.section);
  }
  return offsets;
}

// Those that neighbours have made, and new ones.
QORVisTetrahedron::EdgePoints QORVisTetrahedron::ComputeIntersectionPoints(const Offsets& offsets,
                                                                           QORVisSectionId id) const {
  EdgePoints points;
  for (int edge = 0; edge < 6; ++edge) {
    const auto [a, b] = Edges[edge];
    // Cells must share the vertex object itself, since faces are matched by pointer; a second
    // point at the same place would leave a gap between neighbours.
    points[edge] = QORHold(GetEdgePoint(a, b));
    if (points[edge] || !(offsets[a] * offsets[b] < 0)) continue;
    // Offsets 1 and -3 give 1 / 4, a quarter of the way from a to b. The signs differ here, so the
    // divisor can't be 0. The point is known only to the result until UpdateNeighbourEdges hands
    // it out.
    points[edge].reset(
        new Vertex(GetCorner(a) + (GetCorner(b) - GetCorner(a)) * (offsets[a] / (offsets[a] - offsets[b]))));
    points[edge]->SetCommunGeomAndSectionNum(_vertices[a], _vertices[b]);
    points[edge]->AddGeomAndSectionNum(id.geom, id.section);
  }
  return points;
}

void QORVisTetrahedron::UpdateNeighbourEdges(const EdgePoints& points) {
  for (int edge = 0; edge < 6; ++edge) {
    if (!points[edge] || (_cut && _cut->edgePoints[edge])) continue;
    const Vertex *const a = _vertices[Edges[edge][0]], *const b = _vertices[Edges[edge][1]];
    for (QORVisTetrahedron* const cell : GetCellsAround(a, b)) {
      // This is how a plane reaches cells that were undecided, and makes them count as being in
      // the subdivision.
      if (!cell->_cut) cell->InitForSubdivision();
      // The same edge may have other indices in the other cell: 0 and 1 here, 2 and 3 there, hence
      // slot 0 here and slot 5 there.
      cell->_cut->edgePoints[GetEdgeFromVertices(cell->IndexOf(a), cell->IndexOf(b))] =
          QORHold(points[edge].get());
    }
  }
}

// Undecided for a part of the four points that part two vertices from the other two.
QORVisTetrahedron::CutResult QORVisTetrahedron::ClassifyEdgePoints() const {
  int ends = 0, most = 0;
  for (int i = 0; i < 4; ++i) {
    const int count = CountEdgePointsAt(i);
    ends += count;
    most = std::max(most, count);
  }
  // A point was counted at both ends of its edge, so half the sum is the number of cut edges. Two
  // must meet at a vertex, and three must all meet at one. Four must form a ring, with two at each
  // vertex; five or six fit no plane.
  switch (ends / 2) {
    case 0:
      return Missed;
    case 1:
      return ThroughEdge;
    case 2:
      return most == 2 ? ThroughCorner : Undecided;
    case 3:
      return most == 3 ? CornerCutOff : Undecided;
    case 4:
      return most == 2 ? EdgeCutOff : CutFailed;
  }
  return CutFailed;
}

QORVisTetrahedron::CutResult QORVisTetrahedron::IntersectWithPlane(const QORVisClippingGeom* geom,
                                                                   const QORMathPlane& plane,
                                                                   QORVisSectionId id) {
  if (Offsets d; geom && !geom->IsTetrahedronIntersectingSection(id.section, this, d[0], d[1], d[2], d[3]))
    return QORVisClippingGeom::AreFarFromPlane(d[0], d[1], d[2], d[3]) ? Missed : Undecided;
  const Offsets offsets = MarkVerticesOnPlane(plane, id);
  const auto onPlane = std::ranges::count(offsets, 0);
  if (onPlane == 4) return InPlane;
  const EdgePoints points = ComputeIntersectionPoints(offsets, id);
  // With no vertex on the plane, nothing has been marked yet. Turning back here, before the points
  // are handed out, leaves this cell and its neighbours as they were. Unused places in `found`
  // stay null.
  if (geom && onPlane == 0) {
    const Vertex* found[4] = {};
    for (int count = 0; const auto& point : points)
      if (point && count < 4) found[count++] = point.get();
    if (!geom->AreIntersectionPointsInsideSection(id.section, found)) return Undecided;
  }
  // Must precede the classification, which reads the record and not `points`.
  UpdateNeighbourEdges(points);
  return ClassifyEdgePoints();
}

QORVisTetrahedron::CutResult QORVisTetrahedron::IntersectWithPlaneForLimitrophTetrahedron(
    const QORMathPlane& plane, QORVisSectionId id, int& changed) {
  changed = 0;
  if (!_cut) return Missed;
  if (const CutResult result = ClassifyEdgePoints(); result != Undecided) return result;
  UpdateNeighbourEdges(ComputeIntersectionPoints(MarkVerticesOnPlane(plane, id), id));
  // Undecided means two points on opposite edges, or three that don't meet at one vertex. Adding
  // points can never bring these to a corner cut, so the ring of four is the only result that can
  // be divided. `changed` tells the caller to go round again, as the new points may have reached
  // other cells.
  changed = ClassifyEdgePoints() == EdgeCutOff;
  return changed ? EdgeCutOff : CutFailed;
}

HRESULT QORVisTetrahedron::SetNewSubdivision(QORVisPolyhedron* child) {
  if (!_cut || !child || _cut->children.Size() >= (IsPrism(child) ? 2 : 3)) return E_FAIL;
  _cut->children.Append(child);
  return S_OK;
}

HRESULT QORVisTetrahedron::GetNewSubdivision(QORVisPolyhedron* children[3]) const {
  if (!children || !_cut || _cut->children.Size() < 2) return E_FAIL;
  // With two children the third place is null; on failure the array is left untouched.
  children[2] = nullptr;
  std::ranges::copy(_cut->children, children);
  return S_OK;
}

QORVisTetrahedronSubdivisionType QORVisTetrahedron::GetSubdivisionType() const {
  // IsTested is -1 without a record, so this also guards the reads of _cut that follow.
  if (IsTested() != 1 || _cut->children.IsEmpty()) return QORVisNoSubdivision;
  const auto& children = _cut->children;
  const auto prisms = std::ranges::count_if(children, IsPrism);
  if (children.Size() == 3 && prisms == 0) return QORVisThreeTetrahedra;
  if (children.Size() != 2) return QORVisOtherSubdivision;
  // The order counts: the tetrahedron has to be added before the pentahedron.
  if (prisms == 1) return IsPrism(children[1]) ? QORVisTetrahedronAndPentahedron : QORVisOtherSubdivision;
  return prisms == 0 ? QORVisTwoTetrahedra : QORVisTwoPentahedra;
}

std::vector<QORVisTetrahedron*> QORVisTetrahedron::GetPieces() {
  if (!_cut || _cut->children.IsEmpty()) return {this};
  std::vector<QORVisTetrahedron*> pieces;
  for (QORVisPolyhedron* const child : _cut->children) {
    // A pentahedron is never a cell of the mesh itself; the tetrahedra it was divided into take
    // its place. The pointers carry no references of their own.
    if (IsPrism(child))
      std::ranges::copy(static_cast<QORVisPentahedron*>(child)->GetNewSubdivision(),
                        std::back_inserter(pieces));
    else
      pieces.push_back(static_cast<QORVisTetrahedron*>(child));
  }
  return pieces;
}

std::vector<QORVisTetrahedron*> QORVisTetrahedron::GetPiecesAround() {
  // Its own pieces come first, then those behind its faces. Cells that touch it only along an edge
  // are left out, as they can't share a face with a piece.
  std::vector<QORVisTetrahedron*> pieces = GetPieces();
  for (QORVisTetrahedron* const neighbour : _neighbours)
    if (neighbour) std::ranges::copy(neighbour->GetPieces(), std::back_inserter(pieces));
  return pieces;
}

QORVisTetrahedron* QORVisTetrahedron::GetSubTetraForFace(const Vertex* a, const Vertex* b, const Vertex* c) {
  for (QORVisTetrahedron* const piece : GetPiecesAround())
    if (piece->HasFace(a, b, c)) return piece;
  return nullptr;
}

// Both sides of a face were cut into the same triangles. One that stays whole is linked by the pieces beside
// it.
HRESULT QORVisTetrahedron::ComputeNeighbourForChildren() {
  if (!_cut) return S_OK;
  const QORVisTetrahedronSubdivisionType type = GetSubdivisionType();
  if (IsTested() != 1 || type == QORVisOtherSubdivision) return E_FAIL;
  if (type == QORVisNoSubdivision) return S_OK;
  // The neighbours must have their children by now; one that is still to be divided would be taken
  // as whole.
  const std::vector<QORVisTetrahedron*> around = GetPiecesAround();
  for (QORVisTetrahedron* const piece : GetPieces())
    for (QORVisTetrahedron* const other : around)
      if (piece->GetNumberOfNeighbour() < 4) piece->LinkWith(*other);
  return S_OK;
}
