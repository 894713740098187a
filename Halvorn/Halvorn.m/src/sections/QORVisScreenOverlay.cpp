/*
 * Divides a rectangle into convex cells by laying triangles and segments over it one by one, then
 * gives the cells out as triangles. Each cell has its own copy of its covers, so a piece split off
 * keeps those of the whole. Both overlay methods ask Overlap before they cut with SplitOffRight.
 * Outlines must stay convex and counter-clockwise, since the tests, the cuts and the final fans
 * rely on it.
 */
#include "sections/QORVisScreenOverlay.h"

#include <span>

namespace {

using Point = QORMathPoint2D;
using Outline = std::vector<Point>;

// In pixels. Points that near a line lie on it, so that no cell is split at its own edge.
constexpr double OnLine = 1e-3;

// How far a point lies to the left of the way from a to b.
auto MeasureFrom(const Point& a, const Point& b) {
  return [a, along = QORMathDirection2D(a, b)](const Point& point) {
    const double distance = along ^ (point - a);
    return std::abs(distance) <= OnLine ? 0 : distance;
  };
}

// The inside is left of each edge, so an edge with none of the others strictly left of it parts
// the two; shapes that merely touch don't overlap. A segment counts as an outline of two points,
// whose edges run there and back, so the others must lie on both sides of it.
bool HasEdgeThatExcludes(std::span<const Point> outline, std::span<const Point> others) {
  for (size_t i = 0; i < outline.size(); ++i) {
    const Point &a = outline[i], &b = outline[(i + 1) % outline.size()];
    const auto left = MeasureFrom(a, b);
    if (a.DistanceTo(b) > OnLine &&
        std::ranges::none_of(others, [&](const Point& point) { return left(point) > 0; }))
      return true;
  }
  return false;
}

bool Overlap(std::span<const Point> a, std::span<const Point> b) {
  return !HasEdgeThatExcludes(a, b) && !HasEdgeThatExcludes(b, a);
}

// Leaves what is to the left of the line, and answers the rest. Either may be empty.
Outline SplitOffRight(Outline& outline, const Point& a, const Point& b) {
  const auto measure = MeasureFrom(a, b);
  if (std::ranges::none_of(outline, [&](const Point& point) { return measure(point) < 0; })) return {};
  if (std::ranges::none_of(outline, [&](const Point& point) { return measure(point) > 0; }))
    return std::exchange(outline, {});
  Outline left, right;
  for (size_t i = 0; i < outline.size(); ++i) {
    const Point &from = outline[i], &to = outline[(i + 1) % outline.size()];
    const double here = measure(from), there = measure(to);
    if (here >= 0) left.push_back(from);
    if (here <= 0) right.push_back(from);
    // With here 3 and there -1 the crossing lies 3 / 4 of the way along, and both parts get it.
    if (here * there < 0) right.push_back(left.emplace_back(from + (to - from) * (here / (here - there))));
  }
  outline = std::move(left);
  return right;
}

}  // namespace

QORVisScreenOverlay::QORVisScreenOverlay(double width, double height)
    : _cells{{{{0, 0}, {width, 0}, {width, height}, {0, height}}, {}}} {}

void QORVisScreenOverlay::OverlayTriangle(const QORVisTriangle2D& triangle) {
  if (!triangle.IsValid() || triangle.GetSections().empty()) return;
  const QORVisTriangle2D::Cover cover = triangle.GetSections().front();
  Point corners[] = {triangle.GetCorner(0), triangle.GetCorner(1), triangle.GetCorner(2)};
  if (((corners[1] - corners[0]) ^ (corners[2] - corners[0])) < 0) std::swap(corners[1], corners[2]);
  // Kept apart, because growing _cells would invalidate the loop over it.
  std::vector<Cell> outside;
  for (Cell& cell : _cells) {
    if (!Overlap(corners, cell.outline) ||
        std::ranges::count(cell.covers, cover.wall, &QORVisTriangle2D::Cover::wall))
      continue;
    for (int i = 0; i < 3; ++i)
      outside.push_back({SplitOffRight(cell.outline, corners[i], corners[(i + 1) % 3]), cell.covers});
    // What is left after three cuts lies inside the triangle. The pieces outside copied the covers
    // before this one was added.
    cell.covers.push_back(cover);
  }
  std::ranges::move(outside, std::back_inserter(_cells));
  std::erase_if(_cells, [](const Cell& cell) { return cell.outline.empty(); });
}

void QORVisScreenOverlay::OverlaySegment(const Point& a, const Point& b) {
  if (!(a.DistanceTo(b) > OnLine)) return;
  // The count is taken first, so new pieces aren't visited. A cell in which the segment ends is
  // still cut right across.
  for (size_t i = 0, count = _cells.size(); i < count; ++i)
    if (Overlap(std::array{a, b}, _cells[i].outline))
      _cells.push_back({SplitOffRight(_cells[i].outline, a, b), _cells[i].covers});
}

QORVisHeldList<QORVisTriangle2D> QORVisScreenOverlay::Triangulate() const {
  QORVisHeldList<QORVisTriangle2D> triangles;
  for (const Cell& cell : _cells) {
    QORVisHeldList<QORVisTriangle2DVertex> ring;
    for (const Point& point : cell.outline) ring.Adopt(new QORVisTriangle2DVertex(point));
    // Four corners give (0, 1, 2) and (0, 2, 3).
    for (int i = 2; i < ring.Size(); ++i)
      triangles.Adopt(new QORVisTriangle2D(ring[0], ring[i - 1], ring[i]))->SetSections(cell.covers);
  }
  return triangles;
}
