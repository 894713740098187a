/*
 * Turns glyph outlines into closed polylines. The tessellation factor sets the number of pieces
 * per curve, which picks a row in a table of curve weights computed at compile time.
 * FlattenOutlineContours reserves room for the largest possible result, then sends each contour
 * through the quadratic or the cubic walk, which both write through one LineWriter. The writer's
 * pen carries the start of the next curve from step to step.
 */
#include "opentype/GlyphOutline.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "fonts/QOR2DGeomText.h"

using Point = GlyphOutline::Point;

void GlyphOutline::Clear() {
  points.clear();
  contourEnds.clear();
  componentContourCounts.clear();
  isCubic = false;
  advanceWidth = 0;
}

namespace {

// The lines that a curve becomes at most.
constexpr int MaxOutlineDetail = 10;

// The weight of control point i in a spline of order k.
constexpr float EvalBSplineBasis(int i, int k, float t, const int* knots) {
  // Cox-de Boor recursion. With the quadratic knots, t = 0.5 gives the weights 0.25, 0.5 and 0.25.
  // The half-open test yields 0 at t = 1, which does not matter as only inner points are asked
  // for.
  const auto knot = [knots](int n) { return static_cast<float>(knots[n]); };
  if (k == 1) return knot(i) <= t && t < knot(i + 1) ? 1 : 0;
  const float left = (t - knot(i)) * EvalBSplineBasis(i, k - 1, t, knots);
  const float right = (knot(i + k) - t) * EvalBSplineBasis(i + 1, k - 1, t, knots);
  const float leftSpan = knot(i + k - 1) - knot(i), rightSpan = knot(i + k) - knot(i + 1);
  // Repeated knots make empty spans; their terms count as 0 instead of dividing by zero.
  return (rightSpan > 0 ? right / rightSpan : 0) + (leftSpan > 0 ? left / leftSpan : 0);
}

Point Middle(const Point& a, const Point& b) {
  return {(a.x + b.x) / 2, (a.y + b.y) / 2, true};
}

// How much the end points and control points of a curve count at each inner point of its line. A run of
// quadratic curves is a spline, which is drawn span by span.
struct CurveWeights {
  float quadratic[3], cubic[4];
};
using WeightTable = std::array<std::array<CurveWeights, MaxOutlineDetail>, MaxOutlineDetail + 1>;
constexpr WeightTable MakeWeights() {
  constexpr int quadraticKnots[] = {0, 0, 0, 1, 1, 1}, cubicKnots[] = {0, 0, 0, 0, 1, 1, 1, 1};
  WeightTable table{};
  for (size_t detail = 1; detail <= MaxOutlineDetail; ++detail) {
    // Entry 0 of a row stays zero: end points are written as they are, without weights.
    for (size_t i = 1; i < detail; ++i) {
      const float t = static_cast<float>(i) / static_cast<float>(detail);
      for (int k = 0; k < 3; ++k) table[detail][i].quadratic[k] = EvalBSplineBasis(k, 3, t, quadraticKnots);
      for (int k = 0; k < 4; ++k) table[detail][i].cubic[k] = EvalBSplineBasis(k, 4, t, cubicKnots);
    }
  }
  return table;
}
constexpr WeightTable Weights = MakeWeights();

// Writes the points of lines.
class LineWriter {
 public:
  // Writes without a limit, so the caller must have reserved the room.
  LineWriter(float* out, int detail) : _out(out), _detail(static_cast<size_t>(detail)) {}

  float* GetEnd() const { return _out; }
  const Point& GetPen() const { return _pen; }

