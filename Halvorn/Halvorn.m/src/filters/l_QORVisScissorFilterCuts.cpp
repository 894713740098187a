// What a scissor leaves of points, segments, triangles and polygons.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdlib>
#include <ranges>

#include "Math/QORMathConstant.h"
#include "filters/QORCutPieces.h"
#include "filters/l_QORVisScissorFilter.h"
#include "geometry/Vis3DOptimizedPolygon.h"
#include "geometry/VisPrimitiveContainer.h"

namespace {

using Points = std::vector<QORMathPoint>;
using Point4 = l_QORVisFilter::Point4;

// Of the size of the coordinates: what rounding may move a point by.
constexpr double Noise = 1e-12;

// Drops the height above the plane, as the scissor looks along the plane's normal.
QORMathPoint2D Flat(const QORMathPoint& point) {
  return {point.x, point.y};
}

// What an edge adds to the winding around a point, by a ray towards +x.
int Winding(const QORMathPoint2D& point, const QORMathPoint2D& start, const QORMathPoint2D& end) {
  // An end level with the point counts as below it. So a corner that the ray passes through isn't
  // counted for both edges, and a level edge never counts, which also rules out a division by 0
  // below. In a counterclockwise unit square, the point (0.5, 0.5) gets -1 from the right side,
  // which goes up, and 0 from the left side, which lies behind it: the sum isn't 0, so the point
  // is inside.
  if ((start.y > point.y) == (end.y > point.y) || (point.x > start.x && point.x > end.x)) return 0;
  if (start.x != end.x && !((point.y - start.y) * (end.x - start.x) / (end.y - start.y) + start.x > point.x))
    return 0;
  return start.y > end.y ? 1 : -1;
}

bool Surrounds(const Points& polygon, const QORMathPoint2D& point) {
  int winding = 0;
  // The first round takes the edge that closes the polygon. Without corners the loop doesn't run,
  // and nothing is surrounded.
  for (size_t i = 0, before = polygon.size() - 1; i < polygon.size(); before = i++)
    winding += Winding(point, Flat(polygon[before]), Flat(polygon[i]));
  return winding != 0;
}

// Where the line of a segment enters and leaves a circle around the origin; false when it only touches.
template <class T>
bool CrossCircle(T x, T y, T dx, T dy, T radius, T& enters, T& leaves) {
  // Solves a t² + b t + c = 0 for the line start + t * way. A way without length makes the
  // discriminant 0 and returns before the division. The results may lie outside 0 to 1, and stay
  // untouched on false. From (-2, 0) along (4, 0) with radius 1: a = 16, b = -16, c = 3, the
  // discriminant is 64, and the line enters at 0.25 and leaves at 0.75.
  const T a = dx * dx + dy * dy, b = 2 * (x * dx + y * dy), c = x * x + y * y - radius * radius;
  const T discriminant = b * b - 4 * a * c;
  if (!(discriminant > 0)) return false;
  enters = (-b - std::sqrt(discriminant)) / (2 * a);
  leaves = (std::sqrt(discriminant) - b) / (2 * a);
  return true;
}

// Puts the corners of a convex polygon in order.
void SortAroundMiddle(Points& corners, bool counterClockwise) {
  const QORMathPoint middle = QORCutPieces::GetMiddle(corners);
  // Sorts by the angle around a middle that lies inside, which is why the corners must be convex.
  // The angle is taken in the plane, so a polygon that stands upright on it can't be sorted this
  // way.
  std::ranges::stable_sort(corners, {}, [&](const QORMathPoint& corner) {
    return (counterClockwise ? 1 : -1) * std::atan2(corner.y - middle.y, corner.x - middle.x);
  });
}

Points Map(const auto& points, const QOR4x4Matrix& matrix) {
  // Only x, y and z are taken, so the fourth coordinate of a Point4 is dropped; Append sets it to
  // 1 again.
  Points mapped;
  for (const auto& point : points) mapped.push_back(matrix * QORMathPoint(point.x, point.y, point.z));
  return mapped;
}

void Append(VisPrimitiveContainer& container, const Points& points) {
  for (const QORMathPoint& point : points) container.AddPoint({point.x, point.y, point.z, 1});
}

}  // namespace

int l_QORVisScissorFilter::IsInsideCircle(float a, float b) const {
  // A radius of 0 holds no point, not even the center.
  return _circle.radius > std::hypot(double{a - _circle.a}, double{b - _circle.b});
}

int l_QORVisScissorFilter::IsInsideCircleFast(float a, float b) const {
  // Compares squares in float to save the root, so right at the circle it may differ from
  // IsInsideCircle.
  return QORMathVector2Df(a - _circle.a, b - _circle.b).SquareNorm() < _circle.radius * _circle.radius;
}

