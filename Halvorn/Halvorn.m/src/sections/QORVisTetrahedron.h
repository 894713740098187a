#pragma once

#include <array>
#include <memory>

#include "sections/QORVisHeldList.h"
#include "sections/QORVisPolyhedron.h"

class QORMathPlane;
class QORVisClippingGeom;
class QORVisPentahedron;

enum QORVisTetrahedronSubdivisionType {
  QORVisNoSubdivision = 0,
  QORVisTwoTetrahedra = 1,
  QORVisThreeTetrahedra = 2,
  QORVisTetrahedronAndPentahedron = 3,
  QORVisTwoPentahedra = 4,
  QORVisOtherSubdivision = 5
};

// What a tetrahedron knows during the cut by one plane.
struct QORVisTetrahedronSubdivision {
  bool isTested = false;
  QORHolder<QORVisPolyhedronVertex> edgePoints[6];
  QORVisHeldList<QORVisPolyhedron> children;
};

// The walls that its faces lie on, while zones are worked out.
struct QORVisTetrahedronFaceSections {
  bool isAdded = false;
  uint8_t marks[4] = {};
  QORVisSectionIds sections[4];
};

// The cell of a section mesh. Face i lies opposite vertex i, and neighbour i behind it. Neighbours share
// whole faces and hold no references. Cells that no wall separates form a zone.
class QOR_EXPORT QORVisTetrahedron final : public QORVisPolyhedron {
 public:
  using Face = std::array<Vertex*, 3>;

