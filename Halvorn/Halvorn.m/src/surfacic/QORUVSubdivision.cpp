/*
 * Refines the coarse triangles, edges and lines of UV primitives by laying new points on the
 * surface or curve beneath them. RefineFace hands the triangles of a face one by one to a
 * FaceRefiner, which finds the three sides of each, fills the rows of vertices between them, and
 * after the last one checks a flat face for folds. Sides that belong to an edge follow a Curve,
 * the others a Surface. RefineEdge and RefineLine send their points through the same Curve
 * arithmetic. Step counts are used as divisors, so they must be at least 1.
 */
#include "surfacic/QORUVSubdivision.h"

#include <algorithm>
#include <complex>
#include <cstdlib>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>

#include "mesh/QORFillRings.h"
#include "mesh/QORVizFaceVertices.h"
#include "surfacic/QORVizUVShapePrimitives.h"

namespace QORUVSubdivision {

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;

// The same from both ends.
Vector Between(const Vector& a, const Vector& b, int step, int steps) {
  // Weighting both ends, rather than adding a share of b - a to a, gives the same sum when the
  // ends and the step are swapped. Two triangles that walk a common side in opposite directions
  // thus get equal points.
  return (a * (steps - step) + b * step) / steps;
}

// Along the shorter arc, as a point of the unit circle; the same from both ends, too.
std::complex<double> BetweenDirections(const std::complex<double>& a, const std::complex<double>& b, int step,
                                       int steps) {
  // Keeps the division finite for a zero direction, which then adds nothing to the middle.
  constexpr double least = 1e-30;
  const std::complex middle = a / std::max(std::abs(a), least) + b / std::max(std::abs(b), least);
  // Angles are taken from the middle direction, so that they do not jump at 180 degrees. For 170
  // and -170 degrees the middle is 180, the angles are -10 and 10, and halfway comes out at 180
  // instead of 0.
  const auto getAngle = [&](const std::complex<double>& direction) {
    return std::arg(direction * std::conj(middle));
  };
  return std::polar(1.0, std::arg(middle) + (getAngle(a) * (steps - step) + getAngle(b) * step) / steps);
}

// Takes the part along the axis off the offset from the centre; what remains is square to the
// axis, and its length is the distance from it.
Vector GetRadial(const QORUVRoundGeometry& shape, const Point& point) {
  const QORMathDirection axis(shape.GetAxis());
  const Vector offset = point - Point(shape.GetCenter());
  return offset - axis * (offset * axis);
}

// A point at a centre has no way to go.
Point AtDistance(const Point& center, const Vector& towards, double distance, const Point& fallback) {
  return towards == Vector() ? fallback : center + towards * (distance / towards.Norm());
}

// What a face lies on. Planes need no projection, and of cones nothing is known.
class Surface {
 public:
  explicit Surface(QORViz3DFace& face) : _shape(face.GetGeometry()) {
    if (!_shape) return;
    _cylinder.reset(_shape->GetCylinder()), _sphere.reset(_shape->GetSphere()),
        _torus.reset(_shape->GetTore());
  }

  bool IsRound() const { return _cylinder || _sphere || _torus; }
  bool IsFlat() const { return _shape && QORHolder<QORUVPlane>(_shape->GetPlane()); }
  bool IsKnown() const { return IsRound() || IsFlat(); }

  // A cylinder keeps the height of the point, since point - radial is its foot on the axis. A
  // plane or an unknown surface gives the point back unchanged.
  Point Project(const Point& point) const {
    if (_sphere)
      return AtDistance(_sphere->GetCenter(), point - Point(_sphere->GetCenter()), _sphere->GetRadius(),
                        point);
    if (_cylinder) {
      const Vector radial = GetRadial(*_cylinder, point);
      return AtDistance(point - radial, radial, _cylinder->GetRadius(), point);
    }
    if (!_torus) return point;
    // The nearest point of the circle in the middle of the tube; the minor radius is then measured
    // from there. With radii 10 and 2 about the z axis, (13, 0, 0) has its core at (10, 0, 0) and
    // lands on (12, 0, 0). A point on the axis is its own core and stays where it is.
    const Point core =
        AtDistance(_torus->GetCenter(), GetRadial(*_torus, point), _torus->GetMajorRadius(), point);
    return AtDistance(core, point - core, _torus->GetMinorRadius(), point);
  }

