/*
 * Divides a square into triangles so that given walls run along their edges. The triangles live in
 * _apexes, where a directed edge leads to the third corner of the triangle on its left; _walls
 * holds the edges that Improve may not flip. AddWalls scales joints to whole numbers, adds them as
 * vertices and notes the lines between them; Divide then lays each line as a chain of edges, and
 * GetTriangles reads the result. AddWalls has to be done before Divide, since AddVertex splits an
 * edge without leading a wall over the new vertex.
 */
#include "sections/QORVisWallPlan.h"

#include <bit>
#include <cmath>
#include <deque>

namespace {

// The product of two 64-bit differences may not fit into 64 bits, and the sign of Cross has to be
// exact.
__extension__ using Wide = __int128;

constexpr size_t MostVertices = 100'000;
constexpr double FloatNoise = 0x1p-24 / 100;  // of joints, which reach a hundredth of the way to the border

// Twice the signed area, positive when c lies left of the way from a to b: (0, 0), (4, 0), (0, 3)
// give 4 * 3 - 0 * 0 = 12.
Wide Cross(const std::array<int64_t, 2>& a, const std::array<int64_t, 2>& b,
           const std::array<int64_t, 2>& c) {
  return Wide{b[0] - a[0]} * (c[1] - a[1]) - Wide{b[1] - a[1]} * (c[0] - a[0]);
}

// Where the way on from a joint leaves the square.
QORMathPoint2D FindExit(const QORMathPoint2D& from, const QORMathVector2D& way) {
  // How many times the way fits in before this coordinate comes to 1 or -1. From (0.5, 0) along
  // (0.1, 0.05) that is 5 for x and 20 for y, so the exit is (1, 0.25).
  const auto reach = [&](int axis) {
    return way[axis] == 0 ? INFINITY : (std::copysign(1, way[axis]) - from[axis]) / way[axis];
  };
  const int axis = reach(0) <= reach(1) ? 0 : 1;
  QORMathPoint2D exit = from + way * reach(axis);
  // Set outright, since rounding might leave the exit beside the border, and FindTriangle finds no
  // triangle outside the square.
  exit[axis] = std::copysign(1, way[axis]);
  exit[1 - axis] = std::clamp(exit[1 - axis], -1., 1.);
  return exit;
}

}  // namespace

QORVisWallPlan::QORVisWallPlan(double near) : _near(std::max(near, FloatNoise) * Border) {
  for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
    _vertices.push_back({{x * Border, y * Border}, {}, None});
  AddTriangle({0, 1}, 2);
  AddTriangle({2, 3}, 0);
}

void QORVisWallPlan::AddWalls(std::span<const QORMathPoint2D> joints,
                              std::span<const QORVisSectionId> walls) {
  const auto add = [&](const QORMathPoint2D& point, int start) {
    return AddVertex({std::llround(point.x * Border), std::llround(point.y * Border)}, start);
  };
  // In halves, quarters and so on, and each time by chance: one after the other, many would change most
  // triangles again.
  const size_t count = joints.size();
  std::vector<int> path(count, add(joints[0], 0));
  // With 6 joints the rounds place 4, then 2, then 1, 3 and 5. The joint at i - step is there from
  // an earlier round, whatever the shuffle, and gives the search a start close by.
  for (size_t step = std::bit_floor(count - 1); step > 0; step /= 2) {
    std::vector<size_t> between;
    for (size_t i = step; i < count; i += 2 * step) between.push_back(i);
    std::ranges::shuffle(between, _random);
    for (const size_t i : between) path[i] = add(joints[i], path[i - step]);
  }
  const bool isClosed = joints.front() == joints.back();
  if (isClosed) path.back() = path.front();  // several vertices may be near
  for (size_t i = 0; i + 1 < count; ++i) _lines.push_back({{path[i], path[i + 1]}, walls[i]});
  if (isClosed) return;
  const auto goOn = [&](size_t end, size_t before) {
    if (joints[end] == joints[before]) return;  // beside a far larger profile
    const QORMathPoint2D exit = FindExit(joints[end], joints[end] - joints[before]);
    _lines.push_back({{path[end], add(exit, path[end])}, walls[std::min(end, before)]});
  };
  goOn(0, 1);
  goOn(count - 1, count - 2);
}

