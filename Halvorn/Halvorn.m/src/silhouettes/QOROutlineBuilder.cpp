#include "silhouettes/QOROutlineBuilder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <numeric>
#include <span>
#include <string_view>
#include <utility>

#include "Math/QORTolerance.h"
#include "System/QORNewOrThrow.h"
#include "mesh/QORViz3DFace.h"
#include "primitives/QOR3DLineGP.h"
#include "render/QORRender.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

struct Vector {
  double x, y, z;
};

Vector Subtract(const float a[3], const float b[3]) {
  return {double{a[0]} - b[0], double{a[1]} - b[1], double{a[2]} - b[2]};
}

double Dot(const Vector& u, const Vector& v) {
  return u.x * v.x + u.y * v.y + u.z * v.z;
}

Vector GetNormal(const float a[3], const float b[3], const float c[3]) {
  const Vector u = Subtract(b, a), v = Subtract(c, b);
  return {u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x};
}

// By the angle, so that neither the size of a triangle nor the distance of the eye counts.
bool IsAgainst(const Vector& sight, const Vector& normal) {
  const double product = Dot(sight, normal);
  return product < 0 && product * product > QORGetDefaultTolerance().GetSquareEpsilon() * Dot(sight, sight) *
                                                Dot(normal, normal);
}

// Three floats as they are stored; a rotation for each corner keeps them apart.
uint64_t GetBits(const float point[3]) {
  uint64_t xy;
  uint32_t z;
  std::memcpy(&xy, point, sizeof xy);
  std::memcpy(&z, point + 2, sizeof z);
  return xy + std::rotl(uint64_t{z}, 29);
}

void AddTo(uint64_t& content, const float a[3], const float b[3], const float c[3]) {
  content =
      (content ^ (GetBits(a) + std::rotl(GetBits(b), 17) + std::rotl(GetBits(c), 41))) * 0x9E3779B97F4A7C15;
}

// Gives points that lie closer than a distance to each other one number.
class PointIndex {
 public:
  using Point = std::array<float, 3>;

  PointIndex(std::vector<Point>& points, size_t expected, double distance, double extent)
      : _points(points),
        _distance(distance),
        _scale(1 / std::max({CellSize * distance, extent / MostCells, std::numeric_limits<double>::min()})),
        _cells(std::bit_ceil(expected + 1), None) {}

  int Add(const Point& point) {
    // The cells around the point, and a bit for each axis along which there are two.
    int64_t cells[2][3];
    int straddled = 0;
    for (int i = 0; i < 3; ++i) {
      cells[0][i] = GetCell(point[i] - _distance);
      cells[1][i] = GetCell(point[i] + _distance);
      if (cells[0][i] != cells[1][i]) straddled |= 1 << i;
    }
    for (int corner = 0; corner < 8; ++corner) {
      if (corner & ~straddled) continue;
      const int found = Find(point, cells[corner & 1][0], cells[corner >> 1 & 1][1], cells[corner >> 2][2]);
      if (found != None) return found;
    }
    int& first = GetFirst(GetCell(point[0]), GetCell(point[1]), GetCell(point[2]));
    _points.push_back(point);
    _next.push_back(first);
    return first = static_cast<int>(_points.size() - 1);
  }

 private:
  static constexpr int None = -1;
  static constexpr double CellSize = 64;  // distances, so that most points look into one cell

  static constexpr double MostCells = 1e9;  // from the origin

  // Round coordinates, which are common, lie well inside a cell.
  int64_t GetCell(double coordinate) const {
    return static_cast<int64_t>(std::floor(coordinate * _scale + 0.37));
  }
  int& GetFirst(int64_t x, int64_t y, int64_t z) {
    const uint64_t hash = x * 0x9E3779B97F4A7C15 + y * 0xC2B2AE3D27D4EB4F + z * 0x165667B19E3779F9u;
    return _cells[(hash ^ hash >> 32) & (_cells.size() - 1)];
  }
  int Find(const Point& point, int64_t x, int64_t y, int64_t z) {
    for (int i = GetFirst(x, y, z); i != None; i = _next[i]) {
      const Point& other = _points[i];
      if (std::abs(point[0] - other[0]) <= _distance && std::abs(point[1] - other[1]) <= _distance &&
          std::abs(point[2] - other[2]) <= _distance)
        return i;
    }
    return None;
  }

