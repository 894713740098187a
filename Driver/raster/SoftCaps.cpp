#include "SoftCaps.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftBox.h"
#include "threading/QORParallelFor.h"

void SoftCaps::SetView(const SoftMatrix& toEye, const SoftMatrix& toPicture) {
  _toPicture = toPicture;
  toPicture.GetInverse(_fromPicture);
  toEye.GetInverse(_fromEye);
}

void SoftCaps::SetWalls(const std::vector<Wall>& walls) {
  _walls.resize(walls.size());
  for (size_t i = 0; i < walls.size(); ++i) static_cast<Wall&>(_walls[i]) = walls[i];
  _isGathering = false;
}

void SoftCaps::SetSurface(const SoftSurface* surface) {
  _isGathering = surface && HasWalls();
  if (surface) _surface = *surface;
}

// Outlines.

bool SoftCaps::FindWallsThrough(const float* points, size_t count, const SoftMatrix& model,
                                std::vector<int>& walls) const {
  SoftBox box = SoftBox(points, count).GetMoved(model);
  constexpr double Rounding = 1e-9;
  for (int axis = 0; axis < 3; ++axis)
    box.half[axis] += Rounding * (box.half[axis] + std::abs(box.center[axis]));
  walls.clear();
  for (size_t i = 0; i < _walls.size(); ++i) {
    const SoftPlane& plane = _walls[i].plane;
    const double* const normal = plane.equation;
    const double reach = box.half[0] * std::abs(normal[0]) + box.half[1] * std::abs(normal[1]) +
                         box.half[2] * std::abs(normal[2]);
    if (!(std::abs(plane.GetHeight(box.center)) > reach)) walls.push_back(static_cast<int>(i));
  }
  return !walls.empty();
}

bool SoftCaps::MayMeet(const float* points, size_t count) {
  constexpr size_t MostVertices = 256;  // of more, a face may use but a few
  return points && count != 0 && (count > MostVertices || FindWallsThrough(points, count, _model, _metWalls));
}

// In runs, each of which few walls pass through.
std::vector<SoftCaps::Cut> SoftCaps::FindCuts(const Face& face) const {
  std::vector<Cut> cuts;
  std::vector<int> walls;
  // Where it has most of the vertices, a look at all of them is worth it.
  if (face.count != 0 && face.view.GetIndexCount() >= face.count &&
      !FindWallsThrough(face.points, face.count, face.model, walls))
    return cuts;
  constexpr size_t RunLength = 9 * 32;
  float corners[RunLength];
  size_t gathered = 0;
  const auto endRun = [&] {
    if (FindWallsThrough(corners, gathered / 3, face.model, walls))
      FindCuts({corners, gathered}, face.model, walls, cuts);
    gathered = 0;
  };
  face.view.ForEachTriangle([&](size_t a, size_t b, size_t c) {
    if (std::max({a, b, c}) >= face.count) return;
    for (const size_t vertex : {a, b, c}) {
      std::copy_n(face.points + 3 * vertex, 3, corners + gathered);
      gathered += 3;
    }
    if (gathered == RunLength) endRun();
  });
  if (gathered != 0) endRun();
  return cuts;
}

void SoftCaps::FindCuts(std::span<const float> corners, const SoftMatrix& model,
                        const std::vector<int>& walls, std::vector<Cut>& cuts) const {
  for (const int wall : walls) {
    const SoftPlane plane = _walls[wall].plane.Before(model);
    for (size_t i = 0; i < corners.size(); i += 9) {
      const float* const p = &corners[i];
      const double heights[] = {plane.GetHeight(p), plane.GetHeight(p + 3), plane.GetHeight(p + 6)};
      const int keptCount = (heights[0] >= 0) + (heights[1] >= 0) + (heights[2] >= 0);
      if (keptCount % 3 == 0 || !std::isfinite(heights[0] + heights[1] + heights[2])) continue;
      Segment& segment = cuts.emplace_back(wall).segment;
      for (int from = 2, to = 0; to < 3; from = to++) {
        const bool leaves = heights[from] >= 0;
        if (leaves == (heights[to] >= 0)) continue;
        // From the inside to the outside, so that neighbours get the same point.
        const int inside = leaves ? from : to, outside = leaves ? to : from;
        const QORMathPoint start(p + 3 * inside);
        const QORMathPoint point = start + (QORMathPoint(p + 3 * outside) - start) *
                                               (heights[inside] / (heights[inside] - heights[outside]));
        (leaves ? segment.from : segment.to) = {model.Get(&point.x, 0), model.Get(&point.x, 1),
                                                model.Get(&point.x, 2)};
      }
    }
  }
}

