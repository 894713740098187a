/*
 * Turns the lines and cubic curves that a font draws into closed polygons on whole units.
 * BeginContour and AddSegment only record them, in arrays that Flatten later walks in the same
 * order: one point for a contour's start, one for a line, three for a curve. A Flattener writes
 * the result into GlyphContours and halves curves until they are flat. The record stays unchanged,
 * so Flatten can start again with a coarser tolerance.
 */
#include "outlines/GlyphOutlineBuilder.h"

#include <algorithm>
#include <cmath>

#include "outlines/GlyphContours.h"

namespace {

QORMathPoint2Df Sum(float a, const QORMathPoint2Df& p, float b, const QORMathPoint2Df& q, float c = 0,
                    const QORMathPoint2Df& r = {}) {
  return QORMathPoint2Df(a * p.x + b * q.x + c * r.x, a * p.y + b * q.y + c * r.y);
}

// Glyphs lie on a grid of 16-bit numbers.
GlyphPoint Truncate(const QORMathPoint2Df& point) {
  // Clamped first, since converting a float beyond the target's range is undefined: 40000 becomes
  // 32767. Fractions are cut towards zero, 2.9 to 2 and -2.9 to -2.
  const auto part = [](float value) {
    return static_cast<int16_t>(std::isnan(value) ? 0
                                                  : std::clamp(value, float{INT16_MIN}, float{INT16_MAX}));
  };
  return {part(point.x), part(point.y)};
}

bool IsSame(const GlyphPoint& a, const GlyphPoint& b) {
  return a.x == b.x && a.y == b.y;
}

class Flattener {
 public:
  Flattener(GlyphContours& contours, double tolerance)
      : _contours(contours), _tolerance2(tolerance * tolerance) {}

  void Begin(const QORMathPoint2Df& point) {
    _contours.pointCounts.push_back(1);
    _contours.points.push_back(Truncate(point));
    _first = _contours.points.size() - 1;
    _pen = Truncate(point);
  }
  // Contours close by themselves: their end is not repeated.
  void AddFlatPoint(const QORMathPoint2Df& point) {
    _pen = Truncate(point);
    if (IsSame(_pen, _contours.points[_first]) || IsSame(_pen, _contours.points.back())) return;
    _contours.points.push_back(_pen);
    ++_contours.pointCounts.back();
  }
  void FlattenCubic(const QORMathPoint2Df& p1, const QORMathPoint2Df& p2, const QORMathPoint2Df& p3,
                    int depth = 0);
  // Whether curves were left undivided because there were too many.
  bool IsExhausted() const { return _divisions == MaxDivisions; }

 private:
  // Without tolerance, or in a damaged font, division would not end by itself.
  static constexpr int MaxDepth = 16, MaxDivisions = 4096;
  static bool IsWithinAUnit(const QORMathPoint2Df& a, const QORMathPoint2Df& b) {
    return std::abs(a.x - b.x) < 1 && std::abs(a.y - b.y) < 1;
  }

