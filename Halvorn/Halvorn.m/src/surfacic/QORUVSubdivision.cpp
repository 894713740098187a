#include "surfacic/QORUVSubdivision.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>

#include "surfacic/QORVizUVShapePrimitives.h"

namespace QORUVSubdivision {

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;

// The same from both ends.
Vector Between(const Vector& a, const Vector& b, int step, int steps) {
  return (a * (steps - step) + b * step) / steps;
}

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
  bool IsKnown() const { return IsRound() || (_shape && QORHolder<QORUVPlane>(_shape->GetPlane())); }

  Point Project(const Point& point) const {
    if (_sphere)
      return AtDistance(_sphere->GetCenter(), point - Point(_sphere->GetCenter()), _sphere->GetRadius(),
                        point);
    if (_cylinder) {
      const Vector radial = GetRadial(*_cylinder, point);
      return AtDistance(point - radial, radial, _cylinder->GetRadius(), point);
    }
    if (!_torus) return point;
    const Point core =
        AtDistance(_torus->GetCenter(), GetRadial(*_torus, point), _torus->GetMajorRadius(), point);
    return AtDistance(core, point - core, _torus->GetMinorRadius(), point);
  }

  // On the side of the estimate.
  QORMathVectorf GetNormal(const QORMathPointf& point, const Vector& estimate) const {
    QORMathVectorf exact;
    if (!IsRound() || FAILED(_shape->ComputeNormal(&point.x, &exact.x)))
      return QORMathVectorf(QORMathDirection(estimate));
    return Vector(exact) * estimate < 0 ? -exact : exact;
  }

 private:
  const QORHolder<QORUVGeometry> _shape;
  QORHolder<QORUVCylinder> _cylinder;
  QORHolder<QORUVSphere> _sphere;
  QORHolder<QORUVTore> _torus;
};

// What an edge or a line follows between its points: a circle, or cubics along its tangents.
class Curve {
 public:
  explicit Curve(QORVizUV3DEdge& edge) : _circle(FindCircle(edge)) {
    if (!_circle && edge.HasExplicitTangents()) TakeTangents(QORVizGetTangents(edge, nullptr, nullptr));
  }
  explicit Curve(QORVizUV3DLine& line) : _circle(FindCircle(line)) {
    if (!_circle && !dynamic_cast<QORVizUV3DCanonicalLine*>(&line)) TakeTangents(QORVizGetTangents(line));
  }

  bool IsCurved() const { return _circle || !_tangents.empty(); }

  // Between its points of these numbers, which lie at a and b.
  Point At(size_t first, size_t second, const Point& a, const Point& b, int step, int steps) const {
    if (step == 0) return a;
    const Point straight(Between(Vector(a), Vector(b), step, steps));
    if (_circle)
      return AtDistance(_circle->GetCenter(), GetRadial(*_circle, straight), _circle->GetRadius(), straight);
    if (std::max(first, second) >= _tangents.size()) return straight;
    const Vector chord = b - a;
    const auto getBend = [&](const Vector& tangent) {
      if (tangent == Vector()) return Vector();
      return QORMathDirection(tangent) * (tangent * chord < 0 ? -chord.Norm() : chord.Norm()) - chord;
    };
    const double t = double(step) / steps;
    return straight + (getBend(_tangents[first]) * (1 - t) - getBend(_tangents[second]) * t) * (t * (1 - t));
  }

 private:
  static QORUVCircle* FindCircle(QORVizPrimitive& primitive) {
    const QORHolder<QORUVGeometry> shape(primitive.GetGeometry());
    return shape ? shape->GetCircle() : nullptr;
  }
  void TakeTangents(const std::vector<float>& tangents) {
    for (size_t i = 0; i < tangents.size(); i += 3) _tangents.emplace_back(&tangents[i]);
  }

  QORHolder<QORUVCircle> _circle;
  std::vector<Vector> _tangents;
};

class FaceRefiner {
 public:
  FaceRefiner(QORViz3DFace& face, const QORVizVertexBuffer& buffer, int steps, Mesh& mesh);
  void AddTriangle(const std::array<unsigned, 3>& corners);

 private:
  // A piece of an edge, which runs from the vertex `from`.
  struct Border {
    size_t curve, segment;
    unsigned from;
  };

  static uint64_t GetKey(unsigned a, unsigned b) { return uint64_t{std::min(a, b)} << 32 | std::max(a, b); }
  Point GetPoint(unsigned vertex) const { return Point(_points + size_t{3} * vertex); }
  void FindSide(unsigned a, unsigned b, std::vector<Point>& points) const;
  Point GetInnerPoint(const int* weights, const Vector& flat) const;
  void AddIndices(uint32_t first);

  const Surface _surface;
  const float *const _points, *const _faceNormal;
  const QORVizVertexBuffer& _buffer;
  const int _steps;
  Mesh& _mesh;
  std::vector<Curve> _curves;
  std::unordered_map<uint64_t, Border> _borders;
  std::vector<Point> _sides[3];  // of the triangle at hand, each from its corner to the next
};

