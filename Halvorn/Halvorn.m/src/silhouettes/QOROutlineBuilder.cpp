/*
 * Turns the faces of a rep into line segments along its silhouette. AddTesselation compares each
 * face with the next one in a table kept from earlier views: one that matches is only turned to
 * the new view, one that differs replaces the rest of the table. ComputeOutlines builds the table
 * if needed and picks edges by the way their triangles face; the segments are then handed out or
 * drawn. _nextFace ties these calls together, so SetViewingParameters must come before the first
 * face of a view.
 */
#include "silhouettes/QOROutlineBuilder.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>
#include <utility>

#include "System/QORNewOrThrow.h"
#include "mesh/QORViz3DFace.h"
#include "primitives/QOR3DLineGP.h"
#include "render/QORRender.h"
#include "viewpoint/QOR3DViewpoint.h"

QOROutlineBuilder::QOROutlineBuilder() = default;
QOROutlineBuilder::~QOROutlineBuilder() = default;

void QOROutlineBuilder::SetViewingParameters(const float eye[3], const float sight[3], int perspective) {
  _view = {QORMathPointf(eye), QORMathVectorf(sight), perspective != 0};
  // The faces of a view that never got its outlines.
  if (!_table.IsBuilt()) _table.DropFacesFrom(0);
  _nextFace = 0;
}

// The scale takes effect when a table is built; one that is built already keeps the scale of its
// time.
void QOROutlineBuilder::SetView(QORRender& render, const QOR3DViewpoint& viewpoint) {
  float scale = 1;
  render.GetToleranceScale(scale);
  SetToleranceScale(scale);
  const bool isPerspective = viewpoint.GetProjectionType() == QORProjectionPerspective;
  SetViewingParameters(&viewpoint.GetOrigin().x, &viewpoint.GetSightDirection().x, isPerspective);
}

void QOROutlineBuilder::SightVector(const float point[3], float sight[3]) const {
  const QORMathVectorf way(_view.GetSight(QORMathPoint(point)));
  std::copy_n(&way.x, 3, sight);
}

void QOROutlineBuilder::TriangleNormalDirection(const float a[3], const float b[3], const float c[3],
                                                float normal[3]) {
  const QORMathPoint p(a), q(b), r(c);
  const QORMathVectorf direction((q - p) ^ (r - q));
  std::copy_n(&direction.x, 3, normal);
}

bool QOROutlineBuilder::IsFront(const float point[3], const float normal[3]) const {
  return _view.IsFront(QORMathPoint(point), QORMathVector(normal));
}

// Faces.

void QOROutlineBuilder::AddTesselation(const float* vertices, unsigned vertexCount,
                                       const QORViz3DFaceView& face, const void* tag) try {
  if (!vertices || vertexCount == 0) return;
  const auto turn = [&] { return _table.TurnFace(_nextFace, vertices, vertexCount, face, _view, tag); };
  // With faces A, B, C in the table and A, B, D in the view, A and B are turned, then C is dropped
  // and D added. Other tables are tried at the first face only, because they are exchanged as a
  // whole.
  const bool isKnown = (_table.IsBuilt() && _nextFace < _table.GetFaceCount() && turn()) ||
                       (_nextFace == 0 && TakeOtherTable(turn));
  if (!isKnown) {
    _table.DropFacesFrom(_nextFace);
    _table.AddFace(vertices, vertexCount, face, _view, tag);
  }
  ++_nextFace;
} catch (...) {
  // The table may be half changed by now, so nothing of it is kept.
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
  // The length of the array isn't known here, so the count is the largest whose floats an int can
  // number: 715827882 vertices have 2147483646 floats.
  AddTesselation(vertices, std::numeric_limits<int>::max() / 3, view, tag);
}

// One that begins with this face. When there is none, the one at hand makes room.
bool QOROutlineBuilder::TakeOtherTable(auto turnFace) {
  constexpr size_t MostOthers = 3;
  if (!_table.IsBuilt() || _table.GetFaceCount() == 0) return false;
  // The table at hand has just failed to match, so it goes to place 0 and the search starts at 1.
  // With T at hand and U, V, W put away, a match of V leaves T, U, W; without one, W is dropped
  // and _table stays empty for the new faces.
  _otherTables.insert(_otherTables.begin(), std::exchange(_table, {}));
  for (size_t i = 1; i < _otherTables.size(); ++i) {
    std::swap(_table, _otherTables[i]);
    if (turnFace()) {
      _otherTables.erase(_otherTables.begin() + i);
      return true;
    }
    std::swap(_table, _otherTables[i]);
  }
  if (_otherTables.size() > MostOthers) _otherTables.pop_back();
  return false;
}