  std::vector<Point>& _points;
  const double _distance, _scale;
  std::vector<int> _cells, _next;
};

}  // namespace

QOROutlineBuilder::QOROutlineBuilder() = default;
QOROutlineBuilder::~QOROutlineBuilder() = default;

void QOROutlineBuilder::SetViewingParameters(const float eye[3], const float sight[3], int perspective) {
  std::copy_n(eye, 3, _eye);
  std::copy_n(sight, 3, _sight);
  _isPerspective = perspective != 0;
  _pixelSize = 0;
  // The faces of a view that never got its outlines.
  if (!_table.isBuilt) DropFacesFrom(0);
  _nextFace = 0;
}

void QOROutlineBuilder::SetView(QORRender& render, const QOR3DViewpoint& viewpoint) {
  float scale = 1;
  render.GetToleranceScale(scale);
  SetToleranceScale(scale);
  const bool isPerspective = viewpoint.GetProjectionType() == QORProjectionPerspective;
  SetViewingParameters(&viewpoint.GetOrigin().x, &viewpoint.GetSightDirection().x, isPerspective);
  const float distance = viewpoint.GetFocusDistance();
  _pixelSize =
      render.GetPixelFromModelRatio(viewpoint.GetOrigin() + viewpoint.GetSightDirection() * distance) /
      (isPerspective ? distance : 1);
}

void QOROutlineBuilder::SightVector(const float point[3], float sight[3]) const {
  for (int i = 0; i < 3; ++i) sight[i] = _isPerspective ? point[i] - _eye[i] : _sight[i];
}

void QOROutlineBuilder::TriangleNormalDirection(const float a[3], const float b[3], const float c[3],
                                                float normal[3]) {
  const Vector direction = GetNormal(a, b, c);
  normal[0] = static_cast<float>(direction.x);
  normal[1] = static_cast<float>(direction.y);
  normal[2] = static_cast<float>(direction.z);
}

bool QOROutlineBuilder::IsFront(const float point[3], const float normal[3]) const {
  float sight[3];
  SightVector(point, sight);
  return IsAgainst({sight[0], sight[1], sight[2]}, {normal[0], normal[1], normal[2]});
}

// Faces.

// Nearly all triangles are decided in single precision.
[[gnu::always_inline]] inline QOROutlineBuilder::Facing QOROutlineBuilder::GetFacing(const float a[3],
                                                                                     const float b[3],
                                                                                     const float c[3]) const {
  struct Vector {
    float x, y, z;
    float GetSize() const { return std::abs(x) + std::abs(y) + std::abs(z); }
  };
  const Vector u{b[0] - a[0], b[1] - a[1], b[2] - a[2]}, v{c[0] - a[0], c[1] - a[1], c[2] - a[2]};
  const Vector sight = _isPerspective ? Vector{a[0] - _eye[0], a[1] - _eye[1], a[2] - _eye[2]}
                                      : Vector{_sight[0], _sight[1], _sight[2]};
  const float facing = (u.y * v.z - u.z * v.y) * sight.x + (u.z * v.x - u.x * v.z) * sight.y +
                       (u.x * v.y - u.y * v.x) * sight.z;
  constexpr float Rounding = 1e-6f;
  if (std::abs(facing) > Rounding * sight.GetSize() * u.GetSize() * v.GetSize()) [[likely]]
    return facing < 0 ? Towards : Away;
  return LookClosely(a, b, c);
}

QOROutlineBuilder::Facing QOROutlineBuilder::LookClosely(const float a[3], const float b[3],
                                                         const float c[3]) const {
  const Vector normal = GetNormal(a, b, c);
  if (!std::isfinite(Dot(normal, normal))) return Unsound;
  const Vector sight = _isPerspective ? Subtract(a, _eye) : Vector{_sight[0], _sight[1], _sight[2]};
  return IsAgainst(sight, normal) ? Towards : Away;
}