  // Between two points of it; the same from both ends.
  Point Between(const Point& a, const Point& b, int step, int steps) const {
    if (_torus) return BetweenOnTorus(a, b, step, steps);
    return Project(Point(QORUVSubdivision::Between(Vector(a), Vector(b), step, steps)));
  }

  // On the side of the estimate.
  QORMathVectorf GetNormal(const QORMathPointf& point, const Vector& estimate) const {
    // The geometry does not know which side of it the face shows, so its normal is turned to agree
    // with the estimate. Without a round shape, or when the computation fails, the estimate itself
    // is used at unit length.
    QORMathVectorf exact;
    if (!IsRound() || FAILED(_shape->ComputeNormal(&point.x, &exact.x)))
      return QORMathVectorf(QORMathDirection(estimate));
    return Vector(exact) * estimate < 0 ? -exact : exact;
  }

 private:
  // The middle of the chord may lie nearer to the other side of a thin ring.
  Point BetweenOnTorus(const Point& a, const Point& b, int step, int steps) const;

  const QORHolder<QORUVGeometry> _shape;
  QORHolder<QORUVCylinder> _cylinder;
  QORHolder<QORUVSphere> _sphere;
  QORHolder<QORUVTore> _torus;
};

// Splits each point into two angles, the turn about the axis and the rise around the tube, and
// moves each along its shorter arc. With radii 10 and 2, two outermost points a quarter turn apart
// have rise 0, so the point halfway lies at 45 degrees and 12 from the axis.
Point Surface::BetweenOnTorus(const Point& a, const Point& b, int step, int steps) const {
  const Point center(_torus->GetCenter());
  const Vector z{QORMathDirection(_torus->GetAxis())};
  // The helper axis is chosen not to be near z, as their cross product would then vanish. Which x
  // results does not matter: turns are measured and laid out in the same frame, and it depends on
  // the torus alone.
  const Vector x{QORMathDirection(z ^ (std::abs(z.x) < 0.5 ? Vector(1, 0, 0) : Vector(0, 1, 0)))}, y = z ^ x;
  const auto getTurn = [&](const Point& point) {
    const Vector out = point - center;
    return std::complex<double>(out * x, out * y);
  };
  // The real part tells how far the point lies outside the core circle, the imaginary part how
  // high above its plane.
  const auto getRise = [&](const Point& point) {
    return std::complex<double>(std::abs(getTurn(point)) - _torus->GetMajorRadius(), (point - center) * z);
  };
  const std::complex turn = BetweenDirections(getTurn(a), getTurn(b), step, steps);
  const std::complex rise =
      BetweenDirections(getRise(a), getRise(b), step, steps) * double{_torus->GetMinorRadius()};
  return center + (x * turn.real() + y * turn.imag()) * (_torus->GetMajorRadius() + rise.real()) +
         z * rise.imag();
}

// What an edge or a line follows between its points: a circle, or cubics along its tangents.
class Curve {
 public:
  explicit Curve(QORVizUV3DEdge& edge) : _circle(FindCircle(edge)) {
    // Tangents are read only when there is no circle, which describes the curve exactly.
    if (!_circle && edge.HasExplicitTangents()) TakeTangents(QORVizGetTangents(edge, nullptr, nullptr));
  }
  explicit Curve(QORVizUV3DLine& line) : _circle(FindCircle(line)) {
    if (!_circle && !dynamic_cast<QORVizUV3DCanonicalLine*>(&line)) TakeTangents(QORVizGetTangents(line));
  }

  bool IsCurved() const { return _circle || !_tangents.empty(); }

