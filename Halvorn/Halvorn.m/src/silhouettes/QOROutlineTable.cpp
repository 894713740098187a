#include "silhouettes/QOROutlineTable.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <numeric>
#include <string_view>
#include <utility>

#include "mesh/QORViz3DFace.h"
#include "silhouettes/QOROutlineView.h"

namespace {

constexpr int None = QOROutlineTable::None;

// Gives points that lie closer than a distance to each other one number.
class PointIndex {
 public:
  PointIndex(std::vector<QORMathPointf>& points, size_t expected, double distance, double extent)
      : _points(points),
        _distance(distance),
        _scale(1 / std::max({CellSize * distance, extent / MostCells, std::numeric_limits<double>::min()})),
        _cells(std::bit_ceil(expected + 1), None) {}

  int Add(const QORMathPointf& point) {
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
  int Find(const QORMathPointf& point, int64_t x, int64_t y, int64_t z) {
    for (int i = GetFirst(x, y, z); i != None; i = _next[i]) {
      const QORMathPointf& other = _points[i];
      if (std::abs(point.x - other.x) <= _distance && std::abs(point.y - other.y) <= _distance &&
          std::abs(point.z - other.z) <= _distance)
        return i;
    }
    return None;
  }

  std::vector<QORMathPointf>& _points;
  const double _distance, _scale;
  std::vector<int> _cells, _next;
};

// Triangles without area, each with the one beyond its longest side, which passes all of it, or with whatever
// that one goes with.
class Followers {
 public:
  struct Leader {
    int triangle;
    bool isOpposed;  // whether their corners run in opposite directions
  };

  explicit Followers(const std::vector<uint8_t>& slivers) : _slivers(slivers) {
    _leaders.reserve(slivers.size());
    for (size_t i = 0; i < slivers.size(); ++i) _leaders.push_back({static_cast<int>(i), false});
  }

  // What lies on both sides of an edge. The longest ones come first.
  void Join(int a, int b, bool areOpposed) {
    Leader first = Find(a), second = Find(b);
    if (!_slivers[second.triangle]) std::swap(first, second);
    if (!_slivers[second.triangle] || first.triangle == second.triangle) return;
    _leaders[second.triangle] = {first.triangle, (first.isOpposed != second.isOpposed) != areOpposed};
  }
  // The one that a triangle goes with in the end: itself when there is none.
  Leader Find(int triangle) {
    Leader found{triangle, false};
    while (_leaders[found.triangle].triangle != found.triangle) {
      Leader& next = _leaders[found.triangle];
      const Leader last = _leaders[next.triangle];
      next = {last.triangle, next.isOpposed != last.isOpposed};  // a shorter way for the next time
      found = {next.triangle, found.isOpposed != next.isOpposed};
    }
    return found;
  }