void QOROutlineBuilder::ForEachTriangle(const float* vertices, unsigned vertexCount,
                                        const QORViz3DFaceView& face, auto f) const {
  const auto look = [&](size_t a, size_t b, size_t c) {
    if (a >= vertexCount || b >= vertexCount || c >= vertexCount) return;
    const float *const p = vertices + 3 * a, *const q = vertices + 3 * b, *const r = vertices + 3 * c;
    if (const Facing facing = GetFacing(p, q, r); facing != Unsound) f(p, q, r, facing == Towards);
  };
  // Large meshes are lists of plain numbers.
  if (face.packed && face.indexType == 2 && face.count[face.Strips] + face.count[face.Fans] == 0) {
    const auto* const indices = static_cast<const uint32_t*>(face.indices[face.Triangles]);
    for (size_t i = 0; i < size_t{3} * face.count[face.Triangles]; i += 3)
      look(indices[i], indices[i + 1], indices[i + 2]);
  } else {
    face.ForEachTriangle(look);
  }
}

void QOROutlineBuilder::AddTesselation(const float* vertices, unsigned vertexCount,
                                       const QORViz3DFaceView& view, const void* tag) try {
  if (!vertices || vertexCount == 0) return;
  if (_table.isBuilt && _nextFace < _table.faces.size() && TurnFace(vertices, vertexCount, view)) {
    _table.faces[_nextFace++].tag = tag;
    return;
  }
  if (_nextFace == 0 && TakeOtherTable(vertices, vertexCount, view)) {
    _table.faces[_nextFace++].tag = tag;
    return;
  }
  DropFacesFrom(_nextFace++);
  Face face{tag, _table.triangles.size(), 0};
  // The triangles of the face share the points of its vertices.
  size_t first = vertexCount, last = 0;
  view.ForEachTriangle([&](size_t a, size_t b, size_t c) {
    first = std::min({first, a, b, c});
    last = std::max({last, a, b, c});
  });
  last = std::min<size_t>(last, vertexCount - 1);
  const bool isDense = first <= last && last - first < size_t{8} * view.GetIndexCount();
  std::vector<int> numbers(isDense ? last - first + 1 : 0, None);
  const auto add = [&](const float* corner) {
    int own = None;
    int& number = isDense ? numbers[(corner - vertices) / 3 - first] : own;
    if (number == None) {
      number = static_cast<int>(_table.points.size());
      _table.points.push_back({corner[0], corner[1], corner[2]});
    }
    return number;
  };
  ForEachTriangle(vertices, vertexCount, view,
                  [&](const float* a, const float* b, const float* c, bool isFront) {
                    _table.triangles.push_back({add(a), add(b), add(c)});
                    _table.isFront.push_back(isFront);
                    AddTo(face.content, a, b, c);
                  });
  _table.faces.push_back(face);
} catch (...) {
  ClearOutlinesTables();
  throw;
}

void QOROutlineBuilder::AddTesselation(const float* vertices, const int* triangles, int triangleCount,
                                       const int* strips, const int* stripLengths, int stripCount,
                                       const int* fans, const int* fanLengths, int fanCount,
                                       const void* tag) {
  QORViz3DFaceView view;
  const int* const indices[] = {triangles, strips, fans};
  const int* const lengths[] = {nullptr, stripLengths, fanLengths};
  const int counts[] = {triangleCount, stripCount, fanCount};
  for (int i = 0; i < 3; ++i) {
    if (!indices[i] || counts[i] <= 0) continue;
    view.indices[i] = indices[i];
    view.lengths[i] = reinterpret_cast<const unsigned*>(lengths[i]);
    view.count[i] = counts[i];
  }
  AddTesselation(vertices, std::numeric_limits<int>::max() / 3, view, tag);
}

// Looks at the next face again. False when it is another one than in the last view.
bool QOROutlineBuilder::TurnFace(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& view) {
  const size_t end = _nextFace + 1 < _table.faces.size() ? _table.faces[_nextFace + 1].firstTriangle
                                                         : _table.triangles.size();
  size_t triangle = _table.faces[_nextFace].firstTriangle;
  uint64_t content = 0;
  ForEachTriangle(vertices, vertexCount, view,
                  [&](const float* a, const float* b, const float* c, bool isFront) {
                    if (triangle < end) _table.isFront[triangle] = isFront;
                    ++triangle;
                    AddTo(content, a, b, c);
                  });
  return triangle == end && content == _table.faces[_nextFace].content;
}