int l_QORVisScissorFilter::LineIntersection(const Point2D& a, const Point2D& b, float* parameters) const {
  float enters, leaves;
  if (!CrossCircle(a.x - _circle.a, a.y - _circle.b, b.x - a.x, b.y - a.y, _circle.radius, enters, leaves))
    return 0;
  int count = 0;
  // The line enters before it leaves, so the parameters come out rising. A segment wholly inside
  // the circle gives none, just like one outside.
  for (const float t : {enters, leaves}) {
    if (t >= 0 && t <= 1) parameters[count++] = t;
  }
  return count;
}

void l_QORVisScissorFilter::LineIntersection(const QORMathPointf& a, const QORMathPointf& b,
                                             EdgeInfo& edge) const {
  // The count alone can't tell a segment inside the circle from one outside, so the side of its
  // start goes with it.
  edge.count = static_cast<int16_t>(LineIntersection(Point2D{a.x, a.y}, Point2D{b.x, b.y}, edge.parameters));
  edge.startsInside = static_cast<int16_t>(IsInsideCircleFast(a.x, a.y));
}

void l_QORVisScissorFilter::LineIntersection(const VKL::vTVec3<double>& a, const VKL::vTVec3<double>& b,
                                             vEdgeInfo& edge) const {
  LineIntersection(QORMathPointf(QORMathPoint(a.x, a.y, a.z)), QORMathPointf(QORMathPoint(b.x, b.y, b.z)),
                   edge);
}

bool l_QORVisScissorFilter::Intersects(const Point2D& a, const Point2D& b, const Ray& ray) {
  // The cross product of both directions is 0 for parallel ones, which never meet here. The line
  // counts in both directions: from (0, 0) to (2, 0), with a ray at (1, 5) pointing along (0, 1),
  // it is 2 and t is 1 / 2, a hit although the ray leads away.
  const float across = (b.x - a.x) * ray.dy - (b.y - a.y) * ray.dx;
  if (!(std::fabs(across) > 0)) return false;
  const float t = ((ray.x - a.x) * ray.dy - (ray.y - a.y) * ray.dx) / across;
  return t > -FLT_EPSILON && t < 1 + FLT_EPSILON;
}

bool l_QORVisScissorFilter::Holds(double a, double b) const {
  // Without a boundary nothing is held, although the filter then keeps everything. Callers that
  // filter have to ask for an empty boundary first.
  if (_boundary.empty()) return false;
  if (IsCircle()) return _circle.radius > std::hypot(a - _circle.a, b - _circle.b);
  int winding = 0;
  ForEachEdge([&](const QORMathPoint2D& start, const QORMathPoint2D& end) {
    winding += Winding({a, b}, start, end);
  });
  return winding != 0;
}

// Beyond one side of the rectangle around the boundary, by the margin. A circle bulges out of its polygon.
bool l_QORVisScissorFilter::LieBeyondBounds(std::span<const QORMathPoint> points, double margin) const {
  // All points must lie beyond the same side; then what is convex between them does too. With
  // points beyond different sides, something may still reach across the rectangle, and the answer
  // is false.
  const auto liesBeyond = [&](int axis, double low, double high) {
    return std::ranges::all_of(points,
                               [&](const QORMathPoint& point) { return point[axis] < low - margin; }) ||
           std::ranges::all_of(points,
                               [&](const QORMathPoint& point) { return point[axis] >= high + margin; });
  };
  const auto [radius, a, b, step] = _circle;
  return IsCircle() ? liesBeyond(0, a - radius, a + radius) || liesBeyond(1, b - radius, b + radius)
                    : liesBeyond(0, _xmin, _xmax) || liesBeyond(1, _ymin, _ymax);
}

bool l_QORVisScissorFilter::IsSphereFiltered(const QORMathPoint& center, double radius) const {
  // Works on a copy that Place made, as `_worldToPlane` is set there. The radius is scaled into
  // the plane and widens the rectangle: a scaling of 2 and a radius of 3 give a margin of 6.
  const QORMathPoint inPlane = _worldToPlane * center;
  return !_boundary.empty() && LieBeyondBounds({&inPlane, 1}, radius * _worldToPlane.GetScaling());
}

bool l_QORVisScissorFilter::IsElementFiltered(std::span<const QORMathPoint> corners) const {
  // One corner inside keeps the element. Without corners it is filtered, if there is a boundary.
  return !_boundary.empty() && std::ranges::none_of(corners, [this](const QORMathPoint& corner) {
    const QORMathPoint inPlane = _worldToPlane * corner;
    return Holds(inPlane.x, inPlane.y);
  });
}