 private:
  const std::vector<uint8_t>& _slivers;
  std::vector<Leader> _leaders;
};

QORMathVector GetNormal(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) {
  return (b - a) ^ (c - b);
}

enum class Facing { Away, Towards, Unsound };

Facing LookClosely(const QOROutlineView& view, const float a[3], const float b[3], const float c[3]) {
  const QORMathPoint corner(a);
  const QORMathVector normal = GetNormal(corner, QORMathPoint(b), QORMathPoint(c));
  if (!std::isfinite(normal.SquareNorm())) return Facing::Unsound;
  return view.IsFront(corner, normal) ? Facing::Towards : Facing::Away;
}

// Nearly all triangles are decided in single precision.
[[gnu::always_inline]] inline Facing GetFacing(const QOROutlineView& view, const float a[3], const float b[3],
                                               const float c[3]) {
  const auto getSize = [](const QORMathVectorf& v) { return std::abs(v.x) + std::abs(v.y) + std::abs(v.z); };
  const QORMathPointf corner(a);
  const QORMathVectorf u = QORMathPointf(b) - corner, v = QORMathPointf(c) - corner,
                       sight = view.isPerspective ? corner - view.eye : view.sight;
  const float facing = (u ^ v) * sight;
  constexpr float Rounding = 1e-6f;
  if (std::abs(facing) > Rounding * getSize(sight) * getSize(u) * getSize(v)) [[likely]]
    return facing < 0 ? Facing::Towards : Facing::Away;
  return LookClosely(view, a, b, c);
}

// Calls `f` with the corners of each sound triangle and whether it is seen from its front.
void ForEachTriangle(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& face,
                     const QOROutlineView& view, auto f) {
  const auto look = [=, &f](size_t a, size_t b, size_t c) {
    if (a >= vertexCount || b >= vertexCount || c >= vertexCount) return;
    const float *const p = vertices + 3 * a, *const q = vertices + 3 * b, *const r = vertices + 3 * c;
    if (const Facing facing = GetFacing(view, p, q, r); facing != Facing::Unsound)
      f(p, q, r, facing == Facing::Towards);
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

size_t Hash(const auto& values) {
  return std::hash<std::string_view>()(
      {reinterpret_cast<const char*>(values.data()), values.size() * sizeof values[0]});
}

}  // namespace

void QOROutlineTable::AddFace(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& face,
                              const QOROutlineView& view, const void* tag) {
  // The triangles of the face share the points of its vertices.
  size_t first = vertexCount, last = 0;
  face.ForEachTriangle([&](size_t a, size_t b, size_t c) {
    first = std::min({first, a, b, c});
    last = std::max({last, a, b, c});
  });
  last = std::min<size_t>(last, vertexCount - 1);
  const bool isDense = first <= last && last - first < size_t{8} * face.GetIndexCount();
  std::vector<int> numbers(isDense ? last - first + 1 : 0, None);
  const auto add = [&](const float* corner) {
    int own = None;
    int& number = isDense ? numbers[(corner - vertices) / 3 - first] : own;
    if (number == None) {
      number = static_cast<int>(_points.size());
      _points.emplace_back(corner);
    }
    return number;
  };
  _faces.push_back({tag, _triangles.size(), 0});
  ForEachTriangle(vertices, vertexCount, face, view,
                  [&](const float* a, const float* b, const float* c, bool isFront) {
                    _triangles.push_back({add(a), add(b), add(c)});
                    _isFront.push_back(isFront);
                    AddTo(_faces.back().content, a, b, c);
                  });
}

bool QOROutlineTable::TurnFace(size_t number, const float* vertices, unsigned vertexCount,
                               const QORViz3DFaceView& face, const QOROutlineView& view, const void* tag) {
  const size_t end = number + 1 < _faces.size() ? _faces[number + 1].firstTriangle : _triangles.size();
  size_t triangle = _faces[number].firstTriangle;
  uint64_t content = 0;
  ForEachTriangle(vertices, vertexCount, face, view,
                  [&](const float* a, const float* b, const float* c, bool isFront) {
                    if (triangle < end) _isFront[triangle] = isFront;
                    ++triangle;
                    AddTo(content, a, b, c);
                  });
  if (triangle != end || content != _faces[number].content) return false;
  _faces[number].tag = tag;
  return true;
}

void QOROutlineTable::DropFacesFrom(size_t number) {
  if (number < _faces.size()) {
    _triangles.resize(_faces[number].firstTriangle);
    _isFront.resize(_triangles.size());
    _faces.resize(number);
  }
  if (number == 0) _points.clear();
  _isBuilt = false;
}

const void* QOROutlineTable::GetTag(int triangle) const {
  if (triangle == None) return nullptr;
  return std::ranges::upper_bound(_faces, static_cast<size_t>(triangle), {}, &Face::firstTriangle)[-1].tag;
}

void QOROutlineTable::Build(float toleranceScale) {
  WeldPoints(toleranceScale);
  const std::vector<uint8_t> slivers = FindSlivers();
  // Where points only moved, triangles meet as before.
  const size_t joints = Hash(_triangles) ^ Hash(slivers);
  if (std::exchange(_joints, joints) != joints) FindEdges(slivers);
  _isBuilt = true;
}

// Points coincide when the rounding of coordinates may have parted them.
void QOROutlineTable::WeldPoints(float toleranceScale) {
  double extent = 0;
  for (const auto& triangle : _triangles) {
    for (const int point : triangle) {
      for (int axis = 0; axis < 3; ++axis) extent = std::max(extent, std::abs(double{_points[point][axis]}));
    }
  }
  constexpr double Rounding = 4 * std::numeric_limits<float>::epsilon();
  const double distance =
      std::min(Rounding * extent, QORGetDefaultTolerance().GetResolution() * toleranceScale);

  std::vector<QORMathPointf> welded;
  PointIndex index(welded, _triangles.size(), distance, extent);
  std::vector<int> numbers(_points.size(), None);
  for (auto& triangle : _triangles) {
    for (int& point : triangle) {
      int& number = numbers[point];
      if (number == None) number = index.Add(_points[point]);
      point = number;
    }
  }
  welded.shrink_to_fit();
  _points = std::move(welded);
}

// Whether the corners of each triangle lie on one line, but for rounding, also that of numbers written as
// text. Those of a narrow face have an area: they are as wide as their shortest side.
std::vector<uint8_t> QOROutlineTable::FindSlivers() const {
  constexpr double Flattest = 1e-3;
  std::vector<uint8_t> slivers;
  slivers.reserve(_triangles.size());
  for (const auto& [a, b, c] : _triangles) {
    const QORMathPoint p(_points[a]), q(_points[b]), r(_points[c]);
    const auto [shortest, longest] =
        std::ranges::minmax({q.SquareDistanceTo(r), r.SquareDistanceTo(p), p.SquareDistanceTo(q)});
    const double rounded = std::min(QORGetDefaultTolerance().GetSquareEpsilon() * longest, shortest / 4),
                 width = std::max(rounded, Flattest * Flattest * shortest);
    slivers.push_back(GetNormal(p, q, r).SquareNorm() <= width * longest);
  }
  return slivers;
}

// Of a triangle, as seen from its lower point.
struct QOROutlineTable::Side {
  int other;
  unsigned triangle : 31, goesUp : 1;  // to the other point

  int GetTriangle() const { return static_cast<int>(triangle); }
};

// The sides of the triangles are sorted by their lower point, then by the other one.
void QOROutlineTable::FindEdges(const std::vector<uint8_t>& slivers) {
  const auto forEachSide = [this](auto f) {
    for (size_t i = 0; i < _triangles.size(); ++i) {
      const auto [a, b, c] = _triangles[i];
      if (a == b || b == c || c == a) continue;
      for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)})
        f(std::min(from, to), Side{std::max(from, to), static_cast<unsigned>(i), from < to});
    }
  };
  std::vector<size_t> ends(_points.size() + 1);
  forEachSide([&](int point, const Side&) { ++ends[point + 1]; });
  std::partial_sum(ends.begin(), ends.end(), ends.begin());
  std::vector<Side> sides(ends.back());
  forEachSide([&](int point, const Side& side) { sides[ends[point]++] = side; });