// One that begins with this face. When there is none, the one at hand makes room.
bool QOROutlineBuilder::TakeOtherTable(const float* vertices, unsigned vertexCount,
                                       const QORViz3DFaceView& view) {
  constexpr size_t MostOthers = 3;
  if (!_table.isBuilt || _table.faces.empty()) return false;
  _otherTables.insert(_otherTables.begin(), std::exchange(_table, {}));
  for (size_t i = 1; i < _otherTables.size(); ++i) {
    std::swap(_table, _otherTables[i]);
    if (TurnFace(vertices, vertexCount, view)) {
      _otherTables.erase(_otherTables.begin() + i);
      return true;
    }
    std::swap(_table, _otherTables[i]);
  }
  if (_otherTables.size() > MostOthers) _otherTables.pop_back();
  return false;
}

void QOROutlineBuilder::DropFacesFrom(size_t face) {
  if (face < _table.faces.size()) {
    _table.triangles.resize(_table.faces[face].firstTriangle);
    _table.isFront.resize(_table.triangles.size());
    _table.faces.resize(face);
  }
  if (face == 0) _table.points.clear();
  _table.isBuilt = false;
}

const void* QOROutlineBuilder::GetTag(int triangle) const {
  if (triangle == None) return nullptr;
  const auto isAfter = [](size_t number, const Face& face) { return number < face.firstTriangle; };
  return std::upper_bound(_table.faces.begin(), _table.faces.end(), static_cast<size_t>(triangle),
                          isAfter)[-1]
      .tag;
}

// The table.

// Points coincide when the rounding of coordinates may have parted them.
void QOROutlineBuilder::WeldPoints() {
  double extent = 0;
  for (const auto& triangle : _table.triangles) {
    for (const int point : triangle) {
      for (const float coordinate : _table.points[point])
        extent = std::max(extent, std::abs(double{coordinate}));
    }
  }
  constexpr double Rounding = 4 * std::numeric_limits<float>::epsilon();
  const double distance =
      std::min(Rounding * extent, QORGetDefaultTolerance().GetResolution() * _toleranceScale);

  std::vector<Point> points;
  PointIndex index(points, _table.triangles.size(), distance, extent);
  std::vector<int> numbers(_table.points.size(), None);
  for (auto& triangle : _table.triangles) {
    for (int& point : triangle) {
      int& number = numbers[point];
      if (number == None) number = index.Add(_table.points[point]);
      point = number;
    }
  }
  points.shrink_to_fit();
  _table.points = std::move(points);
}