// In the order in which they came, whoever looks at them.
void SoftCaps::ReadFaces() {
  constexpr size_t LeastIndices = 1 << 14;  // that are worth the effort
  size_t indexCount = 0;
  for (const Face& face : _faces) indexCount += face.view.GetIndexCount();
  std::vector<std::vector<Cut>> cuts(_faces.size());
  const auto read = [&](size_t i) { cuts[i] = FindCuts(_faces[i]); };
  if (indexCount >= LeastIndices)
    QORParallelFor(_faces.size(), read);
  else
    for (size_t i = 0; i < _faces.size(); ++i) read(i);

  auto solidEnd = _solidEnds.begin();
  for (size_t i = 0; i <= _faces.size(); ++i) {
    for (; solidEnd != _solidEnds.end() && *solidEnd == i; ++solidEnd) CloseSolid();
    if (i == _faces.size()) break;
    for (const auto& [number, segment] : cuts[i]) {
      OpenWall& wall = _walls[number];
      if (wall.outline.empty()) wall.color = GetColor(wall.plane, _faces[i].surface);
      wall.outline.push_back(segment);
      _hasOutlines = true;
    }
  }
  DropFaces();
}

uint32_t SoftCaps::GetColor(const SoftPlane& plane, const SoftSurface& surface) const {
  const QORMathVector normal(plane.Before(_fromEye).equation);
  return surface.GetColor(static_cast<float>(std::abs(normal.z) / normal.Norm()));
}

void SoftCaps::CloseSolid() {
  if (!std::exchange(_hasOutlines, false)) return;
  for (size_t i = 0; i < _walls.size(); ++i) {
    OpenWall& wall = _walls[i];
    if (wall.outline.empty()) continue;
    QORExtent extent;
    for (const Segment& segment : wall.outline) extent.Add(segment.from), extent.Add(segment.to);
    const double size = (extent.max - extent.min).Norm();
    extent.Intersect(wall.bounds);
    if (extent.min.x <= extent.max.x && extent.min.y <= extent.max.y && extent.min.z <= extent.max.z &&
        std::isfinite(size)) {
      _caps.push_back({_segments.size(), wall.outline.size(), static_cast<int>(i), wall.color, size});
      _segments.insert(_segments.end(), wall.outline.begin(), wall.outline.end());
    }
    wall.outline.clear();
  }
}

// Filling.

// A part within another one shows over it.
void SoftCaps::Draw(std::span<const SoftPlane> planes, int& wall) {
  ReadFaces();
  CloseSolid();
  std::ranges::stable_sort(_caps, std::greater(), &Cap::size);
  for (const Cap& cap : _caps) {
    wall = cap.wall;
    FindCrossings(std::span(_segments).subspan(cap.first, cap.count));
    if (!_crossings.empty()) Fill(cap, planes);
  }
  _caps.clear();
  _segments.clear();
}

