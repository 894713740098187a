/*
 * Works on the closed contours of a glyph, which lie one behind another in points, with their
 * lengths in pointCounts. ComputeOrientations must come before GroupHoles, which reads isOuter for
 * each contour and then reorders all three lists together. Triangulate and AddPolylines only read
 * the contours and pass them on as floats, the first as they are and the second through an offset
 * and a matrix.
 */
#include "outlines/GlyphContours.h"

#include <algorithm>

#include "fonts/QOR2DGeomText.h"
#include "outlines/GlyphTriangles.h"

GlyphCell GlyphContours::ComputeBounds() const {
  if (points.empty()) return {};
  GlyphCell box{points[0].y, points[0].y, points[0].x, points[0].x};
  for (const GlyphPoint point : points) {
    box.top = std::max<int>(box.top, point.y);
    box.bottom = std::min<int>(box.bottom, point.y);
    box.right = std::max<int>(box.right, point.x);
    box.left = std::min<int>(box.left, point.x);
  }
  return box;
}

// Sums the cross products of neighbouring points, which gives twice the signed area. The square
// (0,0) (10,0) (10,10) (0,10) gives 200 and is outer; run the other way it gives -200 and is a
// hole. An area of 0 counts as outer.
void GlyphContours::ComputeOrientations() {
  isOuter.clear();
  const GlyphPoint* first = points.data();
  for (const int count : pointCounts) {
    int64_t area = 0;
    for (int i = 0; i < count; ++i) {
      const GlyphPoint a = first[i], b = first[i + 1 == count ? 0 : i + 1];
      area += int64_t{a.x} * b.y - int64_t{b.x} * a.y;
    }
    isOuter.push_back(area >= 0);
    first += count;
  }
}

// Counts of 4, 3 and 5 give 0, 4 and 7.
std::vector<size_t> GlyphContours::GetFirstPoints() const {
  std::vector<size_t> first;
  size_t next = 0;
  for (const int count : pointCounts) {
    first.push_back(next);
    next += static_cast<size_t>(count);
  }
  return first;
}

bool GlyphContours::ContainsPoint(GlyphPoint point, int contour) const {
  if (contour < 0 || contour >= static_cast<int>(pointCounts.size())) return false;
  return ContainsPoint(point, &points[GetFirstPoints()[contour]], pointCounts[contour]);
}

bool GlyphContours::ContainsPoint(GlyphPoint point, const GlyphPoint* contour, int count) const {
  int turns = 0;
  for (int i = 0; i < count; ++i) {
    const GlyphPoint a = contour[i], b = contour[i + 1 == count ? 0 : i + 1];
    // Only one end of an edge counts as on the line, so a corner at the height of the point isn't
    // counted twice, and level edges drop out.
    if ((a.y <= point.y) == (b.y <= point.y)) continue;
    const int64_t side = int64_t{b.x - a.x} * (point.y - a.y) - int64_t{point.x - a.x} * (b.y - a.y);
    // Counts edges to the right of the point, upward ones as 1 and downward ones as -1. A sum
    // other than 0 means inside.
    if (b.y > a.y ? side > 0 : side < 0) turns += b.y > a.y ? 1 : -1;
  }
  return turns != 0;
}

// Tests just the first point of the hole, which is enough as long as contours don't cross. If no
// outer contour holds it, the last outer one before it is taken, or else the first of all.
int GlyphContours::FindOuter(int hole, const std::vector<size_t>& firstPoints) const {
  const auto contains = [&](int contour, int other) {
    return ContainsPoint(points[firstPoints[other]], &points[firstPoints[contour]], pointCounts[contour]);
  };
  int innermost = -1, firstOuter = -1, before = -1;
  for (int i = 0; i < static_cast<int>(pointCounts.size()); ++i) {
    if (!isOuter[i]) continue;
    if (firstOuter < 0) firstOuter = i;
    if (i < hole) before = i;
    // An outer contour that lies within the best one so far is a closer fit.
    if (contains(i, hole) && (innermost < 0 || contains(innermost, i))) innermost = i;
  }
  return innermost >= 0 ? innermost : before >= 0 ? before : firstOuter;
}

void GlyphContours::GroupHoles() {
  constexpr int maxContours = 5000;  // more is a damaged glyph, which would take minutes
  const int count = static_cast<int>(pointCounts.size());
  if (count > maxContours) return;
  // Without an outer contour FindOuter would give -1, which is no index into holes.
  if (std::find(isOuter.begin(), isOuter.end(), true) == isOuter.end()) return;
  const std::vector<size_t> firstPoints = GetFirstPoints();
  std::vector<std::vector<int>> holes(pointCounts.size());
  for (int i = 0; i < count; ++i) {
    if (!isOuter[i]) holes[FindOuter(i, firstPoints)].push_back(i);
  }
  GlyphContours sorted;
  const auto take = [&](int i) {
    const auto first = points.begin() + static_cast<ptrdiff_t>(firstPoints[i]);
    sorted.points.insert(sorted.points.end(), first, first + pointCounts[i]);
    sorted.pointCounts.push_back(pointCounts[i]);
    sorted.isOuter.push_back(isOuter[i]);
  };
  // Outer A, outer B and a hole in A become A, hole, B. Outer contours keep their order, and so do
  // the holes of each.
  for (int i = 0; i < count; ++i) {
    if (!isOuter[i]) continue;
    take(i);
    for (const int hole : holes[i]) take(hole);
  }
  points.swap(sorted.points);
  pointCounts.swap(sorted.pointCounts);
  isOuter.swap(sorted.isOuter);
}

std::unique_ptr<GlyphTriangles> GlyphContours::Triangulate() const {
  auto triangles = std::make_unique<GlyphTriangles>();
  std::vector<float> coordinates;
  coordinates.reserve(2 * points.size());
  for (const GlyphPoint point : points)
    coordinates.insert(coordinates.end(), {float(point.x), float(point.y)});
  triangles->list.Fill(coordinates.data(), static_cast<int>(pointCounts.size()), pointCounts.data());
  return triangles;
}

void GlyphContours::AddPolylines(const float* offset, const float* matrix,
                                 QOR2DGeomTextPolylineList& out) const {
  const int contourCount = static_cast<int>(pointCounts.size());
  // One more point for each contour, to close it: contours of 4 and 3 points need 9.
  const int newPoints = static_cast<int>(points.size()) + contourCount;
  // Without room nothing is appended, and out keeps its counts.
  if (!out.ReserveMore(contourCount, newPoints)) return;
  float* to = out.points + 2 * out.pointCount;
  const GlyphPoint* point = points.data();
  for (const int count : pointCounts) {
    const GlyphPoint* const first = point;
    for (const GlyphPoint* const end = first + count; point != end; ++point, to += 2) {
      TransformGlyphPointShort(offset, matrix, *point, to);
    }
    TransformGlyphPointShort(offset, matrix, *first, to);
    to += 2;
    out.polylinePointCounts[out.polylineCount++] = count + 1;
  }
  out.pointCount += newPoints;
}