  GlyphContours& _contours;
  const double _tolerance2;
  // An index, since the array of points may move as it grows.
  size_t _first = 0;  // of the present contour
  GlyphPoint _pen{};
  int _divisions = 0;
};

// Squared.
double GetDistanceToChord(const QORMathPoint2Df& point, const QORMathPoint2Df& from,
                          const QORMathPoint2Df& to) {
  const double x = point.x - from.x, y = point.y - from.y, dx = to.x - from.x, dy = to.y - from.y;
  const double length2 = dx * dx + dy * dy;
  // A chord without length leaves the distance to its start. The clamp measures points beyond an
  // end from that end. From (0, 0) to (10, 0), point (5, 3) gives along 0.5 and the result 9.
  const double along = length2 > 0 ? std::clamp((x * dx + y * dy) / length2, 0.0, 1.0) : 0;
  return (x - along * dx) * (x - along * dx) + (y - along * dy) * (y - along * dy);
}

// The curve starts at _pen, which has been cut to whole units, so the call before must have left
// the pen at its end.
void Flattener::FlattenCubic(const QORMathPoint2Df& p1, const QORMathPoint2Df& p2, const QORMathPoint2Df& p3,
                             int depth) {
  const QORMathPoint2Df p0(_pen.x, _pen.y);
  const QORMathPoint2Df middle((p0.x + 3 * p1.x + 3 * p2.x + p3.x) * 0.125f,
                               (p0.y + 3 * p1.y + 3 * p2.y + p3.y) * 0.125f);
  const QORMathPoint2Df chord = Sum(0.5f, p0, 0.5f, p3);
  // Points (0, 0), (0, 8), (8, 8), (8, 0) have their middle at (4, 6) and the chord's at (4, 0):
  // 36 exceeds the least squared tolerance of 0.25, so the curve is divided.
  const double dx = middle.x - chord.x, dy = middle.y - chord.y;
  const bool isShort = IsWithinAUnit(p0, p1) && IsWithinAUnit(p0, p2) && IsWithinAUnit(p0, p3);
  // The middle of an S lies on the chord; its bends reach less than a third as far as its control points.
  const bool isFlat =
      dx * dx + dy * dy < _tolerance2 &&
      std::max(GetDistanceToChord(p1, p0, p3), GetDistanceToChord(p2, p0, p3)) < 9 * _tolerance2;
  if (isFlat || isShort || depth == MaxDepth || IsExhausted()) {
    AddFlatPoint(p3);
    return;
  }
  ++_divisions;
  // De Casteljau's halving: both parts together trace the same curve and share the point in the
  // middle. The first must be done first, as points are appended in drawing order.
  FlattenCubic(Sum(0.5f, p0, 0.5f, p1), Sum(0.25f, p0, 0.5f, p1, 0.25f, p2), middle, depth + 1);
  _pen = Truncate(middle);
  FlattenCubic(Sum(0.25f, p1, 0.5f, p2, 0.25f, p3), Sum(0.5f, p2, 0.5f, p3), p3, depth + 1);
}

}  // namespace

void GlyphOutlineBuilder::BeginContour(const QORMathPoint2Df& point) {
  _segmentCounts.push_back(0);
  _points.push_back(point);
}

void GlyphOutlineBuilder::AddSegment(SegmentKind kind, const QORMathPoint2Df* points) {
  // Segments before the first contour have no start and are dropped.
  if (_segmentCounts.empty()) return;
  if (kind == Line && points->x == _points.back().x && points->y == _points.back().y) return;
  _segments.push_back(kind);
  _points.insert(_points.end(), points, points + (kind == Line ? 1 : 3));
  ++_segmentCounts.back();
}

std::unique_ptr<GlyphContours> GlyphOutlineBuilder::Flatten(double tolerance) const {
  auto contours = std::make_unique<GlyphContours>();
  // Points lie on whole units: anything finer would only trace the grid.
  tolerance = std::max(tolerance, 0.5);
  // One Flattener serves the whole glyph, so its limit of divisions holds for all curves together.
  // A retry quadruples the tolerance, from 0.5 to 131072 at most, which makes ten passes the
  // limit.
  Flattener flattener(*contours, tolerance);
  const QORMathPoint2Df* point = _points.data();
  const SegmentKind* segment = _segments.data();
  for (const uint32_t count : _segmentCounts) {
    flattener.Begin(*point++);
    for (const SegmentKind* const end = segment + count; segment != end; ++segment) {
      if (*segment == Line) {
        flattener.AddFlatPoint(*point++);
      } else {
        flattener.FlattenCubic(point[0], point[1], point[2]);
        point += 3;
      }
    }
  }
  // Rather coarser as a whole than fine at its start only.
  if (flattener.IsExhausted() && tolerance < UINT16_MAX) return Flatten(4 * tolerance);
  return contours;
}
