/*
 * Keeps one cell of the section mesh: four counted vertices, the cells behind its faces, a state,
 * and the walls that its faces lie on while zones are worked out. Vertices are told apart by
 * pointer, so two cells can be linked only where they hold the same vertex objects. Face numbers
 * follow from vertex indices, and LinkWith, the neighbour lookups and the wall records build on
 * that numbering. Neighbours are plain pointers: they must be replaced before a cell goes away, or
 * GetCellsAround would walk into a dead one. InitForFullZoneComputing has to come before walls are
 * recorded.
 */
#include "sections/QORVisTetrahedron.h"

namespace {

double SquareEdge(const QORVisPolyhedronVertex* const vertices[4], int edge) {
  const auto [a, b] = QORVisTetrahedron::Edges[edge];
  return vertices[a]->GetVertex().SquareDistanceTo(vertices[b]->GetVertex());
}

}  // namespace

QORVisTetrahedron* QORVisTetrahedron::Create(Vertex* a, Vertex* b, Vertex* c, Vertex* d) {
  Vertex* const vertices[] = {a, b, c, d};
  return Create(vertices);
}

QORVisTetrahedron* QORVisTetrahedron::Create(Vertex* const vertices[4]) {
  // The six edges pair each vertex with the other three, so one pass finds a null as well as a
  // vertex given twice. Edges that are merely too short don't stop the creation; the constructor
  // then sets the state Invalid.
  for (const auto [a, b] : Edges)
    if (!vertices[a] || !vertices[b] || vertices[a] == vertices[b]) return nullptr;
  return new QORVisTetrahedron(vertices);
}

QORVisTetrahedron::QORVisTetrahedron(Vertex* const vertices[4])
    : _vertices{vertices[0], vertices[1], vertices[2], vertices[3]},
      _state(ComputeValidity(vertices) ? Valid : Invalid) {
  for (const Vertex* const vertex : _vertices) vertex->AddRef();
}

QORVisTetrahedron::~QORVisTetrahedron() {
  for (const Vertex* const vertex : _vertices) vertex->Release();
}

double QORVisTetrahedron::GetVolume() const {
  const QORMathPoint& origin = GetCorner(0);
  // The sign of the product depends on the order of the corners, which is free, hence the abs.
  // Corners at the origin and at 1 on each axis give 1 / 6.
  return std::abs((GetCorner(3) - origin) * ((GetCorner(2) - origin) ^ (GetCorner(1) - origin))) / 6;
}

int QORVisTetrahedron::IndexOf(const Vertex* vertex) const {
  for (int i = 0; i < 4; ++i)
    if (_vertices[i] == vertex) return i;
  return -1;
}

int QORVisTetrahedron::BelongToPolyhedron(const Vertex* vertex) const {
  return IsAdjacentToVertex(vertex) ? 1 << IndexOf(vertex) : 0;
}

const QORVisPolyhedronVertex* QORVisTetrahedron::GetVertex(int index, HRESULT& result) const {
  Vertex* vertex = nullptr;
  result = GetVertex(index, vertex);
  return vertex;
}

HRESULT QORVisTetrahedron::GetVertex(int index, Vertex*& vertex) const {
  if (!IsIndex(index)) return E_FAIL;
  vertex = _vertices[index];
  return S_OK;
}

QORVisTetrahedron::Face QORVisTetrahedron::GetFace(int face) const {
  // Leaves out index `face`: for face 1 the three expressions give 0, 2 and 3. The index isn't
  // checked here and must be 0 to 3.
  return {_vertices[face < 1], _vertices[1 + (face < 2)], _vertices[2 + (face < 3)]};
}

HRESULT QORVisTetrahedron::GetOthersVertices(int face, const Vertex* out[3]) const {
  if (!IsIndex(face)) return E_FAIL;
  std::ranges::copy(GetFace(face), out);
  return S_OK;
}

HRESULT QORVisTetrahedron::GetFaceNumFromVertices(const Vertex* a, const Vertex* b, const Vertex* c,
                                                  int& face) const {
  face = -1;
  if (!HasFace(a, b, c)) return E_FAIL;
  // HasFace has made sure that the three are in the cell, so the loop stops at 3 at the latest.
  // They must be different: vertices 0, 0 and 1 would give face 2.
  for (face = 0; _vertices[face] == a || _vertices[face] == b || _vertices[face] == c;) ++face;
  return S_OK;
}

void QORVisTetrahedron::ReplacePoint(const Vertex* old, Vertex* vertex) {
  const int index = IndexOf(old);
  if (index < 0 || !vertex || vertex == old) return;
  // The new reference is taken before the old one is released. A vertex that the cell already has
  // makes an edge of length 0, and so the state Invalid; a removed cell stays removed.
  vertex->AddRef();
  std::exchange(_vertices[index], vertex)->Release();
  _isChanged = true;
  SetState(ComputeValidity(GetVertices()) ? Valid : Invalid);
}

HRESULT QORVisTetrahedron::GetAdjacentTetrahedron(int face, QORVisTetrahedron*& neighbour) const {
  if (!IsIndex(face)) return E_FAIL;
  neighbour = _neighbours[face];
  return S_OK;
}