  // Between its points of these numbers, which lie at a and b.
  Point At(size_t first, size_t second, const Point& a, const Point& b, int step, int steps) const {
    // Answers the vertex itself, untouched by rounding or projection. The last step has no such
    // case, so callers append the end point on their own and ask only for steps below the count.
    if (step == 0) return a;
    const Point straight(Between(Vector(a), Vector(b), step, steps));
    if (_circle)
      return AtDistance(_circle->GetCenter(), GetRadial(*_circle, straight), _circle->GetRadius(), straight);
    // A piece that lacks a tangent at either end stays straight.
    if (std::max(first, second) >= _tangents.size()) return straight;
    const Vector chord = b - a;
    // Scales the tangent to the length of the chord, turns it to run along the chord and takes the
    // chord off, so that its sign and length do not matter. A zero tangent bends nothing.
    const auto getBend = [&](const Vector& tangent) {
      if (tangent == Vector()) return Vector();
      return QORMathDirection(tangent) * (tangent * chord < 0 ? -chord.Norm() : chord.Norm()) - chord;
    };
    const double t = double(step) / steps;
    // A cubic Hermite curve, written as its deviation from the chord. From (0, 0, 0) to (1, 0, 0),
    // with tangents 45 degrees up at the start and 45 degrees down at the end, the middle comes to
    // about (0.5, 0.177, 0).
    return straight + (getBend(_tangents[first]) * (1 - t) - getBend(_tangents[second]) * t) * (t * (1 - t));
  }

 private:
  static QORUVCircle* FindCircle(QORVizPrimitive& primitive) {
    const QORHolder<QORUVGeometry> shape(primitive.GetGeometry());
    return shape ? shape->GetCircle() : nullptr;
  }
  // Reads three floats at a time, one tangent for each point of the curve, so the size must be a
  // multiple of three.
  void TakeTangents(const std::vector<float>& tangents) {
    for (size_t i = 0; i < tangents.size(); i += 3) _tangents.emplace_back(&tangents[i]);
  }

  QORHolder<QORUVCircle> _circle;
  std::vector<Vector> _tangents;
};

// Keeps references to the buffer and the mesh and bare pointers to the coordinates, so all of
// these must outlive it. The mesh must be empty at the start, because IsFolded looks at all its
// triangles.
class FaceRefiner {
 public:
  FaceRefiner(QORViz3DFace& face, const QORViz3DFaceView& view, const QORVizVertexBuffer& buffer,
              const float* textures, int steps, Mesh& mesh);
  void AddTriangle(const std::array<unsigned, 3>& corners);
  // After the last one. Where a border bends deep into narrow triangles, these fold; then the outline of a
  // flat face is filled anew.
  void Unfold(const QORViz3DFaceView& face);

 private:
  // A piece of an edge, which runs from the vertex `from`.
  struct Border {
    // The segment is the number of the piece's first point in its edge, and so also the place of
    // that point's tangent.
    size_t curve, segment;
    unsigned from;
  };

  // The smaller number goes into the upper half, so that 7, 3 and 3, 7 give one key.
  static uint64_t GetKey(unsigned a, unsigned b) { return uint64_t{std::min(a, b)} << 32 | std::max(a, b); }
  Point GetPoint(unsigned vertex) const { return Point(_points + size_t{3} * vertex); }
  void FindSide(unsigned a, unsigned b, std::vector<Point>& points) const;
  Point GetInnerPoint(const int* weights, const Vector& flat) const;
  void AddVertex(const Point& point, const std::array<unsigned, 3>& corners, const int* weights);
  void AddIndices(uint32_t first);
  bool IsFolded() const;
  // Takes a ring off the outline, and answers the number of its points.
  int AddRing();