int l_QORVisScissorFilter::IsPointFiltered(const QORMathPointf& point, QORRender& render) {
  if (!AsMeasuring(render)) return VisFilterResult_Kept;
  // The matrix of the render leads to global coordinates, where IsElementFiltered starts. Its bool
  // serves as the result, with false for kept.
  const QORMathPoint global = GetCurrentMatrix(render) * QORMathPoint(point);
  return IsElementFiltered({&global, 1});
}

VisFilterResult l_QORVisScissorFilter::IsPointFiltered(const Point4& point, VisFilterContext&) {
  // The point is global already and is multiplied as a row. `_globalToPlane` is set by Create_MT,
  // so the matrix of the render and the stack play no part.
  const Point4 inPlane = point * _globalToPlane;
  return _boundary.empty() || Holds(inPlane.x, inPlane.y) ? VisFilterResult_Kept : VisFilterResult_Filtered;
}

std::vector<double> l_QORVisScissorFilter::FindCrossings(const QORMathPoint& a, const QORMathPoint& b) const {
  const QORMathVector2D way = Flat(b) - Flat(a);
  std::vector<double> crossings;
  const auto add = [&](double t) {
    if (t >= 0 && t <= 1) crossings.push_back(t);
  };
  if (!IsCircle()) {
    ForEachEdge([&](const QORMathPoint2D& start, const QORMathPoint2D& end) {
      // The cross products tell on which side of the segment's line the ends of the edge lie.
      // Equal ones mean a parallel edge, which is skipped and would divide by 0. For a segment
      // from (0, 0) to (4, 0) and an edge from (1, -1) to (1, 1) they are -4 and 4, and t = 2 / 8
      // = 0.25. A crossing at a corner of the boundary may be found once for each of its edges.
      const double from = way ^ (start - Flat(a)), to = way ^ (end - Flat(a));
      if (from != to && from * to <= 0) add(((start - Flat(a)) ^ (end - start)) / (to - from));
    });
  } else if (double enters, leaves; CrossCircle<double>(a.x - _circle.a, a.y - _circle.b, way.x, way.y,
                                                        _circle.radius, enters, leaves)) {
    add(enters), add(leaves);
  }
  std::ranges::sort(crossings);
  return crossings;
}

void l_QORVisScissorFilter::GetIntersectionWithSegment(const QORMathPointf& a, const QORMathPointf& b,
                                                       float*& parameters, int& count) const {
  const std::vector<double> crossings = FindCrossings(a, b);
  // The caller has to free the array. No crossing, or a failed allocation, gives null and 0, and
  // then nothing is copied.
  parameters =
      crossings.empty() ? nullptr : static_cast<float*>(std::malloc(crossings.size() * sizeof(float)));
  count = parameters ? static_cast<int>(crossings.size()) : 0;
  std::copy_n(crossings.begin(), count, parameters);
}

int l_QORVisScissorFilter::IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2, QORRender& render,
                                          QORMathPointf*& cutPoints, int& cutCount) {
  // Set before the first return, so that the caller never finds old values in them.
  cutPoints = nullptr;
  cutCount = 0;
  if (_boundary.empty() || !AsMeasuring(render)) return VisFilterResult_Kept;
  const Points ends = Map(std::initializer_list{p1, p2}, GetCurrentMatrix(render) * _worldToPlane);
  if (LieBeyondBounds(ends, 0)) return VisFilterResult_Filtered;
  const auto holds = [&](double t) {
    const QORMathPoint point = ends[0] + (ends[1] - ends[0]) * t;
    return Holds(point.x, point.y);
  };
  std::vector<double> stops = FindCrossings(ends[0], ends[1]);
  // Without a crossing the segment lies wholly on one side, and its middle decides. That covers
  // one that stands upright on the plane, which is a single point there.
  if (stops.empty()) return !holds(0.5);
  stops.push_back(1);
  Points pieces;
  double from = 0;
  for (const double to : stops) {
    // Each piece is tested at its middle instead of switching sides at each stop, since an edge
    // between overlapping polygons may have the inside on both sides. A stop found twice gives an
    // empty piece and is skipped. Stops 0.25, 0.75 and 1 with only the middle part inside give one
    // piece, from 0.25 to 0.75.
    if (from < to && holds((from + to) / 2)) {
      for (const double t : {from, to})
        pieces.push_back(QORMathPoint(p1) + (QORMathPoint(p2) - QORMathPoint(p1)) * t);
    }
    from = to;
  }
  // The pieces were computed on the segment as it was given, so no way back from the plane is
  // needed.
  return HandOver(pieces, 2, QOR4x4Matrix(), cutPoints, cutCount);
}