HRESULT QORVisTetrahedron::SetAdjacentTetrahedron(int face, QORVisTetrahedron* neighbour) {
  if (!IsIndex(face)) return E_FAIL;
  _neighbours[face] = neighbour;
  return S_OK;
}

void QORVisTetrahedron::ReplaceAdjacentTetrahedron(const QORVisTetrahedron* old,
                                                   QORVisTetrahedron* neighbour) {
  // Null stands for the border, so a null `old` would put the neighbour behind each border face.
  if (old) std::ranges::replace(_neighbours, old, neighbour);
  _isChanged = true;
}

unsigned QORVisTetrahedron::GetNumberOfNeighbour() const {
  return 4 - std::ranges::count(_neighbours, nullptr);
}

void QORVisTetrahedron::LinkWith(QORVisTetrahedron& other) {
  // A cell has the same faces as itself and would become its own neighbour.
  if (&other == this) return;
  for (int face = 0, otherFace; face < 4; ++face) {
    if (FAILED(other.GetFaceNumFromVertices(GetFace(face).data(), otherFace))) continue;
    _neighbours[face] = &other;
    other._neighbours[otherFace] = this;
    return;
  }
}

std::vector<QORVisTetrahedron*> QORVisTetrahedron::GetCellsAround(const Vertex* a, const Vertex* b) {
  std::vector<QORVisTetrahedron*> cells{this};
  _isGathered = true;
  // The list grows while it is walked, hence an index and no iterators. A face is crossed only if
  // the vertex opposite it is neither a nor b, so that the walk stays around them; a null b
  // excludes nothing. The flag keeps a cell from joining twice.
  for (size_t i = 0; i < cells.size(); ++i) {
    const QORVisTetrahedron& cell = *cells[i];
    for (int face = 0; face < 4; ++face) {
      QORVisTetrahedron* const next = cell._neighbours[face];
      if (next && cell._vertices[face] != a && cell._vertices[face] != b &&
          !std::exchange(next->_isGathered, true))
        cells.push_back(next);
    }
  }
  // A flag left set would hide the cell from the next walk.
  for (QORVisTetrahedron* const cell : cells) cell->_isGathered = false;
  return cells;
}

int QORVisTetrahedron::ComputeValidity(const Vertex* const vertices[4]) {
  // Comes first because the lengths are read through these pointers.
  if (std::count(vertices, vertices + 4, nullptr)) return 0;
  for (int edge = 0; edge < 6; ++edge)
    if (SquareEdge(vertices, edge) < MinSquareEdge) return 0;
  return 1;
}

int QORVisTetrahedron::ComputeValidity(int edgeFlags[6]) const {
  double squares[6];
  for (int edge = 0; edge < 6; ++edge) squares[edge] = SquareEdge(GetVertices(), edge);
  const double shortest = std::ranges::min(squares);
  // Squares of 1, 1, 1, 2, 2, 2 give the flags 0, 0, 0, 1, 1, 1. Six equal edges get the flag 0
  // throughout, even in a valid cell.
  for (int edge = 0; edge < 6; ++edge)
    edgeFlags[edge] = squares[edge] >= MinSquareEdge && squares[edge] > shortest;
  return shortest >= MinSquareEdge;
}

void QORVisTetrahedron::SetAdded() {
  if (_faces) _faces->isAdded = true;
}

const QORVisSectionIds& QORVisTetrahedron::GetFaceSections(int face) const {
  // Static, because the caller gets a reference to it.
  static constinit const QORVisSectionIds none;
  return _faces && IsIndex(face) ? _faces->sections[face] : none;
}

HRESULT QORVisTetrahedron::GetGeomAndSectionNumForFace(int face, QORRawCollint& geoms,
                                                       QORRawCollint& sections) const {
  return _faces ? QORVisSplitSectionIds(GetFaceSections(face), geoms, sections) : E_FAIL;
}

HRESULT QORVisTetrahedron::AddGeomAndSectionNumToFace(int face, int geom, int section) {
  if (!_faces || !IsIndex(face)) return E_FAIL;
  _faces->sections[face].emplace_back(geom, section);
  return S_OK;
}

void QORVisTetrahedron::GetGeomAndSectionNumToFaceAsDone(int face, int& mark) const {
  if (_faces && IsIndex(face)) mark = _faces->marks[face];
}

void QORVisTetrahedron::SetGeomAndSectionNumToFaceAsDone(int face, int mark) {
  if (_faces && IsIndex(face)) _faces->marks[face] = mark;
}

HRESULT QORVisTetrahedron::SetGeomAndSectionNumToFaceAsDone(const Vertex* const triangle[3],
                                                            const QORVisSectionIds& sections) {
  int face;
  if (!_faces || FAILED(GetFaceNumFromVertices(triangle, face))) return E_FAIL;
  _faces->sections[face] = sections;
  // An empty list counts as examined too; the mark tells such a face from one that is still
  // NotExamined.
  SetGeomAndSectionNumToFaceAsDone(face, sections.empty() ? OnNoSection : OnSection);
  return S_OK;
}