  const Surface _surface;
  const float* const _points;
  const QORVizFaceVertices _vertices;
  const QORVizVertexBuffer& _buffer;
  const float* const _textures;
  const int _steps;
  Mesh& _mesh;
  std::vector<Curve> _curves;
  std::unordered_map<uint64_t, Border> _borders;
  std::vector<Point> _sides[3];  // of the triangle at hand, each from its corner to the next
  Vector _across, _area;         // twice the size along the normal: of this triangle, and of all
  std::multimap<unsigned, unsigned> _outline;  // sides of one triangle only, from both ends
};

FaceRefiner::FaceRefiner(QORViz3DFace& face, const QORViz3DFaceView& view, const QORVizVertexBuffer& buffer,
                         const float* textures, int steps, Mesh& mesh)
    : _surface(face),
      _points(buffer.GetVerticesReadOnly()),
      _vertices(view, &buffer),
      _buffer(buffer),
      _textures(textures),
      _steps(steps),
      _mesh(mesh) {
  // Other kinds of face have no edges to offer; all their sides then follow the surface.
  auto* const withEdges = dynamic_cast<QORVizUV3DFace*>(&face);
  if (!withEdges) return;
  for (QORVizUV3DEdge* const edge : *withEdges->GetEdges()) {
    // Both sides of a seam project alike.
    if (edge->GetFace1() == edge->GetFace2()) continue;
    const std::vector<unsigned> vertices = edge->GetVerticesInFace(withEdges);
    // The curve is appended after its pieces, so the size of the list is already its number here.
    // Vertices 4, 9, 12 give the pieces 4-9 with segment 0 and 9-12 with segment 1.
    for (size_t i = 1; i < vertices.size(); ++i)
      _borders[GetKey(vertices[i - 1], vertices[i])] = {_curves.size(), i - 1, vertices[i - 1]};
    _curves.emplace_back(*edge);
  }
}

// Fills in steps + 1 points from a to b, both ends included. A border is computed in the direction
// of its edge, in which the tangents are numbered, and turned round afterwards, so both directions
// give the same bits.
void FaceRefiner::FindSide(unsigned a, unsigned b, std::vector<Point>& points) const {
  const auto found = _borders.find(GetKey(a, b));
  const bool isReversed = found != _borders.end() && found->second.from != a;
  const Point from = GetPoint(isReversed ? b : a), to = GetPoint(isReversed ? a : b);
  points.assign(1, from);
  for (int i = 1; i < _steps; ++i) {
    if (found == _borders.end()) {
      points.push_back(_surface.Between(from, to, i, _steps));
    } else {
      const Border& border = found->second;
      points.push_back(_curves[border.curve].At(border.segment, border.segment + 1, from, to, i, _steps));
    }
  }
  points.push_back(to);
  if (isReversed) std::ranges::reverse(points);
}

// It takes a share of the bulge of each side: else triangles would fold where a border bends inwards.
Point FaceRefiner::GetInnerPoint(const int* weights, const Vector& flat) const {
  Vector point = flat;
  for (int k = 0; k < 3; ++k) {
    const std::vector<Point>& side = _sides[k];
    // Both weights are at least 1 here, because points on the sides do not come this way; the
    // divisions below rely on it.
    const int start = weights[k], end = weights[(k + 1) % 3];
    // The place on the side that divides it in the same ratio, rounded to a whole step and kept
    // off the ends, where the divisor below would be 0. With 4 steps, weights 1 and 2 give (8 + 1)
    // / 3 = 3.
    const int step = std::clamp((end * _steps + (start + end) / 2) / (start + end), 1, _steps - 1);
    const Vector bulge =
        Vector(side[step]) - Between(Vector(side.front()), Vector(side.back()), step, _steps);
    // The share is 1 on the side itself and falls to 0 towards the other two, so the inner points
    // join the sides smoothly.
    point += bulge * (double(start * end) / (step * (_steps - step)));
  }
  return _surface.Project(Point(point));
}

void FaceRefiner::AddVertex(const Point& point, const std::array<unsigned, 3>& corners, const int* weights) {
  // The weights add up to the number of steps, which makes this a weighted mean.
  const auto mix = [&](const float* values) {
    Vector sum;
    for (int k = 0; k < 3; ++k) sum += Vector(values + size_t{3} * corners[k]) * weights[k];
    return sum / _steps;
  };
  const float *const faceNormal = _vertices.GetFaceNormal(), *const normals = _vertices.GetNormals().data();
  _mesh.points.emplace_back(point);
  // The point has to be stored first, as the normal is computed at the stored float position. A
  // flat face's own normal goes first, then the mixed vertex normals, then the direction of the
  // triangle.
  _mesh.normals.push_back(faceNormal
                              ? QORMathVectorf(faceNormal)
                              : _surface.GetNormal(_mesh.points.back(), normals ? mix(normals) : _across));
  if (_textures) _mesh.textures.emplace_back(mix(_textures));
}

void FaceRefiner::AddTriangle(const std::array<unsigned, 3>& corners) {
  const auto [a, b, c] = corners;
  // Unfold skips triangles by the same test; if they differed, its outline would not match what
  // was refined here.
  if (std::ranges::max(corners) >= _buffer.GetNumberOfVertices() || a == b || b == c || c == a) return;
  _across = (GetPoint(b) - GetPoint(a)) ^ (GetPoint(c) - GetPoint(a));
  _area += _across;
  for (int k = 0; k < 3; ++k) FindSide(corners[k], corners[(k + 1) % 3], _sides[k]);
  // Comes before the vertices, while the size of the list is still the number of the first one.
  AddIndices(static_cast<uint32_t>(_mesh.points.size()));
  // Row 0 is the side from a to b, and the last row is c alone. With 4 steps there are 5 + 4 + 3 +
  // 2 + 1 = 15 vertices.
  for (int row = 0; row <= _steps; ++row) {
    for (int column = 0; column <= _steps - row; ++column) {
      const int weights[] = {_steps - row - column, column, row};
      const auto getInner = [&] {
        const Vector flat = Vector(GetPoint(a)) * weights[0] + Vector(GetPoint(b)) * weights[1] +
                            Vector(GetPoint(c)) * weights[2];
        return GetInnerPoint(weights, flat / _steps);
      };
      // The third side runs from c to a, so it is indexed by the weight of a: row 1, column 0 of 4
      // steps has the weights 3, 0, 1 and takes the point three steps from c.
      AddVertex(row == 0          ? _sides[0][column]
                : weights[0] == 0 ? _sides[1][row]
                : column == 0     ? _sides[2][weights[0]]
                                  : getInner(),
                corners, weights);
    }
  }
}

// A small triangle that faces against the sum of the coarse ones is folded. This holds for flat
// faces only, where all should face one way.
bool FaceRefiner::IsFolded() const {
  const std::vector<QORMathPointf>& points = _mesh.points;
  for (size_t i = 0; i < _mesh.triangles.size(); i += 3) {
    const Point a = points[_mesh.triangles[i]], b = points[_mesh.triangles[i + 1]],
                c = points[_mesh.triangles[i + 2]];
    if (((b - a) ^ (c - a)) * _area < 0) return true;
  }
  return false;
}

// Walks from side to side until it is back at the start. Sides that meet in pairs cancel, so each
// vertex keeps an even number of them and the walk cannot get stuck on the way.
int FaceRefiner::AddRing() {
  const size_t first = _mesh.points.size();
  const auto take = [this](unsigned from, unsigned to) {
    auto side = _outline.find(from);
    while (side->second != to) ++side;
    _outline.erase(side);
  };
  const unsigned start = _outline.begin()->first;
  unsigned from = start;
  do {
    const unsigned to = _outline.find(from)->second;
    // Both entries go, or the walk could turn back along the side it came by.
    take(from, to), take(to, from);
    FindSide(from, to, _sides[0]);
    // The end of each side is left to the next one as its start, so a ring of 4 sides with 4 steps
    // has 16 points and no duplicates.
    for (int step = 0; step < _steps; ++step) {
      const int weights[] = {_steps - step, step, 0};
      AddVertex(_sides[0][step], {from, to, to}, weights);
    }
    from = to;
  } while (from != start);
  return static_cast<int>(_mesh.points.size() - first);
}

void FaceRefiner::Unfold(const QORViz3DFaceView& face) {
  const auto isCurved = [](const Curve& curve) { return curve.IsCurved(); };
  if (_steps < 2 || !_surface.IsFlat() || std::ranges::none_of(_curves, isCurved) || !IsFolded()) return;
  std::set<std::pair<unsigned, unsigned>> sides;
  face.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
    if (std::max({a, b, c}) >= _buffer.GetNumberOfVertices() || a == b || b == c || c == a) return;
    for (const auto& side : {std::minmax(a, b), std::minmax(b, c), std::minmax(c, a)}) {
      // A side met a second time is taken out again. Triangles 0 1 2 and 0 2 3 cancel the side 0-2
      // and leave the four outer ones.
      if (const auto [place, isNew] = sides.insert(side); !isNew) sides.erase(place);
    }
  });
  if (sides.empty()) return;  // triangles of a damaged file may lie on one another
  for (const auto& [a, b] : sides) _outline.emplace(a, b), _outline.emplace(b, a);
  // The rings are written into an empty mesh, whose points are then numbered from 0 as the filling
  // needs; the folded mesh is kept in case the filling yields nothing.
  Mesh folded = std::exchange(_mesh, {});
  // No triangle is at hand for the ring vertices, so the sum stands in as the estimate of their
  // normals.
  _across = _area;
  std::vector<int> counts;
  while (!_outline.empty()) counts.push_back(AddRing());
  // Holes are rings like the outer border, and the even-odd rule needs neither an order nor a
  // direction of them. The new triangles use border points only, which is enough in a plane.
  const std::vector<int> triangles = QORFillRings({&_mesh.points[0].x, 3 * _mesh.points.size()}, counts,
                                                  {_area.x, _area.y, _area.z}, QORFillRule::EvenOdd);
  _mesh.triangles.assign(triangles.begin(), triangles.end());
  if (triangles.empty()) _mesh = std::move(folded);
}