VisFilterResult l_QORVisScissorFilter::CutTriangle(const Points& corners, Points& triangles) const {
  if (LieBeyondBounds(corners, 0)) return VisFilterResult_Filtered;
  // The largest coordinate of the boundary or the triangle, which sets the scale of the rounding.
  double size = std::max({-_xmin, _xmax, -_ymin, _ymax});
  for (const QORMathPoint& corner : corners)
    size = std::max({size, std::fabs(corner.x), std::fabs(corner.y)});
  QORCutPieces pieces(corners);
  ForEachEdge([&](const QORMathPoint2D& start, const QORMathPoint2D& end) {
    const QORMathVector2D along = end - start;
    // The cross product below is the distance from the line times the length of the edge, so the
    // margin has that length as a factor too. With coordinates up to 1000, a point within 1e-9 of
    // the line counts as on it, which avoids cutting off slivers.
    const double margin = Noise * size * along.Norm();
    const auto side = [&](const QORMathPoint& point) {
      const double distance = along ^ (Flat(point) - start);
      return std::fabs(distance) > margin ? distance : 0;
    };
    // The piece may stand upright on the plane.
    const auto reaches = [&](const Points& points) {
      const auto place = [&](const QORMathPoint& point) { return along * (Flat(point) - start); };
      const auto [first, last] = std::ranges::minmax(points | std::views::transform(place));
      // `place` runs from 0 at the start of the edge to its squared length at the end. A piece
      // wholly before or after that meets only the prolonged line, not the edge.
      return last >= -margin && first <= along.SquareNorm() + margin;
    };
    pieces.Split(side, reaches);
  });
  // Once the edges have split the triangle, none runs through the inside of a piece, so one point
  // can speak for all of it.
  const auto holds = [this](const QORMathPoint& middle) { return Holds(middle.x, middle.y); };
  return pieces.Keep(holds, triangles);
}

int l_QORVisScissorFilter::IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2,
                                              const QORMathPointf& p3, QORRender& render,
                                              QORMathPointf*& cutPoints, int& cutCount) {
  cutPoints = nullptr;
  cutCount = 0;
  if (_boundary.empty() || !AsMeasuring(render)) return VisFilterResult_Kept;
  const QOR4x4Matrix toPlane = GetCurrentMatrix(render) * _worldToPlane;
  Points triangles;
  const VisFilterResult result = CutTriangle(Map(std::initializer_list{p1, p2, p3}, toPlane), triangles);
  // Points are handed over only for a cut, taken back from the plane to the coordinates of the
  // input. For the other results the outputs stay null and 0.
  return result == VisFilterResult_Cut ? HandOver(triangles, 3, Inverse(toPlane), cutPoints, cutCount)
                                       : result;
}

VisFilterResult l_QORVisScissorFilter::IsTriangleFiltered(const Point4& p1, const Point4& p2,
                                                          const Point4& p3, VisPrimitiveContainer& out,
                                                          VisFilterContext&) {
  const Point4 corners[] = {p1, p2, p3};
  const QOR4x4Matrix toPlane(_globalToPlane.GetData());
  Points triangles;
  const VisFilterResult result =
      _boundary.empty() ? VisFilterResult_Kept : CutTriangle(Map(corners, toPlane), triangles);
  // A whole triangle is appended as it came, without the rounding of a way to the plane and back.
  if (result == VisFilterResult_Kept) out.AddTriangle(corners);
  if (result == VisFilterResult_Cut) Append(out, Map(triangles, Inverse(toPlane)));
  return result;
}

