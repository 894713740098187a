/*
 * Converts an outline into points with flags that tell how each is joined to its neighbours. Cubic
 * outlines keep absolute coordinates and get a closing point at the end, whatever the style.
 * Quadratic ones are taken component by component, with steps from point to point, and a function
 * chosen by style works out the flags from a Place. A simple glyph passes as a single component.
 */
#include "opentype/GlyphOutlinePoint.h"

#include <span>
#include <utility>

#include "opentype/GlyphOutline.h"

namespace {

using Point = GlyphOutline::Point;
using Flag = GlyphOutlinePoint::Flag;

// Lines and curves count by themselves: a point between them both ends and starts one.
void AppendCubicContour(const Point* points, size_t count, std::vector<GlyphOutlinePoint>& out) {
  for (size_t i = 0; i < count; ++i) {
    unsigned flags = Flag::IsControl;
    if (points[i].isOnCurve) {
      // The first point has nothing to end, so it gets StartsContour instead.
      flags = i == 0 ? Flag::StartsContour : points[i - 1].isOnCurve ? Flag::EndsLine : Flag::EndsCurve;
      if (i + 1 < count) flags |= points[i + 1].isOnCurve ? Flag::StartsLine : Flag::StartsCurve;
    }
    if (i + 1 == count) flags |= Flag::EndsContour;
    out.push_back({static_cast<uint16_t>(flags), points[i].x, points[i].y});
  }
}

void AppendCubicOutline(const GlyphOutline& outline, std::vector<GlyphOutlinePoint>& out) {
  size_t first = 0, lastStart = 0;
  for (const uint32_t end : outline.contourEnds) {
    AppendCubicContour(&outline.points[first], end - first, out);
    // Leaves the start of the contour just done in lastStart, for the closing point below.
    lastStart = std::exchange(first, end);
  }
  if (out.empty()) return;
  // The end of the glyph draws the line that closes its last contour.
  out.back().flags = static_cast<uint16_t>((out.back().flags & ~Flag::EndsContour) | Flag::StartsLine);
  const Point& start = outline.points[lastStart];
  out.push_back({Flag::EndsLine | Flag::EndsContour, start.x, start.y});
}

// A point of a component with quadratic curves. Its neighbours count also across contours.
struct Place {
  std::span<const Point> points;
  size_t i, contourStart, contourEnd;

  // A negative step wraps when cast, and the sum wraps back: with i = 5, step -1 reads point 4.
  // The neighbour must exist.
  bool IsOnCurve(ptrdiff_t step = 0) const { return points[i + static_cast<size_t>(step)].isOnCurve; }
  bool IsFirst() const { return i == 0; }
  bool IsLast() const { return i + 1 == points.size(); }
  bool EndsContour() const { return i + 1 == contourEnd; }
};

constexpr unsigned MaxControls = 7, HasMostControls = Flag::HasTwoControls << (MaxControls - 2);

// Of a point on the outline: how it is joined, and how many control points follow.
unsigned GetJoinFlags(const Place& place) {
  unsigned flags = 0;
  // Each further control point adds a bit: three give StartsCurve, 0x100 and 0x200. The count
  // stops at the contour's end and at seven.
  for (unsigned k = 1; k <= MaxControls && place.i + k < place.contourEnd && !place.IsOnCurve(k); ++k) {
    flags |= k == 1 ? Flag::StartsCurve : Flag::HasTwoControls << (k - 2);
  }
  // The last point of a component has no next one to look at, so it leaves before the neighbours
  // are read.
  if (place.IsLast()) return flags;
  if (place.IsFirst()) return flags | (place.IsOnCurve(1) ? Flag::StartsLine : 0);
  if (place.IsOnCurve(-1)) return flags | (place.IsOnCurve(1) ? Flag::IsWithinLines : Flag::EndsLine);
  return flags | Flag::EndsCurve | (place.IsOnCurve(1) ? Flag::StartsLine : 0);
}

unsigned GetOpenTypeFlags(const Place& place) {
  return (place.IsOnCurve() ? GetJoinFlags(place) : unsigned{Flag::IsControl}) |
         (place.i == place.contourStart ? Flag::StartsContour : 0) |
         (place.EndsContour() ? Flag::EndsContour : 0);
}

unsigned GetTrueTypeFlags(const Place& place) {
  const unsigned end = place.EndsContour() ? Flag::EndsContour : 0;
  if (place.IsOnCurve()) {
    const unsigned flags = GetJoinFlags(place);
    // With seven control points the other flags are dropped. The end of a contour can't get lost,
    // as those points still follow in it.
    return flags & HasMostControls ? HasMostControls | Flag::StartsCurve : flags | end;
  }
  if (end) return Flag::IsControl | end;
  // Control points that end a contour are gone by now, so the next point exists.
  if (place.IsFirst()) return place.IsOnCurve(1) ? Flag::IsControl | Flag::StartsContour : Flag::StartsCurve;
  return place.IsOnCurve(-1) && place.IsOnCurve(1) ? Flag::IsControl : 0;
}

void AppendQuadraticComponent(const GlyphOutline& outline, int firstContour, int contourCount,
                              unsigned (*getFlags)(const Place&), std::vector<GlyphOutlinePoint>& out) {
  // Without contours, the end of the component would be read below from the entry before its
  // first.
  if (contourCount == 0) return;
  const uint32_t* const ends = outline.contourEnds.data() + firstContour;
  const size_t first = firstContour > 0 ? ends[-1] : 0;
  Place place{std::span(outline.points).subspan(first, ends[contourCount - 1] - first), 0, 0, 0};
  // Set once for the component, not for each contour: points (100, 50) and (130, 50) give steps
  // (100, 50) and (30, 0), even when a contour ends between them.
  Point before{};
  for (int contour = 0; contour < contourCount; ++contour) {
    place.contourStart = place.i;
    for (place.contourEnd = ends[contour] - first; place.i < place.contourEnd; ++place.i) {
      const Point& point = place.points[place.i];
      out.push_back({static_cast<uint16_t>(getFlags(place)), point.x - before.x, point.y - before.y});
      before = point;
    }
  }
}

}  // namespace

std::vector<GlyphOutlinePoint> MakeOutlinePoints(const GlyphOutline& outline,
                                                 GlyphOutlinePoint::Style style) {
  std::vector<GlyphOutlinePoint> result;
  // One more for the closing point of a cubic outline.
  result.reserve(outline.points.size() + 1);
  const auto getFlags = style == GlyphOutlinePoint::TrueType ? GetTrueTypeFlags : GetOpenTypeFlags;
  if (outline.isCubic) {
    AppendCubicOutline(outline, result);
  } else if (outline.componentContourCounts.empty()) {
    AppendQuadraticComponent(outline, 0, outline.GetContourCount(), getFlags, result);
  }
  int contour = 0;
  for (const int count : outline.componentContourCounts) {
    AppendQuadraticComponent(outline, contour, count, getFlags, result);
    contour += count;
  }
  return result;
}