// The vertices lie in rows, each one shorter than the one before.
void FaceRefiner::AddIndices(uint32_t first) {
  // With 2 steps the rows start at 0, 3 and 5, which gives 0 1 3, 1 4 3, 1 2 4 and 3 4 5, all
  // wound like the coarse triangle.
  for (uint32_t length = _steps + 1; length > 1; first += length--) {
    for (uint32_t here = first, above = first + length; here < first + length - 1; ++here, ++above) {
      _mesh.triangles.insert(_mesh.triangles.end(), {here, here + 1, above});
      if (here < first + length - 2)
        _mesh.triangles.insert(_mesh.triangles.end(), {here + 1, above + 1, above});
    }
  }
}

bool RefinePolyline(const Curve& curve, bool isClosed, int steps, std::vector<QORMathPointf>& points) {
  if (!curve.IsCurved() || points.size() < 2) return false;
  const std::vector<QORMathPointf> coarse = std::exchange(points, {});
  // A closed line has one piece more, from the last point back to the first. With 4 steps, 3
  // points become 9 when open and 13 when closed, the first one being repeated at the end.
  for (size_t i = 0; i < coarse.size() - !isClosed; ++i) {
    const size_t next = (i + 1) % coarse.size();
    for (int step = 0; step < steps; ++step)
      points.emplace_back(curve.At(i, next, coarse[i], coarse[next], step, steps));
  }
  points.push_back(isClosed ? coarse.front() : coarse.back());
  return true;
}

}  // namespace