  static constexpr int Edges[6][2] = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};
  static constexpr double MinSquareEdge = 4e-8;
  static constexpr int NoZone = -1;

  enum FaceMark { NotExamined = 0, OnNoSection = 1, OnSection = 2 };
  // How a plane passes, and what must be made of the tetrahedron.
  enum CutResult {
    CutFailed = -1,
    Missed = 0,
    CornerCutOff = 1,   // a tetrahedron and a pentahedron
    EdgeCutOff = 2,     // two pentahedra
    ThroughCorner = 3,  // three tetrahedra
    ThroughEdge = 4,    // two tetrahedra
    InPlane = 5,
    Undecided = 6  // it lies beside the wall, and will do as its neighbours need
  };

  // Null unless they are four different vertices.
  static QORVisTetrahedron* Create(Vertex* a, Vertex* b, Vertex* c, Vertex* d);
  static QORVisTetrahedron* Create(Vertex* const vertices[4]);
  ~QORVisTetrahedron() override;

  int GetNumberOfVertices() const override { return 4; }
  double GetVolume() const override;
  // The bit of its index.
  int BelongToPolyhedron(const Vertex* vertex) const override;
  Vertex* const* GetVertices() const { return _vertices.data(); }
  const Vertex* GetVertex(int index, HRESULT& result) const;
  HRESULT GetVertex(int index, Vertex*& vertex) const;
  const QORMathPoint& GetCorner(int index) const { return _vertices[index]->GetVertex(); }
  // -1 for a vertex of another cell.
  int IndexOf(const Vertex* vertex) const;
  int IsAdjacentToVertex(const Vertex* vertex) const { return IndexOf(vertex) >= 0; }
  int IsAdjacentToEdge(const Vertex* a, const Vertex* b) const {
    return IsAdjacentToVertex(a) && IsAdjacentToVertex(b);
  }
  bool HasFace(const Vertex* a, const Vertex* b, const Vertex* c) const {
    return IsAdjacentToEdge(a, b) && IsAdjacentToVertex(c);
  }
  // In the order of their indices.
  Face GetFace(int face) const;
  HRESULT GetOthersVertices(int face, const Vertex* out[3]) const;
  HRESULT GetOthersVertices(const Vertex* vertex, const Vertex* out[3]) const {
    return GetOthersVertices(IndexOf(vertex), out);
  }
  HRESULT GetFaceNumFromVertices(const Vertex* a, const Vertex* b, const Vertex* c, int& face) const;
  HRESULT GetFaceNumFromVertices(const Vertex* const triangle[3], int& face) const {
    return GetFaceNumFromVertices(triangle[0], triangle[1], triangle[2], face);
  }
  void ReplacePoint(const Vertex* old, Vertex* vertex);

  // Null at the border of the mesh, and for no face.
  QORVisTetrahedron* GetAdjacentTetrahedronFromFace(int face) const {
    return IsIndex(face) ? _neighbours[face] : nullptr;
  }
  QORVisTetrahedron* GetAdjacentTetrahedronFromOppositeVertex(const Vertex* vertex) const {
    return GetAdjacentTetrahedronFromFace(IndexOf(vertex));
  }
  HRESULT GetAdjacentTetrahedron(int face, QORVisTetrahedron*& neighbour) const;
  HRESULT SetAdjacentTetrahedron(int face, QORVisTetrahedron* neighbour);
  void ReplaceAdjacentTetrahedron(const QORVisTetrahedron* old, QORVisTetrahedron* neighbour);
  unsigned GetNumberOfNeighbour() const;
  // Makes them neighbours of each other if they share a face.
  void LinkWith(QORVisTetrahedron& other);
  // Whether it is new, or got other vertices, neighbours or walls, since it was last asked.
  bool IsChanged() const { return _isChanged; }
  void SetChanged() { _isChanged = true; }
  bool TakeChanged() { return std::exchange(_isChanged, false); }
  // Itself and all that have the vertex, or both ends of the edge, as far as neighbours lead.
  std::vector<QORVisTetrahedron*> GetCellsAround(const Vertex* a, const Vertex* b = nullptr);

  // Whether no edge is too short. Those that are, else the shortest ones, get the flag 0.
  static int ComputeValidity(const Vertex* const vertices[4]);
  int ComputeValidity(int edgeFlags[6]) const;
  int IsValid() const { return _state == Valid; }
  int IsRemoved() const { return _state == Removed; }
  void SetValid() { SetState(Valid); }
  void SetInvalid() { SetState(Invalid); }
  void SetInvalidAndRemoved() { SetState(Removed); }

  // Zones count from 1.
  int GetZoneNum() const { return _zone; }
  HRESULT GetZoneNum(int& zone) const { return zone = _zone, S_OK; }
  HRESULT SetZoneNum(int zone) { return _zone = zone, S_OK; }
  int IsZoneNumDefined() const { return _zone >= 0; }

  // The walls of its faces. Outside these two calls there are none, setters fail, and IsAdded is -1.
  void InitForFullZoneComputing() { _faces = std::make_unique<QORVisTetrahedronFaceSections>(); }
  void EmptyForFullZoneComputing() { _faces.reset(); }
  int IsAdded() const { return _faces ? _faces->isAdded : -1; }
  void SetAdded();
  const QORVisSectionIds& GetFaceSections(int face) const;
  HRESULT GetGeomAndSectionNumForFace(int face, QORRawCollint& geoms, QORRawCollint& sections) const;
  HRESULT AddGeomAndSectionNumToFace(int face, int geom, int section);
  void GetGeomAndSectionNumToFaceAsDone(int face, int& mark) const;
  void SetGeomAndSectionNumToFaceAsDone(int face, int mark);
  // Replaces the walls of the face, and marks it by them.
  HRESULT SetGeomAndSectionNumToFaceAsDone(const Vertex* const triangle[3], const QORVisSectionIds& sections);

  // A cut: all cells are intersected, then those that were undecided; each gets its children, and at last all
  // link them. Only cells that the plane comes near have a record of it; the others are never tested.
  void InitForSubdivision();
  void EndSubdivision();
  bool IsInSubdivision() const { return _cut != nullptr; }
  int IsTested() const { return _cut ? _cut->isTested : -1; }
  void SetTested();
  void UnsetTested();
  // Both mark the vertices on the plane, and share the points on their edges with all cells around these. The
  // second one makes only the points that it lacks to be divisible. Without a geometry the wall has no ends.
  CutResult IntersectWithPlane(const QORVisClippingGeom* geom, const QORMathPlane& plane, QORVisSectionId id);
  CutResult IntersectWithPlaneForLimitrophTetrahedron(const QORMathPlane& plane, QORVisSectionId id,
                                                      int& changed);
  // Between the vertices of two indices; null where the edge isn't cut.
  Vertex* GetEdgePoint(int a, int b) const;
  int CountEdgePointsAt(int index) const;
  // Three tetrahedra at most, or a pentahedron as one of the first two.
  HRESULT SetNewSubdivision(QORVisPolyhedron* child);
  HRESULT GetNewSubdivision(QORVisPolyhedron* children[3]) const;
  QORVisTetrahedronSubdivisionType GetSubdivisionType() const;
  // The tetrahedra that take its place so far; itself while it has no children.
  std::vector<QORVisTetrahedron*> GetPieces();
  // The piece, of its own or of a neighbour, that has this face.
  QORVisTetrahedron* GetSubTetraForFace(const Vertex* a, const Vertex* b, const Vertex* c);
  HRESULT ComputeNeighbourForChildren();

 private:
  enum State : uint8_t { Invalid, Valid, Removed };
  using Offsets = std::array<double, 4>;
  using EdgePoints = std::array<QORHolder<Vertex>, 6>;

  explicit QORVisTetrahedron(Vertex* const vertices[4]);

  static bool IsIndex(int index) { return index >= 0 && index < 4; }
  static int GetEdgeFromVertices(int a, int b);
  void SetState(State state) { _state = IsRemoved() ? Removed : state; }
  Offsets MarkVerticesOnPlane(const QORMathPlane& plane, QORVisSectionId id);
  EdgePoints ComputeIntersectionPoints(const Offsets& offsets, QORVisSectionId id) const;
  void UpdateNeighbourEdges(const EdgePoints& points);
  CutResult ClassifyEdgePoints() const;
  std::vector<QORVisTetrahedron*> GetPiecesAround();

  std::array<Vertex*, 4> _vertices;
  std::array<QORVisTetrahedron*, 4> _neighbours = {};
  std::unique_ptr<QORVisTetrahedronSubdivision> _cut;
  std::unique_ptr<QORVisTetrahedronFaceSections> _faces;
  int _zone = NoZone;
  State _state;
  bool _isChanged = true;
  bool _isGathered = false;  // during GetCellsAround
};