// The sides of the triangles are sorted by their lower point, then by the other one. Of more than two on one
// edge the odd one is left out.
void QOROutlineBuilder::FindEdges() {
  struct Side {
    int other;
    unsigned triangle : 31, goesUp : 1;  // to the other point
  };
  const auto getTriangle = [](const Side& side) { return static_cast<int>(side.triangle); };
  const auto forEachSide = [this](auto f) {
    for (size_t i = 0; i < _table.triangles.size(); ++i) {
      const auto [a, b, c] = _table.triangles[i];
      if (a == b || b == c || c == a) continue;
      for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)})
        f(std::min(from, to), Side{std::max(from, to), static_cast<unsigned>(i), from < to});
    }
  };
  std::vector<size_t> ends(_table.points.size() + 1);
  forEachSide([&](int point, const Side&) { ++ends[point + 1]; });
  std::partial_sum(ends.begin(), ends.end(), ends.begin());
  std::vector<Side> sides(ends.back());
  forEachSide([&](int point, const Side& side) { sides[ends[point]++] = side; });
  // Imported sheets often have a triangle for each of their sides. Where others meet them, one counts.
  const auto dropDoubles = [&](int point, std::span<Side> onEdge) {
    const auto getThirdPoint = [&](const Side& side) {
      const auto [a, b, c] = _table.triangles[side.triangle];
      return a ^ b ^ c ^ point ^ side.other;
    };
    std::ranges::stable_sort(onEdge, {}, getThirdPoint);
    const auto doubles = std::ranges::unique(onEdge, {}, getThirdPoint);
    onEdge = onEdge.first(onEdge.size() - doubles.size());
    std::ranges::sort(onEdge, {}, getTriangle);
    return onEdge;
  };

  _table.edges.clear();
  _table.edges.reserve(sides.size() / 2);
  size_t first = 0;
  for (int point = 0; point < static_cast<int>(_table.points.size()); first = ends[point++]) {
    const std::span<Side> own(sides.begin() + first, sides.begin() + ends[point]);
    std::ranges::sort(own, {}, [&](const Side& side) { return std::pair(side.other, getTriangle(side)); });
    for (size_t start = 0, end; start < own.size(); start = end) {
      for (end = start + 1; end < own.size() && own[end].other == own[start].other;) ++end;
      std::span<Side> onEdge = own.subspan(start, end - start);
      if (onEdge.size() > 2) onEdge = dropDoubles(point, onEdge);
      const int other = onEdge[0].other;
      if (onEdge.size() == 1) _table.edges.push_back({{getTriangle(onEdge[0]), None}, {point, other}});
      for (size_t i = 1; i < onEdge.size(); i += 2) {
        const Side &a = onEdge[i - 1], &b = onEdge[i];
        const bool isOpposed = a.goesUp == b.goesUp;
        _table.edges.push_back(
            {{getTriangle(a), getTriangle(b)}, {isOpposed ? other : point, isOpposed ? point : other}});
      }
    }
  }
  _table.edges.shrink_to_fit();
  _table.opposedCount =
      std::ranges::partition(_table.edges, [](const Edge& edge) { return !edge.IsOpposed(); }).size();
}

// A triangle without area faces as the one beyond its longest side does.
void QOROutlineBuilder::FindSlivers() {
  const auto getSquareLength = [this](int a, int b) {
    const Vector side = Subtract(_table.points[a].data(), _table.points[b].data());
    return Dot(side, side);
  };
  constexpr double NoSliver = -1;
  std::vector<double> longest;  // side of each triangle, as its square
  longest.reserve(_table.triangles.size());
  for (const auto& [a, b, c] : _table.triangles) {
    const Vector normal =
        GetNormal(_table.points[a].data(), _table.points[b].data(), _table.points[c].data());
    const double side = std::max({getSquareLength(a, b), getSquareLength(b, c), getSquareLength(c, a)});
    const bool isSliver = Dot(normal, normal) <= QORGetDefaultTolerance().GetSquareEpsilon() * side * side;
    longest.push_back(isSliver ? side : NoSliver);
  }
  const auto isLongestSideOfSliver = [&](const Edge& edge, int triangle) {
    return longest[triangle] != NoSliver &&
           getSquareLength(edge.points[0], edge.points[1]) == longest[triangle];
  };
  _table.slivers.clear();
  for (const Edge& edge : _table.edges) {
    const auto [a, b] = edge.triangles;
    if (b == None) continue;
    if (isLongestSideOfSliver(edge, a))
      _table.slivers.push_back({a, b, edge.IsOpposed()});
    else if (isLongestSideOfSliver(edge, b))
      _table.slivers.push_back({b, a, edge.IsOpposed()});
  }
}

void QOROutlineBuilder::FindCorners() {
  constexpr double LeastAngle = 0.25;
  const double most = std::cos(LeastAngle);
  std::vector<Point> normals;
  normals.reserve(_table.triangles.size());
  for (const auto& [a, b, c] : _table.triangles) {
    const Vector normal =
        GetNormal(_table.points[a].data(), _table.points[b].data(), _table.points[c].data());
    const double scale = 1 / std::max(std::sqrt(Dot(normal, normal)), std::numeric_limits<double>::min());
    normals.push_back({static_cast<float>(normal.x * scale), static_cast<float>(normal.y * scale),
                       static_cast<float>(normal.z * scale)});
  }
  _table.corners.clear();
  for (size_t i = 0; i < _table.edges.size(); ++i) {
    const auto [a, b] = _table.edges[i].triangles;
    if (b == None || _table.edges[i].IsOpposed()) continue;
    const Point &u = normals[a], &v = normals[b];
    if (double{u[0]} * v[0] + double{u[1]} * v[1] + double{u[2]} * v[2] < most)
      _table.corners.push_back({static_cast<int>(i), {{u[0], u[1], u[2]}, {v[0], v[1], v[2]}}});
  }
  _table.corners.shrink_to_fit();
  for (int axis = 0; axis < 3 && !_table.points.empty(); ++axis) {
    const auto [low, high] =
        std::ranges::minmax(_table.points, {}, [axis](const Point& point) { return point[axis]; });
    _table.size[axis] = high[axis] - low[axis];
  }
}

