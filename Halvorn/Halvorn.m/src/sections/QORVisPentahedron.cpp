/*
 * Tells whether six vertices can form a prism, and cuts a prism into tetrahedra. The division
 * first settles one diagonal for each of the three sides, taking over those that existing pieces
 * impose and choosing the others freely. The diagonals then decide between three pieces and eight
 * around a center. A new division replaces the former pieces, and the new ones are linked with
 * each other at its end.
 */
#include "sections/QORVisPentahedron.h"

#include "Math/QORMathPlane.h"

namespace {

constexpr int FaceCount = 5;
// Places among a[0..2], b[0..2].
constexpr int None = -1;
constexpr int Faces[FaceCount][4] = {
    {0, 1, 2, None}, {0, 3, 4, 1}, {1, 2, 5, 4}, {0, 2, 5, 3}, {3, 4, 5, None}};

// Null stands among the six, so a missing vertex shows up as a repeated one. Sorting puts equal
// pointers side by side, where one pass finds them.
bool AreDifferent(const QORVisPentahedron::Base& a, const QORVisPentahedron::Base& b) {
  std::array<const void*, 7> all{nullptr, a[0], a[1], a[2], b[0], b[1], b[2]};
  std::ranges::sort(all);
  return std::ranges::adjacent_find(all) == all.end();
}

// False when one of the others lies exactly in the plane of the base. A base without area has a
// zero normal, which makes the products 0, so it fails as well.
bool LiesOff(const QORVisPentahedron::Base& base, const QORVisPentahedron::Base& others) {
  const QORMathPoint& origin = base[0]->GetVertex();
  const QORMathVector normal = (base[1]->GetVertex() - origin) ^ (base[2]->GetVertex() - origin);
  return std::ranges::none_of(others,
                              [&](const auto* other) { return normal * (other->GetVertex() - origin) == 0; });
}

}  // namespace

QORVisPentahedron* QORVisPentahedron::Create(const Base& a, const Base& b) {
  return AreDifferent(a, b) ? new QORVisPentahedron(a, b) : nullptr;
}

QORVisPentahedron::QORVisPentahedron(const Base& a, const Base& b) {
  _vertices.AppendAll(a);
  _vertices.AppendAll(b);
}

QORVisPentahedron::~QORVisPentahedron() = default;

int QORVisPentahedron::ComputeValidity(const Base& a, const Base& b) {
  if (!AreDifferent(a, b) || !LiesOff(a, b) || !LiesOff(b, a)) return 0;
  unsigned partners = 0;
  // Each k sets the bit of its partner, and only three different partners fill the mask. Partners
  // 0, 0 and 2 give 0b101, which is no prism.
  for (int k = 0; k < 3; ++k) partners |= 1 << DefineLinkPointInSecondBase(a, b, k);
  return partners == 0b111;
}

// The vertex of b with which both sides at a[k] are flattest.
int QORVisPentahedron::DefineLinkPointInSecondBase(const Base& a, const Base& b, int k) {
  constexpr double FlatEnough = 2e-5;
  const auto at = [](const Base& base, int index) { return base[index % 3]->GetVertex(); };
  int best = k;
  double least = std::numeric_limits<double>::infinity();
  // The search starts at b[k] and stops at the first score that is flat enough, so the given order
  // wins over a later candidate that is flatter still. For each candidate, the two remaining
  // vertices of b are measured against the two planes in both pairings, and the better pairing
  // counts.
  for (int j = k; j < k + 3 && least >= FlatEnough; ++j) {
    const QORMathPlane first(at(a, k), at(a, k + 1), at(b, j)), second(at(a, k), at(a, k + 2), at(b, j));
    const double score = std::min(first.DistanceTo(at(b, j + 1)) + second.DistanceTo(at(b, j + 2)),
                                  second.DistanceTo(at(b, j + 1)) + first.DistanceTo(at(b, j + 2)));
    if (score < least) least = score, best = j % 3;
  }
  return best;
}

double QORVisPentahedron::GetVolume() const {
  const auto volume = [](auto... corners) {
    return QORHolder<QORVisTetrahedron>(QORVisTetrahedron::Create(corners...))->GetVolume();
  };
  // These are the three pieces that the diagonals Falling, Rising, Rising would give. They are
  // made for the sum alone, so the volume can be had before any division and leaves the pieces
  // untouched.
  return volume(A(1), B(0), B(1), B(2)) + volume(A(0), A(1), A(2), B(0)) + volume(A(1), A(2), B(2), B(0));
}

int QORVisPentahedron::BelongToPolyhedron(const Vertex* vertex) const {
  const auto found = std::ranges::find(_vertices, vertex);
  return found == _vertices.end() ? 0 : static_cast<int>(found - _vertices.begin()) + 1;
}

HRESULT QORVisPentahedron::GetPoint(int base, int index, Vertex*& vertex) const {
  if (base < 1 || base > 2 || index < 1 || index > 3) return E_FAIL;
  vertex = base == 1 ? A(index - 1) : B(index - 1);
  return S_OK;
}

HRESULT QORVisPentahedron::GetPointsFromFace(int face, Vertex* points[4]) const {
  if (face < 0 || face >= FaceCount) return E_FAIL;
  for (int i = 0; i < 4; ++i) points[i] = Faces[face][i] == None ? nullptr : _vertices[Faces[face][i]];
  return S_OK;
}