  _edges.clear();
  _edges.reserve(sides.size() / 2);
  size_t first = 0;
  for (int point = 0; point < static_cast<int>(_points.size()); first = ends[point++]) {
    const std::span<Side> own(sides.begin() + first, sides.begin() + ends[point]);
    std::ranges::sort(own, {}, [](const Side& side) { return std::pair(side.other, side.GetTriangle()); });
    for (size_t start = 0, end; start < own.size(); start = end) {
      for (end = start + 1; end < own.size() && own[end].other == own[start].other;) ++end;
      const std::span<Side> onEdge = own.subspan(start, end - start);
      AddEdges(point, onEdge.size() > 2 ? DropDoubles(point, onEdge, slivers) : onEdge);
    }
  }
  if (std::ranges::any_of(slivers, std::identity())) JoinAcrossSlivers(slivers);
  _edges.shrink_to_fit();
  _opposedCount = std::ranges::partition(_edges, [](const Edge& edge) { return !edge.IsOpposed(); }).size();
}

// Two triangles each. Of more than two the odd one is left out.
void QOROutlineTable::AddEdges(int point, std::span<const Side> onEdge) {
  const int other = onEdge[0].other;
  if (onEdge.size() == 1) _edges.push_back({{onEdge[0].GetTriangle(), None}, {point, other}});
  for (size_t i = 1; i < onEdge.size(); i += 2) {
    const Side &a = onEdge[i - 1], &b = onEdge[i];
    const bool isOpposed = a.goesUp == b.goesUp;
    _edges.push_back(
        {{a.GetTriangle(), b.GetTriangle()}, {isOpposed ? other : point, isOpposed ? point : other}});
  }
}

// Imported sheets often have a triangle for each of their sides. Where others meet them, one counts. Those
// without area come last.
std::span<QOROutlineTable::Side> QOROutlineTable::DropDoubles(int point, std::span<Side> onEdge,
                                                              const std::vector<uint8_t>& slivers) const {
  const auto getThirdPoint = [&](const Side& side) {
    const auto [a, b, c] = _triangles[side.triangle];
    return a ^ b ^ c ^ point ^ side.other;
  };
  std::ranges::stable_sort(onEdge, {}, getThirdPoint);
  const auto doubles = std::ranges::unique(onEdge, {}, getThirdPoint);
  onEdge = onEdge.first(onEdge.size() - doubles.size());
  std::ranges::sort(onEdge, {},
                    [&](const Side& side) { return std::pair(slivers[side.triangle], side.GetTriangle()); });
  return onEdge;
}

void QOROutlineTable::JoinAcrossSlivers(const std::vector<uint8_t>& slivers) {
  std::vector<std::pair<double, const Edge*>> sides;  // of slivers, by their length
  for (const Edge& edge : _edges) {
    const auto [a, b] = edge.triangles;
    if (b != None && (slivers[a] || slivers[b]))
      sides.emplace_back(QORMathPoint(_points[edge.points[0]]).SquareDistanceTo(_points[edge.points[1]]),
                         &edge);
  }
  std::ranges::sort(sides, std::greater());
  Followers followers(slivers);
  for (const auto& [length, edge] : sides)
    followers.Join(edge->triangles[0], edge->triangles[1], edge->IsOpposed());

  for (Edge& edge : _edges) {
    bool isOpposed = edge.IsOpposed();
    for (int& triangle : edge.triangles) {
      if (triangle == None || !slivers[triangle]) continue;
      const auto leader = followers.Find(triangle);
      triangle = slivers[leader.triangle] ? None : leader.triangle;
      isOpposed ^= leader.isOpposed;
    }
    if (edge.triangles[0] == None) std::swap(edge.triangles[0], edge.triangles[1]);
    if (isOpposed != edge.IsOpposed()) std::swap(edge.points[0], edge.points[1]);
  }
  std::erase_if(_edges, [](const Edge& edge) { return edge.triangles[0] == edge.triangles[1]; });
}