  void LineTo(const Point& to) {
    *_out++ = to.x;
    *_out++ = to.y;
    _pen = to;
  }
  // The points are copies, which writing can't change.
  void CurveTo(Point control, Point to) {
    const Point from = _pen;
    float* out = _out;
    // A curve adds exactly _detail points: _detail - 1 weighted ones and its end, which is copied
    // unchanged and so meets the next piece without a gap.
    for (size_t i = 1; i < _detail; ++i, out += 2) {
      const float* const w = Weights[_detail][i].quadratic;
      out[0] = w[0] * from.x + w[1] * control.x + w[2] * to.x;
      out[1] = w[0] * from.y + w[1] * control.y + w[2] * to.y;
    }
    _out = out;
    LineTo(to);
  }
  void CurveTo(Point control1, Point control2, Point to) {
    const Point from = _pen;
    float* out = _out;
    for (size_t i = 1; i < _detail; ++i, out += 2) {
      const float* const w = Weights[_detail][i].cubic;
      out[0] = w[0] * from.x + w[1] * control1.x + w[2] * control2.x + w[3] * to.x;
      out[1] = w[0] * from.y + w[1] * control1.y + w[2] * control2.y + w[3] * to.y;
    }
    _out = out;
    LineTo(to);
  }

 private:
  float* _out;
  size_t _detail;
  Point _pen{};
};

void FlattenQuadratic(const Point* points, size_t count, LineWriter& writer) {
  // Between two control points lies a point of the outline.
  const Point& last = points[count - 1];
  // A contour may begin with a control point. It then starts at its last point, or halfway to it
  // if that is a control point too.
  const Point start = points[0].isOnCurve ? points[0] : last.isOnCurve ? last : Middle(points[0], last);
  writer.LineTo(start);
  for (size_t i = points[0].isOnCurve ? 1 : 0; i < count; ++i) {
    if (points[i].isOnCurve) {
      writer.LineTo(points[i]);
    } else if (i + 1 == count) {
      writer.CurveTo(points[i], start);
    } else if (points[i + 1].isOnCurve) {
      writer.CurveTo(points[i], points[i + 1]);
      // The end of the curve is already written; without this step it would come twice.
      ++i;
    } else {
      writer.CurveTo(points[i], Middle(points[i], points[i + 1]));
    }
  }
}

void FlattenCubic(const Point* points, size_t count, LineWriter& writer) {
  for (size_t i = 0; i < count; ++i) {
    if (points[i].isOnCurve) {
      writer.LineTo(points[i]);
    } else if (i + 2 < count) {
      // A curve takes two control points and its end at once. A control point with fewer than two
      // points behind it is dropped.
      writer.CurveTo(points[i], points[i + 1], points[i + 2]);
      i += 2;
    }
  }
}

}  // namespace

HRESULT FlattenOutlineContours(const GlyphOutline& outline, float tessellationFactor,
                               QOR2DGeomTextPolylineList& lines) {
  constexpr float rounding = 0.001f;
  // Factor 0.25 gives 2.5 and so 3 pieces. Taking off a little keeps a product just above a whole
  // number from costing one more piece.
  const int detail = std::clamp(static_cast<int>(std::ceil(tessellationFactor * MaxOutlineDetail - rounding)),
                                1, MaxOutlineDetail);
  lines.Clear();
  const int contourCount = outline.GetContourCount();
  // Two extra points for each contour cover a start between control points and a closing line.
  // Each control point counts as a whole curve, which for cubic ones is more than needed.
  size_t capacity = 2 * static_cast<size_t>(contourCount);
  for (const Point& point : outline.points) capacity += point.isOnCurve ? 1 : static_cast<size_t>(detail);
  if (!lines.ReservePolylines(contourCount) || !lines.ReservePoints(static_cast<int>(capacity)))
    return E_FAIL;

  LineWriter writer(lines.points, detail);
  size_t first = 0;
  for (const uint32_t end : outline.contourEnds) {
    const Point* const points = outline.points.data() + first;
    const size_t count = end - first;
    first = end;
    if (count < 2) continue;  // a mark for those who design fonts
    const float* const start = writer.GetEnd();
    if (outline.isCubic) {
      FlattenCubic(points, count, writer);
    } else {
      FlattenQuadratic(points, count, writer);
    }
    if (writer.GetPen().x != start[0] || writer.GetPen().y != start[1]) {
      writer.LineTo({start[0], start[1], true});
    }
    lines.polylinePointCounts[lines.polylineCount++] = static_cast<int>(writer.GetEnd() - start) / 2;
  }
  lines.pointCount = static_cast<int>(writer.GetEnd() - lines.points) / 2;
  return S_OK;
}