void QOROutlineBuilder::DropFaces() {
  _table.DropFacesFrom(0);
  _otherTables = {};
}

void QOROutlineBuilder::ClearOutlinesTables() {
  _table = {};
  _otherTables = {};
  _nextFace = 0;
}

// Outlines.

void QOROutlineBuilder::ComputeOutlines() try {
  ClearOutlines();
  // Without faces in this view, those of the last one stand.
  if (_nextFace != 0 && _nextFace < _table.GetFaceCount()) _table.DropFacesFrom(_nextFace);
  _nextFace = 0;
  if (!_table.IsBuilt()) _table.Build(_toleranceScale);
  for (const bool areOpposed : {false, true}) {
    for (const auto& [triangles, points] : _table.GetEdges(areOpposed)) {
      const auto [a, b] = triangles;
      // A front and a back triangle make an outline if their corners run alike. If they are
      // opposed, two that face the same way do: (true != true) != true holds.
      if (b == QOROutlineTable::None ? _showsBoundary
                                     : (_table.IsFront(a) != _table.IsFront(b)) != areOpposed)
        AddSegment(&_table.GetPoint(points[0]).x, &_table.GetPoint(points[1]).x, _table.GetTag(a),
                   _table.GetTag(b));
    }
  }
} catch (...) {
  ClearOutlinesTables();
  throw;
}

void QOROutlineBuilder::AddSegment(const float a[3], const float b[3], const void* tagA, const void* tagB) {
  for (const float* const end : {a, b}) {
    for (int axis = 0; axis < 3; ++axis) _segments.push_back(end[axis]);
  }
  for (const void* const tag : {tagA, tagB}) _tags.push_back(tag);
}

void QOROutlineBuilder::GetOutlines(const float*& points, int& count, const void* const*& tags) const {
  points = _segments.data();
  count = static_cast<int>(_segments.size() / 6);
  tags = _tags.data();
}

QORHolder<QOR3DLineGP> QOROutlineBuilder::MakeOutlines(bool asChains) const {
  const auto make = [](const std::vector<float>& points) {
    // The points have to be copied, because those of GetChains are gone when this returns.
    return QORHolder<QOR3DLineGP>(QORNewOrThrow<QOR3DLineGP>(
        points.data(), static_cast<int>(points.size() / 3), QORCopyPoints, QORLineSegments));
  };
  if (_segments.empty()) return {};
  return asChains ? make(GetChains()) : make(_segments);
}

// The points of all segments in their order.
std::vector<float> QOROutlineBuilder::GetChains() const {
  constexpr int None = -1;
  using Point = std::array<float, 3>;
  const auto getPoint = [this](int end) {
    const float* const point = &_segments[size_t{3} * end];
    return Point{point[0], point[1], point[2]};
  };
  // Dashes begin anew where a line goes on between other faces, as that is a corner.
  const auto getFaces = [this](int end) { return std::minmax(_tags[end], _tags[end ^ 1]); };
  std::vector<int> ends(_segments.size() / 3), next(ends.size(), None);
  std::iota(ends.begin(), ends.end(), 0);
  std::ranges::sort(ends, {}, getPoint);
  for (size_t i = 1; i < ends.size(); ++i) {
    const int a = ends[i - 1], b = ends[i];
    // Sorting by coordinates puts the ends at one point side by side. Each end gets one partner at
    // most, so where three meet, one stays free and a chain stops there.
    if (next[a] == None && getPoint(a) == getPoint(b) && getFaces(a) == getFaces(b)) next[a] = b, next[b] = a;
  }
  std::vector<float> points;
  points.reserve(_segments.size());
  std::vector<bool> isDone(ends.size() / 2);
  const auto add = [&](int end) {
    const float* const point = &_segments[size_t{3} * end];
    points.insert(points.end(), point, point + 3);
  };
  const auto follow = [&](int end) {
    // Segment 0 has the ends 0 and 1, segment 1 has 2 and 3. If 1 and 3 meet, the way from 0
    // writes 0, 1, 3, 2, which turns segment 1 round.
    for (; end != None && !isDone[end / 2]; end = next[end]) {
      isDone[end / 2] = true;
      add(end);
      end ^= 1;  // the other one of the segment
      add(end);
    }
  };
  // Open chains start at a free end; begun in the middle, one would fall into two pieces.
  for (const int end : ends)
    if (next[end] == None) follow(end);
  for (const int end : ends) follow(end);  // around what is closed
  return points;
}

void QOROutlineBuilder::DrawOutlines(QORRender& render) const {
  // It lives on until the frame ends.
  if (const QORHolder<QOR3DLineGP> lines = MakeOutlines(false)) lines->Draw(render);
}

void QOROutlineBuilder::ClearOutlines() {
  _segments = {};
  _tags = {};
}