bool QORVisWallPlan::Divide() {
  return std::ranges::all_of(_lines, [this](const Line& line) { return Connect(line); });
}

std::vector<QORVisWallPlan::Triangle> QORVisWallPlan::GetTriangles() const {
  std::vector<Triangle> triangles;
  for (const auto& [key, apex] : _apexes) {
    const int from = static_cast<int>(key >> 32), to = static_cast<int>(key);
    // A triangle is stored under three edges; this takes the one that starts at its smallest
    // vertex. Of 5, 9, 2 that is the edge from 2 to 5.
    if (from < to && from < apex) triangles.push_back({{from, to, apex}, {}});
  }
  // Gives the triangles numbers that don't depend on the order of the map.
  std::ranges::sort(triangles, {}, &Triangle::vertices);
  std::unordered_map<uint64_t, int> numbers;
  for (int i = 0; i < std::ssize(triangles); ++i) {
    const auto [a, b, c] = triangles[i].vertices;
    for (const Edge edge : {Edge{a, b}, Edge{b, c}, Edge{c, a}}) {
      numbers[KeyOf(edge)] = i;
      // The neighbour holds the shared edge the other way round. It is found if it has been
      // numbered already, so a pair is noted once, with the later triangle; edges on the border
      // find nothing.
      if (const auto found = numbers.find(KeyOf({edge.to, edge.from})); found != numbers.end())
        triangles[i].earlierNeighbours.push_back(found->second);
    }
  }
  return triangles;
}

int QORVisWallPlan::Turn(const Place& a, const Place& b, const Place& c) {
  const Wide cross = ::Cross(a, b, c);
  return (cross > 0) - (cross < 0);
}

bool QORVisWallPlan::Cross(Edge a, Edge b) const {
  // Both products must be negative, so edges that merely touch or share an end don't cross.
  return Turn(a.from, a.to, b.from) * Turn(a.from, a.to, b.to) < 0 &&
         Turn(b.from, b.to, a.from) * Turn(b.from, b.to, a.to) < 0;
}

bool QORVisWallPlan::IsNear(const Place& place, int vertex) const {
  const Place& other = _vertices[vertex].place;
  return std::hypot(place[0] - other[0], place[1] - other[1]) <= _near;
}

// Whether the way leads to the vertex, or passes it so near that it may as well. Each step must come closer.
bool QORVisWallPlan::IsOnWay(Edge way, int vertex) const {
  if (vertex == way.to) return true;
  const Place &from = _vertices[way.from].place, &to = _vertices[way.to].place, &at = _vertices[vertex].place;
  const QORMathVector2D whole(to[0] - from[0], to[1] - from[1]), rest(to[0] - at[0], to[1] - at[1]);
  // The cross product is the distance from the line times its length, hence the factor. With _near
  // 1 and a way from (0, 0) to (100, 0), (40, 1) is on it, but (-5, 0) is not, being farther from
  // the end than the start is.
  return std::abs(static_cast<double>(::Cross(from, to, at))) <= _near * whole.Norm() && rest * whole > 0 &&
         rest.SquareNorm() < whole.SquareNorm();
}

// Whether the vertex surely lies within the circle through the triangle.
bool QORVisWallPlan::IsInCircle(Edge edge, int apex, int vertex) const {
  // Within rounding the answer is no. The four corners of a square lie on one circle, and without
  // this margin Improve might flip its diagonal to and fro.
  constexpr double Rounding = 4e-15;
  const auto towards = [&](int other) {
    const Place &from = _vertices[vertex].place, &to = _vertices[other].place;
    return QORMathVector2D(to[0] - from[0], to[1] - from[1]);
  };
  const QORMathVector2D a = towards(edge.from), b = towards(edge.to), c = towards(apex);
  const double aa = a.SquareNorm(), bb = b.SquareNorm(), cc = c.SquareNorm();
  const auto sum = [](const QORMathVector2D& u, const QORMathVector2D& v) {
    return std::abs(u.x * v.y) + std::abs(u.y * v.x);
  };
  return aa * (b ^ c) + bb * (c ^ a) + cc * (a ^ b) >
         Rounding * (aa * sum(b, c) + bb * sum(c, a) + cc * sum(a, b));
}