HRESULT QORVisPentahedron::GetFaceFromPoints(const Vertex* const points[4], int& face) const {
  const int count = points[3] ? 4 : 3;
  for (int candidate = 0; candidate < FaceCount; ++candidate) {
    const auto isGiven = [&](int place) {
      return place != None && std::count(points, points + count, _vertices[place]);
    };
    // Three vertices of a side find that side too, since only the number of matches counts. Four
    // can never match a base, whose fourth place is None.
    if (std::ranges::count_if(Faces[candidate], isGiven) != count) continue;
    face = candidate;
    return S_OK;
  }
  return E_FAIL;
}

std::vector<QORVisTetrahedron*> QORVisPentahedron::GetSubdivisionTetrahedraFromFace(int face) const {
  std::vector<QORVisTetrahedron*> found;
  if (Vertex * points[4]; SUCCEEDED(GetPointsFromFace(face, points))) {
    std::ranges::copy_if(_pieces, std::back_inserter(found), [&](const QORVisTetrahedron* piece) {
      return std::ranges::count_if(
                 points, [&](const Vertex* point) { return piece->IsAdjacentToVertex(point); }) == 3;
    });
  }
  return found;
}

HRESULT QORVisPentahedron::DivideInTetrahedron(QORVisTetrahedron& parent) {
  std::array<std::optional<Diagonal>, 3> imposed;
  for (int k = 0; k < 3; ++k) {
    // A triangle a[k], b[k], b[k + 1] can only exist where the side was cut from a[k] to b[k + 1];
    // one with a[k + 1] instead shows the other diagonal. Without either, the side stays free.
    if (parent.GetSubTetraForFace(A(k), B(k), B(k + 1)))
      imposed[k] = Rising;
    else if (parent.GetSubTetraForFace(A(k), B(k), A(k + 1)))
      imposed[k] = Falling;
  }
  return DivideInTetrahedronWithNeighboursInfo(imposed);
}

HRESULT QORVisPentahedron::DivideInTetrahedronWithNeighboursInfo(
    const std::array<std::optional<Diagonal>, 3>& imposed) {
  std::array diagonals{imposed[0].value_or(Falling), imposed[1].value_or(Rising),
                       imposed[2].value_or(Rising)};
  const auto turnAround = [&] { return diagonals[0] == diagonals[1] && diagonals[1] == diagonals[2]; };
  // Flips the first free diagonal if the three are alike. With only the first imposed as Rising,
  // the defaults give three times Rising, and the second becomes Falling. After this the three are
  // alike only if each was imposed, which is the one case that needs a new vertex.
  for (int k = 0; k < 3; ++k)
    if (!imposed[k] && turnAround()) diagonals[k] = diagonals[k] == Rising ? Falling : Rising;
  _pieces.Empty();
  if (turnAround())
    DivideAroundCenter(diagonals[0]);
  else
    DivideInThree(diagonals);
  CreateInternalLink();
  return S_OK;
}

// Each base has one vertex at which no diagonal ends. These two corners come off, and one piece remains.
void QORVisPentahedron::DivideInThree(const std::array<Diagonal, 3>& diagonals) {
  // The diagonals must not be all alike, or the search runs past the end of the array. For
  // Falling, Rising, Rising it gives i = 0 and j = 1: the corners at a[0] and b[1] come off, and
  // a[1], a[2], b[2], b[0] remain.
  const auto findCorner = [&](Diagonal after) {
    int k = 0;
    while (diagonals[k] != after || diagonals[(k + 2) % 3] == after) ++k;
    return k;
  };
  const int i = findCorner(Falling), j = findCorner(Rising);
  _pieces.Adopt(QORVisTetrahedron::Create(A(i), A(i + 1), A(i + 2), B(i)));
  _pieces.Adopt(QORVisTetrahedron::Create(B(j), B(j + 1), B(j + 2), A(j)));
  _pieces.Adopt(QORVisTetrahedron::Create(A(i + 1), A(i + 2), B(j + 1), B(j + 2)));
}

void QORVisPentahedron::DivideAroundCenter(Diagonal diagonal) {
  QORMathVector sum;
  for (const Vertex* const vertex : _vertices) sum += QORMathVector(vertex->GetVertex());
  // The holder keeps the center alive while the pieces are made, and gives up its own reference at
  // the end.
  const QORHolder<Vertex> center(new Vertex(QORMathPoint(sum / 6)));
  const auto add = [&](Vertex* p, Vertex* q, Vertex* r) {
    _pieces.Adopt(QORVisTetrahedron::Create(center.get(), p, q, r));
  };
  for (int k = 0; k < 3; ++k) {
    // The two triangles of a side share its diagonal, which keeps the imposed cut: for Rising both
    // have a[k] and b[k + 1].
    add(A(k), A(k + 1), diagonal == Rising ? B(k + 1) : B(k));
    add(B(k), B(k + 1), diagonal == Rising ? A(k) : A(k + 1));
  }
  add(A(0), A(1), A(2));
  add(B(0), B(1), B(2));
}

void QORVisPentahedron::CreateInternalLink() {
  for (int i = 0; i < _pieces.Size(); ++i)
    for (int j = 0; j < i; ++j) _pieces[i]->LinkWith(*_pieces[j]);
}