void SoftCaps::FindCrossings(std::span<const Segment> outline) {
  _crossings.clear();
  // What lies before the near plane is replaced by edges along it, from and to one point.
  double anchor[4];
  bool hasAnchor = false;
  for (const Segment& segment : outline) {
    double from[4], to[4];
    _toPicture.Map(&segment.from.x, from);
    _toPicture.Map(&segment.to.x, to);
    const bool showsFrom = from[2] >= 0, showsTo = to[2] >= 0;
    if (showsFrom != showsTo) {
      double* const hidden = showsFrom ? to : from;
      const double* const shown = showsFrom ? from : to;
      const double part = shown[2] / (shown[2] - hidden[2]);
      for (int i = 0; i < 4; ++i) hidden[i] = shown[i] + (hidden[i] - shown[i]) * part;
      if (!std::exchange(hasAnchor, true)) std::copy_n(hidden, 4, anchor);
      showsFrom ? AddEdge(hidden, anchor) : AddEdge(anchor, hidden);
    }
    if (showsFrom || showsTo) AddEdge(from, to);
  }
  std::ranges::sort(_crossings);
}

void SoftCaps::AddEdge(const double* from, const double* to) {
  const SoftRaster::Rectangle& clip = _raster.GetClip();
  const double fromY = from[1] / from[3], toY = to[1] / to[3];
  const int top = SoftFirstPixel(std::min(fromY, toY), clip.top, clip.bottom),
            bottom = SoftFirstPixel(std::max(fromY, toY), clip.top, clip.bottom);
  if (top >= bottom) return;
  const double fromX = from[0] / from[3], slope = (to[0] / to[3] - fromX) / (toY - fromY);
  for (int row = top; row < bottom; ++row)
    _crossings.push_back({row, SoftFirstPixel(fromX + slope * (row + 0.5 - fromY), clip.left, clip.right),
                          toY > fromY ? 1 : -1});
}

void SoftCaps::Fill(const Cap& cap, std::span<const SoftPlane> planes) {
  const SoftPlane& own = _walls[cap.wall].plane;
  const auto [a, b, c, d] = own.Before(_fromPicture).equation;
  const double zX = -a / c, zY = -b / c, zAtOrigin = -d / c;
  if (!std::isfinite(zX + zY + zAtOrigin)) return;
  _limits.assign({{0, 0, -1, 1}});  // the far plane
  for (const SoftPlane& plane : planes) {
    if (plane != own) _limits.push_back(plane.Before(_fromPicture));
  }
  const auto fill = [&](int row, int left, int right) {
    const double start[] = {0, row + 0.5, zAtOrigin + zY * (row + 0.5)};
    for (const SoftPlane& limit : _limits) {
      const double height = limit.GetHeight(start), rise = limit.equation[0] + limit.equation[2] * zX;
      if (rise == 0 && height < 0) return;
      if (rise != 0) (rise > 0 ? left : right) = SoftFirstPixel(-height / rise, left, right);
    }
    if (left < right) _raster.FaceRun(row, left, right, start[2], zX, zY, cap.color);
  };
  // Where the faces don't turn alike, or leave gaps, every other stretch of a row is inside.
  const auto fillRows = [&](auto first, auto last) {
    while (first != last) {
      const int row = first->row;
      int total = 0, winding = 0;
      auto end = first;
      for (; end != last && end->row == row; ++end) total += end->step;
      bool isOdd = true;
      for (auto next = std::next(first); next != end; first = next++, isOdd = !isOdd) {
        winding += first->step;
        if (total == 0 ? winding != 0 : isOdd) fill(row, first->column, next->column);
      }
      first = end;
    }
  };
  constexpr int LeastRows = 64;  // that are worth the effort
  if (_crossings.back().row - _crossings.front().row < LeastRows || !_raster.HasBands())
    return fillRows(_crossings.begin(), _crossings.end());
  const int height = _raster.GetBandHeight(), firstBand = _crossings.front().row / height;
  QORParallelFor(_crossings.back().row / height - firstBand + 1, [&](size_t band) {
    const int top = (firstBand + static_cast<int>(band)) * height;
    const auto getFrom = [&](int row) {
      return std::ranges::lower_bound(_crossings, row, {}, &Crossing::row);
    };
    fillRows(getFrom(top), getFrom(top + height));
  });
}