int QORVisWallPlan::GetApex(Edge edge) const {
  const auto found = _apexes.find(KeyOf(edge));
  return found == _apexes.end() ? None : found->second;
}

void QORVisWallPlan::SetWall(Edge edge) {
  _walls.insert({KeyOf(edge), KeyOf({edge.to, edge.from})});
}

// The corners must run counterclockwise. Each also gets a next that leads along an edge of this
// triangle, from where FindTriangle and Advance set out.
void QORVisWallPlan::AddTriangle(Edge edge, int apex) {
  const int corners[] = {edge.from, edge.to, apex};
  for (int i = 0; i < 3; ++i) {
    const int from = corners[i], to = corners[(i + 1) % 3];
    _apexes[KeyOf({from, to})] = corners[(i + 2) % 3];
    _vertices[from].next = to;
  }
}

// Leaves next as it is, so the gap must be filled at once with triangles that have the same
// corners, as Flip and FanOut do.
void QORVisWallPlan::RemoveTriangle(Edge edge) {
  const int apex = GetApex(edge);
  for (const Edge side : {edge, Edge{edge.to, apex}, Edge{apex, edge.from}}) _apexes.erase(KeyOf(side));
}

// From triangle to triangle towards the place. Which way is tried first is left to chance, or a walk may go
// round in circles.
std::array<int, 3> QORVisWallPlan::FindTriangle(const Place& place, int start) {
  Edge edge{start, _vertices[start].next};
  for (bool isNew = false;;) {
    const int apex = GetApex(edge);
    Edge sides[] = {{edge.to, apex}, {apex, edge.from}, edge};
    if (_random() & 1) std::swap(sides[0], sides[1]);
    // A place on an edge counts as inside. After the first triangle the edge just crossed is left
    // out, as the place is known to lie on this side of it.
    const auto beyond = std::find_if(sides, sides + (isNew ? 2 : 3), [&](Edge side) {
      return Turn(_vertices[side.from].place, _vertices[side.to].place, place) < 0;
    });
    if (beyond == sides + (isNew ? 2 : 3)) return {edge.from, edge.to, apex};
    edge = {beyond->to, beyond->from};
    isNew = true;
  }
}

int QORVisWallPlan::AddVertex(const Place& place, int start) {
  const auto [a, b, c] = FindTriangle(place, start);
  // A joint near a corner becomes that corner, so different joints may share a vertex.
  for (const int corner : {a, b, c})
    if (IsNear(place, corner)) return corner;
  const int vertex = static_cast<int>(_vertices.size());
  _vertices.push_back({place, {}, None});
  Edges outline;
  // Collects the edges to be joined to the vertex. Inside the triangle these are 3; on an edge,
  // the triangle beyond goes too and leaves 4; on the border there is none beyond, and 2 remain.
  for (const Edge edge : {Edge{a, b}, Edge{b, c}, Edge{c, a}}) {
    const int beyond = GetApex({edge.to, edge.from});
    if (Turn(edge.from, edge.to, vertex) != 0) {
      outline.push_back(edge);
    } else if (beyond != None) {
      RemoveTriangle({edge.to, edge.from});
      outline.insert(outline.end(), {{edge.from, beyond}, {beyond, edge.to}});
    }
  }
  RemoveTriangle({a, b});
  FanOut(vertex, outline);
  Improve(outline);
  return vertex;
}

void QORVisWallPlan::FanOut(int vertex, const Edges& outline) {
  for (const Edge edge : outline) AddTriangle(edge, vertex);
}