void QOROutlineBuilder::BuildTable() {
  WeldPoints();
  // Where points only moved, triangles meet as before.
  const size_t joints = std::hash<std::string_view>()(
      {reinterpret_cast<const char*>(_table.triangles.data()), _table.triangles.size() * sizeof(Triangle)});
  if (std::exchange(_table.joints, joints) != joints) FindEdges();
  FindSlivers();
  FindCorners();
  _table.isBuilt = true;
}

void QOROutlineBuilder::DropFaces() {
  DropFacesFrom(0);
  _otherTables = {};
}

void QOROutlineBuilder::ClearOutlinesTables() {
  _table = {};
  _otherTables = {};
  _nextFace = 0;
}

// Outlines.

inline bool QOROutlineBuilder::IsOutline(const Edge& edge, bool isOpposed) const {
  const auto [a, b] = edge.triangles;
  return b == None ? _showsBoundary : (_table.isFront[a] != _table.isFront[b]) != isOpposed;
}

void QOROutlineBuilder::ComputeOutlines() try {
  ClearOutlines();
  // Without faces in this view, those of the last one stand.
  if (_nextFace != 0 && _nextFace < _table.faces.size()) DropFacesFrom(_nextFace);
  _nextFace = 0;
  if (!_table.isBuilt) BuildTable();
  for (const auto& [sliver, neighbour, isOpposed] : _table.slivers)
    _table.isFront[sliver] = _table.isFront[neighbour] != isOpposed;
  const auto addEdges = [this](std::span<const Edge> edges, bool areOpposed) {
    for (const Edge& edge : edges) {
      if (IsOutline(edge, areOpposed))
        AddSegment(_table.points[edge.points[0]].data(), _table.points[edge.points[1]].data(),
                   GetTag(edge.triangles[0]), GetTag(edge.triangles[1]));
    }
  };
  const std::span<const Edge> edges(_table.edges);
  addEdges(edges.first(edges.size() - _table.opposedCount), false);
  addEdges(edges.last(_table.opposedCount), true);
  if (_pixelSize > 0) AddEndsBeforeNarrowFaces();
} catch (...) {
  ClearOutlinesTables();
  throw;
}

std::vector<char> QOROutlineBuilder::FindPointsOnOutlines() const {
  std::vector<char> isOnOutline(_table.points.size());
  for (const Edge& edge : _table.edges) {
    if (IsOutline(edge, edge.IsOpposed())) isOnOutline[edge.points[0]] = isOnOutline[edge.points[1]] = 1;
  }
  return isOnOutline;
}

