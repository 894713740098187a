#include "opentype/GlyphOutline.h"

#include <array>

#include "fonts/QOR2DGeomText.h"

using Point = GlyphOutline::Point;

void GlyphOutline::Clear() {
  points.clear();
  contourEnds.clear();
  componentContourCounts.clear();
  isCubic = false;
}

namespace {

Point Middle(const Point& a, const Point& b) {
  return {(a.x + b.x) / 2, (a.y + b.y) / 2, true};
}

// How much the end points and control points of a curve count at each inner point of its line.
struct CurveWeights {
  float quadratic[3], cubic[4];
};
using WeightTable = std::array<std::array<CurveWeights, MaxOutlineDetail>, MaxOutlineDetail + 1>;
constexpr WeightTable MakeWeights() {
  WeightTable table{};
  for (size_t detail = 1; detail <= MaxOutlineDetail; ++detail) {
    for (size_t i = 1; i < detail; ++i) {
      const float t = static_cast<float>(i) / static_cast<float>(detail), s = 1 - t;
      table[detail][i] = {{s * s, 2 * s * t, t * t}, {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t}};
    }
  }
  return table;
}
constexpr WeightTable Weights = MakeWeights();

// Writes the points of lines.
class LineWriter {
 public:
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
  const Point start = points[0].isOnCurve ? points[0] : last.isOnCurve ? last : Middle(points[0], last);
  writer.LineTo(start);
  for (size_t i = points[0].isOnCurve ? 1 : 0; i < count; ++i) {
    if (points[i].isOnCurve) {
      writer.LineTo(points[i]);
    } else if (i + 1 == count) {
      writer.CurveTo(points[i], start);
    } else if (points[i + 1].isOnCurve) {
      writer.CurveTo(points[i], points[i + 1]);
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
      writer.CurveTo(points[i], points[i + 1], points[i + 2]);
      i += 2;
    }
  }
}

}  // namespace

void FlattenOutlineContours(const GlyphOutline& outline, int detail, QOR2DGeomTextPolylineList& lines) {
  const int contourCount = outline.GetContourCount();
  size_t capacity = 2 * static_cast<size_t>(contourCount);
  for (const Point& point : outline.points) capacity += point.isOnCurve ? 1 : static_cast<size_t>(detail);
  if (!lines.ReservePolylines(contourCount) || !lines.ReservePoints(static_cast<int>(capacity))) return;

  LineWriter writer(lines.points, detail);
  lines.Clear();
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
}

namespace {

using Flag = GlyphOutlinePoint::Flag;

// Lines and curves count by themselves: a point between them both ends and starts one.
void AppendCubicContour(const Point* points, size_t count, std::vector<GlyphOutlinePoint>& out) {
  for (size_t i = 0; i < count; ++i) {
    unsigned flags = Flag::IsControl;
    if (points[i].isOnCurve) {
      flags = i == 0 ? Flag::StartsContour : points[i - 1].isOnCurve ? Flag::EndsLine : Flag::EndsCurve;
      if (i + 1 < count) flags |= points[i + 1].isOnCurve ? Flag::StartsLine : Flag::StartsCurve;
    }
    if (i + 1 == count) flags |= Flag::EndsContour;
    out.push_back({static_cast<uint16_t>(flags), points[i].x, points[i].y});
  }
}

// Flags of a point of a component, whose neighbours count also across contours.
uint16_t GetQuadraticFlags(const Point* points, size_t count, size_t i, size_t contourEnd) {
  if (!points[i].isOnCurve) return Flag::IsControl;
  unsigned flags = 0;
  constexpr size_t maxControls = 7;
  for (size_t k = 1; k <= maxControls && i + k < contourEnd && !points[i + k].isOnCurve; ++k) {
    flags |= k == 1 ? Flag::StartsCurve : Flag::HasTwoControls << (k - 2);
  }
  if (i + 1 == count) return static_cast<uint16_t>(flags);
  const bool isNextOn = points[i + 1].isOnCurve;
  if (i == 0) {
    if (isNextOn) flags |= Flag::StartsLine;
  } else if (points[i - 1].isOnCurve) {
    flags |= isNextOn ? Flag::IsWithinLines : Flag::EndsLine;
  } else {
    flags |= isNextOn ? Flag::EndsCurve | Flag::StartsLine : Flag::EndsCurve;
  }
  return static_cast<uint16_t>(flags);
}

void AppendQuadraticComponent(const GlyphOutline& outline, int firstContour, int contourCount,
                              std::vector<GlyphOutlinePoint>& out) {
  const uint32_t* const ends = outline.contourEnds.data() + firstContour;
  const size_t first = firstContour > 0 ? ends[-1] : 0;
  const Point* const points = outline.points.data() + first;
  const size_t count = contourCount > 0 ? ends[contourCount - 1] - first : 0;
  float x = 0, y = 0;
  size_t i = 0;
  for (int contour = 0; contour < contourCount; ++contour) {
    const size_t start = i, end = ends[contour] - first;
    for (; i < end; ++i) {
      unsigned flags = GetQuadraticFlags(points, count, i, end);
      if (i == start) flags |= Flag::StartsContour;
      if (i + 1 == end) flags |= Flag::EndsContour;
      out.push_back({static_cast<uint16_t>(flags), points[i].x - x, points[i].y - y});
      x = points[i].x, y = points[i].y;
    }
  }
}

}  // namespace

std::vector<GlyphOutlinePoint> GetOutlinePoints(const GlyphOutline& outline) {
  std::vector<GlyphOutlinePoint> result;
  result.reserve(outline.points.size() + 1);
  if (!outline.isCubic) {
    if (outline.componentContourCounts.empty()) {
      AppendQuadraticComponent(outline, 0, outline.GetContourCount(), result);
    }
    int contour = 0;
    for (const int count : outline.componentContourCounts) {
      AppendQuadraticComponent(outline, contour, count, result);
      contour += count;
    }
    return result;
  }
  size_t first = 0;
  for (const uint32_t end : outline.contourEnds) {
    AppendCubicContour(&outline.points[first], end - first, result);
    if (end < outline.points.size()) first = end;
  }
  if (!result.empty()) {
    // The end of the glyph draws the line that closes its last contour.
    unsigned flags = result.back().flags;
    result.back().flags = static_cast<uint16_t>((flags & ~unsigned{Flag::EndsContour}) | Flag::StartsLine);
    const Point& start = outline.points[first];
    result.push_back({Flag::EndsLine | Flag::EndsContour, start.x, start.y});
  }
  return result;
}