// Turns the edge between two triangles into the other diagonal.
void QORVisWallPlan::Flip(Edge edge) {
  // Both are read before the triangles go. Callers first make sure with Cross that the diagonals
  // cross, or the new triangles would overlap.
  const int left = GetApex(edge), right = GetApex({edge.to, edge.from});
  RemoveTriangle(edge);
  RemoveTriangle({edge.to, edge.from});
  AddTriangle({right, edge.to}, left);
  AddTriangle({left, edge.from}, right);
}

// Until no triangle is more pointed than need be.
void QORVisWallPlan::Improve(Edges edges) {
  while (!edges.empty()) {
    const Edge edge = edges.back();
    edges.pop_back();
    // An edge on the list may have been flipped away in the meantime; it then has no apex and is
    // passed over, like one on the border.
    const int left = GetApex(edge), right = GetApex({edge.to, edge.from});
    if (left == None || right == None || IsWall(edge) || !IsInCircle(edge, left, right) ||
        !Cross(edge, {left, right}))
      continue;
    Flip(edge);
    edges.insert(edges.end(), {{edge.from, right}, {right, edge.to}, {edge.to, left}, {left, edge.from}});
  }
}

// By way of all vertices that lie on the wall.
bool QORVisWallPlan::Connect(const Line& line) {
  // Ends that fell on the same vertex need no edge, and the loop doesn't start.
  for (Edge way = line.ends; way.from != way.to;) {
    Edges made;
    const int next = _vertices.size() < MostVertices ? Advance(way, made) : None;
    if (next == None) return false;
    // A wall in the way was bent, which changes what Advance meets next time.
    if (next == way.from) continue;
    SetWall({way.from, next});
    AddToWall(way.from, line.wall);
    AddToWall(next, line.wall);
    // Comes after SetWall, or it might flip the new edge away again.
    Improve(std::move(made));
    way.from = next;
  }
  return true;
}

// Makes an edge to the next vertex on the way, which it answers. The start if it must be tried again.
int QORVisWallPlan::Advance(Edge way, Edges& made) {
  // Turns counterclockwise about the start until the way runs between right and left. This takes
  // triangles all round the start, so a line to the border has to end there, as those of goOn do.
  int right = _vertices[way.from].next, left = GetApex({way.from, right});
  while (!IsOnWay(way, right) && !(Turn(way.from, way.to, right) < 0 && Turn(way.from, way.to, left) > 0))
    right = std::exchange(left, GetApex({way.from, left}));
  // Here the edge exists already, and nothing needs to be flipped.
  for (const int end : {right, left})
    if (IsOnWay(way, end)) return end;

  // Follows the way from triangle to triangle and notes the edges that it crosses, up to a vertex
  // on the way or a wall. Beyond replaces the end on its own side, so right and left stay on
  // either side of the way.
  Edges crossed;
  while (!IsWall({right, left})) {
    crossed.push_back({right, left});
    const int beyond = GetApex({left, right});
    if (IsOnWay(way, beyond)) return ClearWay({way.from, beyond}, crossed, made) ? beyond : None;
    (Turn(way.from, way.to, beyond) > 0 ? left : right) = beyond;
  }
  const int crossing = CutWall({right, left}, way, made);
  // CutWall has changed nothing when it answers None, so the wall can still be bent and the step
  // tried again.
  if (crossing == None) return BendWall({right, left}) ? way.from : None;
  return ClearWay({way.from, crossing}, crossed, made) ? crossing : None;
}