bool IsRound(QORViz3DFace& face) {
  const auto* const withEdges = dynamic_cast<QORVizUV3DFace*>(&face);
  const auto isCurved = [](QORVizUV3DEdge* edge) { return Curve(*edge).IsCurved(); };
  return Surface(face).IsRound() || (withEdges && std::ranges::any_of(*withEdges->GetEdges(), isCurved));
}

bool CanRefine(QORViz3DFace& face) {
  return Surface(face).IsKnown() || IsRound(face);
}

void RefineFace(QORViz3DFace& face, const QORVizVertexBuffer& buffer, const float* textures, int steps,
                Mesh& mesh) {
  // Done before the checks, so that a face without a view or vertices leaves an empty mesh and not
  // an old one.
  mesh.points.clear(), mesh.normals.clear(), mesh.textures.clear(), mesh.triangles.clear();
  QORViz3DFaceView view;
  if (!face.GetView(view) || !buffer.GetVerticesReadOnly()) return;
  FaceRefiner refiner(face, view, buffer, textures, steps, mesh);
  view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) { refiner.AddTriangle({a, b, c}); });
  refiner.Unfold(view);
}

bool RefineEdge(QORVizUV3DEdge& edge, const QORVizVertexBuffer& buffer, int steps,
                std::vector<QORMathPointf>& points) {
  points.clear();
  const float* const all = buffer.GetVerticesReadOnly();
  for (const unsigned vertex : edge.GetVerticesInFace(nullptr)) {
    // One index outside the buffer drops the whole edge, as the pieces around the gap would join
    // the wrong points.
    if (!all || vertex >= buffer.GetNumberOfVertices()) return points.clear(), false;
    points.emplace_back(all + size_t{3} * vertex);
  }
  return RefinePolyline(Curve(edge), false, steps, points);
}

bool RefineLine(QORVizUV3DLine& line, int steps, std::vector<QORMathPointf>& points) {
  const float* coarse;
  unsigned count, kind;
  line.GetReadOnly(&coarse, &count, &kind);
  points.clear();
  for (size_t i = 0; coarse && i < count; ++i) points.emplace_back(coarse + 3 * i);
  // Two points are one curve, whatever the kind.
  return (kind != QORLineSegments || count == 2) &&
         RefinePolyline(Curve(line), kind >= QORLineClosed, steps, points);
}

}  // namespace QORUVSubdivision