// The corners of what remains are the polygon's own inside the circle, its crossings with the circle, and the
// vertices of the boundary inside the polygon.
VisFilterResult l_QORVisScissorFilter::CutByCircle(const Points& polygon, Points& kept) const {
  const auto holds = [this](const QORMathPoint& point) { return Holds(point.x, point.y); };
  if (polygon.size() < 3) return VisFilterResult_Filtered;
  // A circle is convex, so with all corners inside, the whole polygon is. `kept` stays empty then,
  // and the result alone says so.
  if (std::ranges::all_of(polygon, holds)) return VisFilterResult_Kept;
  if (LieBeyondBounds(polygon, 0)) return VisFilterResult_Filtered;

  QORMathVector normal;
  for (size_t i = 0; i < polygon.size(); ++i) {
    const QORMathPoint &start = polygon[i], &end = polygon[(i + 1) % polygon.size()];
    const QORMathVector way = end - start;
    // Adds up to a normal as long as twice the area, pointing up from the plane if the polygon
    // runs counterclockwise there: (0, 0), (1, 0), (0, 1) gives z = 1.
    normal += (start - polygon[0]) ^ way;
    // These stand for the whole edge when CrossCircle finds nothing and leaves them alone, as for
    // an edge upright on the plane.
    double enters = 0, leaves = 1;
    const bool meets = CrossCircle<double>(start.x - _circle.a, start.y - _circle.b, way.x, way.y,
                                           _circle.radius, enters, leaves);
    if (!holds(start) && !holds(end) && !(meets && enters < 1 && leaves > 0)) continue;
    // An edge adds its start or the point where it enters, and the point where it leaves if its
    // end is outside. An end inside is added by the next edge, as its start. From (-2, 0) to (2,
    // 0), with radius 1 around the origin, it adds (-1, 0) and (1, 0).
    kept.push_back(holds(start) ? start : start + way * std::clamp(enters, 0.0, 1.0));
    if (!holds(end)) kept.push_back(start + way * std::clamp(leaves, 0.0, 1.0));
  }
  // One that stands upright on the plane has no arcs.
  if (std::fabs(normal.z) > QOREpsilon * normal.Norm()) {
    const size_t withoutArcs = kept.size();
    ForEachEdge([&](const QORMathPoint2D& vertex, const QORMathPoint2D&) {
      // Lifts the vertex onto the plane of the polygon, from normal * (point - corner) = 0 solved
      // for z. With the normal (-1, 0, 1), a vertex 2 further along x lies 2 higher.
      const double rise = -(QORMathVector2D(normal.x, normal.y) * (vertex - Flat(polygon[0]))) / normal.z;
      if (Surrounds(polygon, vertex)) kept.emplace_back(vertex.x, vertex.y, polygon[0].z + rise);
    });
    // The vertices were appended after the points of the edges, so they have to be sorted in
    // between, in the direction of the input. If the circle lies wholly inside the polygon, they
    // are all there is. Without any, the order of the edges is right already.
    if (kept.size() != withoutArcs) SortAroundMiddle(kept, normal.z > 0);
  }
  return kept.empty() ? VisFilterResult_Filtered : VisFilterResult_Cut;
}

int l_QORVisScissorFilter::IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon& out,
                                             QORRender& render) {
  if (!AsMeasuring(render)) return VisFilterResult_Kept;
  if (!CutsPolygons()) return VisFilterResult_Undecided;
  const QOR4x4Matrix toPlane = GetCurrentMatrix(render) * _worldToPlane;
  Points kept;
  const VisFilterResult result = CutByCircle(Map(in.GetVertices(), toPlane), kept);
  // Cleared only once the input is mapped. After a kept or filtered polygon it stays empty; the
  // returns above don't touch it.
  out.Clear();
  if (result != VisFilterResult_Cut) return result;
  for (const QORMathPoint& point : Map(kept, Inverse(toPlane))) out.AddPoint(QORMathPointf(point));
  return result;
}

VisFilterResult l_QORVisScissorFilter::IsPolygonFiltered(const VisPrimitiveContainer& in,
                                                         VisPrimitiveContainer& out,
                                                         VisFilterContext& context) {
  if (CutsPolygons()) {
    const QOR4x4Matrix toPlane(_globalToPlane.GetData());
    Points kept;
    const VisFilterResult result = CutByCircle(Map(in.GetPoints(), toPlane), kept);
    out.Clear();
    Append(out, Map(kept, Inverse(toPlane)));
    return result;
  }
  // One or two points left over are ignored: 8 points make 2 triangles.
  const unsigned triangles = in.GetNumPoints() / 3;
  if (_boundary.empty() || triangles == 0) return VisFilterResult_Undecided;
  unsigned whole = 0, cut = 0;
  for (unsigned i = 0; i < 3 * triangles; i += 3) {
    const VisFilterResult result =
        IsTriangleFiltered(in.GetPoint(i), in.GetPoint(i + 1), in.GetPoint(i + 2), out, context);
    whole += result == VisFilterResult_Kept;
    cut += result == VisFilterResult_Cut;
  }
  // One cut triangle settles the answer. Of 4 triangles with 3 whole and 1 gone, the answer is
  // undecided, and `out` has received the 3.
  if (cut != 0) return VisFilterResult_Cut;
  if (whole != 0) return whole == triangles ? VisFilterResult_Kept : VisFilterResult_Undecided;
  out.Clear();
  return VisFilterResult_Filtered;
}