// Where the way crosses a wall that stands there, both get a vertex. None if another is too near for that.
int QORVisWallPlan::CutWall(Edge wall, Edge way, Edges& made) {
  const Place from = _vertices[wall.from].place, to = _vertices[wall.to].place;
  const auto height = [&](const Place& place) {
    return static_cast<long double>(::Cross(_vertices[way.from].place, _vertices[way.to].place, place));
  };
  // Heights of 30 and -10 give 30 / 40, so the crossing lies three quarters along the wall.
  const long double share = height(from) / (height(from) - height(to));
  const Place place = {from[0] + std::llround((to[0] - from[0]) * share),
                       from[1] + std::llround((to[1] - from[1]) * share)};
  const Edge back{wall.to, wall.from};
  const int before = GetApex(wall), behind = GetApex(back);
  const Edges outline{{wall.to, before}, {before, wall.from}, {wall.from, behind}, {behind, wall.to}};
  const auto isWithin = [&](Edge edge) {
    return Turn(_vertices[edge.from].place, _vertices[edge.to].place, place) > 0;
  };
  // Rounding to whole numbers can move the place off the wall. It must still lie strictly within
  // the two triangles, or the fan would hold flat or overturned ones.
  if (IsNear(place, before) || IsNear(place, behind) || !std::ranges::all_of(outline, isWithin)) return None;

  const int vertex = static_cast<int>(_vertices.size());
  _vertices.push_back({place, {}, None});
  RemoveTriangle(wall);
  RemoveTriangle(back);
  FanOut(vertex, outline);
  LeadWallOver(wall, vertex);
  // Left for Connect to improve: a flip at this point could remove edges that Advance has noted as
  // crossed.
  made.insert(made.end(), outline.begin(), outline.end());
  return vertex;
}

// A vertex next to a wall comes to lie on it. False when there is none, or no end of them.
bool QORVisWallPlan::BendWall(Edge wall) {
  const Place &from = _vertices[wall.from].place, &to = _vertices[wall.to].place;
  const auto distance = [&](int apex) {
    return std::abs(static_cast<double>(::Cross(from, to, _vertices[apex].place))) /
           std::hypot(to[0] - from[0], to[1] - from[1]);
  };
  const int apex = std::ranges::min({GetApex(wall), GetApex({wall.to, wall.from})}, {}, distance);
  // Bending adds no vertex, so the limit in Connect wouldn't end it; this count, kept over all
  // lines, does.
  if (distance(apex) > _near || ++_bentCount > MostVertices) return false;
  // The triangles stay as they are, since the edges to the apex exist. The old edge is no wall any
  // more, and the way may cross it.
  LeadWallOver(wall, apex);
  return true;
}

void QORVisWallPlan::LeadWallOver(Edge wall, int vertex) {
  // Edges don't record their walls, so those that both ends lie on are taken: ends on walls 1, 2
  // and 2, 3 put the vertex on 2.
  for (const QORVisSectionId id : _vertices[wall.from].walls)
    if (std::ranges::count(_vertices[wall.to].walls, id)) AddToWall(vertex, id);
  _walls.erase(KeyOf(wall));
  _walls.erase(KeyOf({wall.to, wall.from}));
  SetWall({wall.from, vertex});
  SetWall({vertex, wall.to});
}

void QORVisWallPlan::AddToWall(int vertex, QORVisSectionId wall) {
  QORVisSectionIds& walls = _vertices[vertex].walls;
  if (!std::ranges::count(walls, wall)) walls.push_back(wall);
}

// Flips the edges that cross the way, until none does. Where the triangles beside one form no convex
// quadrangle, others have to go first.
bool QORVisWallPlan::ClearWay(Edge way, const Edges& crossed, Edges& made) {
  std::deque<Edge> waiting(crossed.begin(), crossed.end());
  // An edge that can't be flipped yet goes to the back and comes round again. The limit, 125 tries
  // for 5 edges, ends this if no flip helps.
  for (size_t tries = 0, most = 100 + crossed.size() * crossed.size(); !waiting.empty(); ++tries) {
    if (tries > most) return false;
    const Edge edge = waiting.front();
    waiting.pop_front();
    const Edge other{GetApex(edge), GetApex({edge.to, edge.from})};
    if (!Cross(edge, other)) {
      waiting.push_back(edge);
      continue;
    }
    // The new diagonal may still cross the way and then waits as well. The last one is the way
    // itself, which shares its ends and so doesn't count as crossing.
    Flip(edge);
    (Cross(other, way) ? waiting.push_back(other) : made.push_back(other));
  }
  // Having no crossing edges left isn't enough: Connect goes on to mark this edge as a wall, so it
  // has to exist.
  return GetApex(way) != None;
}