FaceRefiner::FaceRefiner(QORViz3DFace& face, const QORVizVertexBuffer& buffer, int steps, Mesh& mesh)
    : _surface(face),
      _points(buffer.GetVerticesReadOnly()),
      _faceNormal(face.GetNormalReadOnly()),
      _buffer(buffer),
      _steps(steps),
      _mesh(mesh) {
  auto* const withEdges = dynamic_cast<QORVizUV3DFace*>(&face);
  if (!withEdges) return;
  for (QORVizUV3DEdge* const edge : *withEdges->GetEdges()) {
    // Both sides of a seam project alike.
    if (edge->GetFace1() == edge->GetFace2()) continue;
    const std::vector<unsigned> vertices = edge->GetVerticesInFace(withEdges);
    for (size_t i = 1; i < vertices.size(); ++i)
      _borders[GetKey(vertices[i - 1], vertices[i])] = {_curves.size(), i - 1, vertices[i - 1]};
    _curves.emplace_back(*edge);
  }
}

void FaceRefiner::FindSide(unsigned a, unsigned b, std::vector<Point>& points) const {
  const auto found = _borders.find(GetKey(a, b));
  const bool isReversed = found != _borders.end() && found->second.from != a;
  const Point from = GetPoint(isReversed ? b : a), to = GetPoint(isReversed ? a : b);
  points.assign(1, from);
  for (int i = 1; i < _steps; ++i) {
    if (found == _borders.end()) {
      points.push_back(_surface.Project(Point(Between(Vector(from), Vector(to), i, _steps))));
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
    const int start = weights[k], end = weights[(k + 1) % 3];
    const int step = std::clamp((end * _steps + (start + end) / 2) / (start + end), 1, _steps - 1);
    const Vector bulge =
        Vector(side[step]) - Between(Vector(side.front()), Vector(side.back()), step, _steps);
    point += bulge * (double(start * end) / (step * (_steps - step)));
  }
  return _surface.Project(Point(point));
}

void FaceRefiner::AddTriangle(const std::array<unsigned, 3>& corners) {
  const unsigned highest = std::ranges::max(corners);
  if (highest >= _buffer.GetNumberOfVertices()) return;
  const Vector across =
      (GetPoint(corners[1]) - GetPoint(corners[0])) ^ (GetPoint(corners[2]) - GetPoint(corners[0]));
  if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) return;
  for (int k = 0; k < 3; ++k) FindSide(corners[k], corners[(k + 1) % 3], _sides[k]);
  const float* const normals =
      highest < _buffer.GetNumberOfNormals() ? _buffer.GetNormalsReadOnly() : nullptr;
  const float* const textures =
      _buffer.GetNumberOfTextureCoordinates() == 3 ? _buffer.GetTexturesReadOnly() : nullptr;
  AddIndices(static_cast<uint32_t>(_mesh.points.size()));
  for (int row = 0; row <= _steps; ++row) {
    for (int column = 0; column <= _steps - row; ++column) {
      const int weights[] = {_steps - row - column, column, row};
      const auto mix = [&](const float* values) {
        Vector sum;
        for (int k = 0; k < 3; ++k) sum += Vector(values + size_t{3} * corners[k]) * weights[k];
        return sum / _steps;
      };
      _mesh.points.emplace_back(row == 0          ? _sides[0][column]
                                : weights[0] == 0 ? _sides[1][row]
                                : column == 0     ? _sides[2][weights[0]]
                                                  : GetInnerPoint(weights, mix(_points)));
      _mesh.normals.push_back(_faceNormal
                                  ? QORMathVectorf(_faceNormal)
                                  : _surface.GetNormal(_mesh.points.back(), normals ? mix(normals) : across));
      if (textures) _mesh.textures.emplace_back(mix(textures));
    }
  }
}

// The vertices lie in rows, each one shorter than the one before.
void FaceRefiner::AddIndices(uint32_t first) {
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

void RefineFace(QORViz3DFace& face, const QORVizVertexBuffer& buffer, int steps, Mesh& mesh) {
  mesh.points.clear(), mesh.normals.clear(), mesh.textures.clear(), mesh.triangles.clear();
  QORViz3DFaceView view;
  if (!face.GetView(view) || !buffer.GetVerticesReadOnly()) return;
  FaceRefiner refiner(face, buffer, steps, mesh);
  view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) { refiner.AddTriangle({a, b, c}); });
}

bool RefineEdge(QORVizUV3DEdge& edge, const QORVizVertexBuffer& buffer, int steps,
                std::vector<QORMathPointf>& points) {
  points.clear();
  const float* const all = buffer.GetVerticesReadOnly();
  for (const unsigned vertex : edge.GetVerticesInFace(nullptr)) {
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