// A face that is seen so much from the side that it hardly covers a pixel may end far behind the one beside
// it, whose end is then what shows.
void QOROutlineBuilder::AddEndsBeforeNarrowFaces() {
  constexpr double Narrowest = 0.05;
  const Vector along{_sight[0], _sight[1], _sight[2]};
  const double length = std::sqrt(Dot(along, along));
  const double depth = (std::abs(along.x) * _table.size[0] + std::abs(along.y) * _table.size[1] +
                        std::abs(along.z) * _table.size[2]) /
                       length;
  std::vector<char> isOnOutline;  // once that is needed
  for (const auto& [number, normals] : _table.corners) {
    const Edge& edge = _table.edges[number];
    if (!_table.isFront[edge.triangles[0]] || !_table.isFront[edge.triangles[1]]) continue;
    const Point &from = _table.points[edge.points[0]], &to = _table.points[edge.points[1]];
    const Vector sight = _isPerspective ? Subtract(from.data(), _eye) : along;
    const double square = Dot(sight, sight), most = Narrowest * Narrowest * square;
    const auto getTurn = [&](const float* normal) {
      const double facing = Dot(sight, {normal[0], normal[1], normal[2]});
      return facing * facing;
    };
    const double turns[] = {getTurn(normals[0]), getTurn(normals[1])};
    if (std::min(turns[0], turns[1]) >= most) continue;
    const double pixel = _isPerspective ? _pixelSize * Dot(sight, along) / length : _pixelSize;
    // Whether an outline passes the third corner of the triangle, less than half a pixel beside the edge.
    const auto endsBeside = [&](int triangle) {
      const auto [a, b, c] = _table.triangles[triangle];
      const int third = a ^ b ^ c ^ edge.points[0] ^ edge.points[1];
      const Vector way = Subtract(to.data(), from.data());
      const double area = Dot(sight, GetNormal(from.data(), to.data(), _table.points[third].data())),
                   on = Dot(sight, way);
      if (4 * area * area >= pixel * pixel * (Dot(way, way) * square - on * on)) return false;
      if (isOnOutline.empty()) isOnOutline = FindPointsOnOutlines();
      return isOnOutline[third] != 0;
    };
    // No face is deeper than the whole part, but many are less deep.
    const auto isNarrow = [&](int side) {
      return turns[side] < most &&
             (turns[side] * depth * depth < pixel * pixel * square || endsBeside(edge.triangles[side]));
    };
    if (isNarrow(0) != isNarrow(1))
      AddSegment(from.data(), to.data(), GetTag(edge.triangles[0]), GetTag(edge.triangles[1]));
  }
}

void QOROutlineBuilder::AddSegment(const float a[3], const float b[3], const void* tagA, const void* tagB) {
  _segments.insert(_segments.end(), {a[0], a[1], a[2], b[0], b[1], b[2]});
  _tags.insert(_tags.end(), {tagA, tagB});
}

void QOROutlineBuilder::GetOutlines(const float*& points, int& count, const void* const*& tags) const {
  points = _segments.data();
  count = static_cast<int>(_segments.size() / 6);
  tags = _tags.data();
}

std::vector<QOR3DLineGP*> QOROutlineBuilder::MakeOutlines(bool asChains) const {
  if (_segments.empty()) return {};
  if (asChains) return MakeChains();
  return {QORNewOrThrow<QOR3DLineGP>(_segments.data(), static_cast<int>(_segments.size() / 3), QORCopyPoints,
                                     QORLineSegments)};
}

std::vector<QOR3DLineGP*> QOROutlineBuilder::MakeChains() const {
  const auto getPoint = [this](int end) {
    const float* const point = &_segments[size_t{3} * end];
    return Point{point[0], point[1], point[2]};
  };
  std::vector<int> ends(_segments.size() / 3), next(ends.size(), None);
  std::iota(ends.begin(), ends.end(), 0);
  std::ranges::sort(ends, {}, getPoint);
  for (size_t i = 1; i < ends.size(); ++i) {
    const int a = ends[i - 1], b = ends[i];
    if (next[a] == None && getPoint(a) == getPoint(b)) next[a] = b, next[b] = a;
  }
  std::vector<QOR3DLineGP*> chains;
  std::vector<bool> isDone(ends.size() / 2);
  const auto follow = [&](int end) {
    std::vector<Point> points;
    for (; end != None && !isDone[end / 2]; end = next[end]) {
      if (points.empty()) points.push_back(getPoint(end));
      isDone[end / 2] = true;
      end ^= 1;  // the other one of the segment
      points.push_back(getPoint(end));
    }
    if (!points.empty())
      chains.push_back(QORNewOrThrow<QOR3DLineGP>(points[0].data(), static_cast<int>(points.size()),
                                                  QORCopyPoints, QORLineOpen));
  };
  for (const int end : ends)
    if (next[end] == None) follow(end);
  for (const int end : ends) follow(end);  // around what is closed
  return chains;
}

void QOROutlineBuilder::DrawOutlines(QORRender& render) const {
  for (QOR3DLineGP* const lines : MakeOutlines(false)) {
    lines->Draw(render);
    QORGraphicPrimitive::Destroy(lines);  // it lives on until the frame ends
  }
}

void QOROutlineBuilder::ClearOutlines() {
  _segments = {};
  _tags = {};
}
