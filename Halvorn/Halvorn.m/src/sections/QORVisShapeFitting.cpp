#include "sections/QORVisShapeFitting.h"

#include <algorithm>
#include <cfloat>
#include <numbers>
#include <optional>
#include <span>

#include "Math/QORTolerance.h"
#include "sections/QORSGDecorationOptions.h"
#include "sections/QORVisDecoration.h"
#include "sections/QORVisFacetPoints.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"

namespace {

using namespace QORVisFacetPoints;
using Point = QORMathPoint;
using Vector = QORMathVector;
using Unit = QORMathDirection;
using Span = std::span<const Point>;

constexpr double SampleSpacing = 0.5;  // between the points that a circle or a sphere needs
constexpr double RingSpacing = 0.25;   // between the first two rings of a cylinder or a cone
constexpr double ShortCross = 0.1;     // of two unit vectors: too short for a good normal
constexpr double SideBand = 0.1;       // of a cylinder's radius: points beyond belong to its caps
// Of the size of a shape: how far a vertex may lie from its ring, and from what was fitted.
constexpr double OnRing = 1e-4, OnShape = 1e-3;

// What rounding to floats may have done to a vertex near this one.
double NoiseAt(const Point& point) {
  return 4 * FLT_EPSILON * Vector(point).Norm();
}

const Point& Farthest(Span points, auto distance) {
  return *std::ranges::max_element(points, {}, distance);
}

struct Circle {
  Point center;
  Vector normal;
  double radius;

  double HeightOf(const Point& point) const { return (point - center) * normal; }
  double DistanceToAxis(const Point& point) const { return ((point - center) ^ normal).Norm(); }
  double DistanceTo(const Point& point) const {
    return std::hypot(HeightOf(point), DistanceToAxis(point) - radius);
  }
  double GetTolerance(double part = OnShape) const { return part * radius + 2 * NoiseAt(center); }
  bool Holds(Span points) const {
    return std::ranges::all_of(points, [&](const Point& p) { return DistanceTo(p) <= GetTolerance(); });
  }
};

// None for points on one line.
std::optional<Circle> CircleThrough(const Point& a, const Point& b, const Point& c) {
  const Vector across = (b - a) ^ (c - a);
  if (!(across.Norm() > NoiseAt(a) / 4 * (a.DistanceTo(b) + a.DistanceTo(c)))) return {};
  Circle circle{{}, Unit(across), 0};
  ComputeCircleThroughThreePoints(a, b, c, circle.center, circle.radius);
  return std::isfinite(circle.radius) ? std::optional(circle) : std::nullopt;
}

// Three that lie far apart. Neighbours would magnify the rounding of their coordinates.
std::array<Point, 3> Spread(Span points) {
  const Point& a = points[0];
  const Point& b = Farthest(points, [&](const Point& p) { return a.SquareDistanceTo(p); });
  return {a, b, Farthest(points, [&](const Point& p) { return ((b - a) ^ (p - a)).SquareNorm(); })};
}

// None unless they all lie on it.
std::optional<Circle> FitCircle(Span points) {
  if (points.size() < 3) return {};
  const auto [a, b, c] = Spread(points);
  const std::optional<Circle> circle = CircleThrough(a, b, c);
  return circle && circle->Holds(points) ? circle : std::nullopt;
}

// The circle that the points begin with. Its points are taken off the front.
std::optional<Circle> TakeRing(Span& points) {
  size_t count = 3;
  bool closes = false;
  for (; count < points.size(); ++count) {
    const auto soFar = CircleThrough(points[0], points[count / 3], points[2 * count / 3]);
    closes = points[count] == points[0];
    if (!soFar || closes || soFar->DistanceTo(points[count]) > soFar->GetTolerance(OnRing)) break;
  }
  if (count > points.size()) return {};
  const Span ring = points.first(count);
  points = points.subspan(count + closes);
  return FitCircle(ring);
}

Points GetPointsOffRing(Span points, const Circle& ring) {
  Points off;
  std::ranges::copy_if(points, std::back_inserter(off),
                       [&](const Point& p) { return std::abs(ring.HeightOf(p)) > RingSpacing; });
  return off;
}

bool AreCoaxial(const Circle& a, const Circle& b) {
  const double tolerance = a.GetTolerance() + OnShape * a.center.DistanceTo(b.center);
  return a.DistanceToAxis(b.center) <= tolerance && (a.normal ^ b.normal).Norm() * b.radius <= tolerance;
}

// The first ones that lie so far from each other; fewer when there are no more.
Points SampleDistinctPoints(Span points, size_t wanted, double spacing) {
  Points taken;
  for (size_t i = 0; i < points.size() && taken.size() < wanted; ++i) {
    if (std::ranges::all_of(taken, [&](const Point& p) { return p.DistanceTo(points[i]) >= spacing; }))
      taken.push_back(points[i]);
  }
  return taken;
}

// From the first point towards the first of the others that is neither near it nor opposite; failing that,
// towards the best of them.
HRESULT ComputeCircleNormal(const Point& first, Span others, const Point& center, Vector& normal) {
  Vector best;
  for (size_t i = 0; i < others.size() && best.Norm() < ShortCross; ++i) {
    const Vector across = Unit(center, first) ^ Unit(center, others[i]);
    if (others[i] != center && across.Norm() > best.Norm()) best = across;
  }
  if (!(best.Norm() * center.DistanceTo(first) > NoiseAt(first) + NoiseAt(center))) return E_FAIL;
  normal = Unit(best);
  return S_OK;
}

HRESULT FitLine(QORGraphicPrimitive& primitive, QORVisDecoration& shape) {
  const Points points = GetCurveVertices(primitive);
  if (points.size() < 2) return E_FAIL;
  shape.point = points[0];
  shape.axis = Vector(points[1]);
  return S_OK;
}

HRESULT FitCircleNormal(QORGraphicPrimitive& primitive, QORVisDecoration& shape) {
  Points points = GetCurveVertices(primitive);
  if (points.empty()) points = GetPlainVertices(primitive);
  if (points.size() < 2) return E_FAIL;
  const Point first = points[0];
  points.insert(points.begin(), {points.back(), points[points.size() / 2]});
  return ComputeCircleNormal(first, points, shape.point, shape.axis);
}

// A curve is the circle; a face begins with it.
HRESULT FitWholeCircle(QORGraphicPrimitive& primitive, QORVisDecoration& shape) {
  const Points curve = GetCurveVertices(primitive), face = GetPlainVertices(primitive);
  Span points = curve.empty() ? face : curve;
  const Points samples = SampleDistinctPoints(points, 3, SampleSpacing);
  if (samples.size() < 3) return E_FAIL;
  const std::optional<Circle> circle = curve.empty() ? TakeRing(points) : FitCircle(points);
  if (!circle || !circle->Holds(samples)) return E_FAIL;
  shape.axis = circle->normal;
  if (Vector way;
      SUCCEEDED(ComputeCircleNormal(samples[0], samples, circle->center, way)) && way * circle->normal < 0)
    shape.axis = -circle->normal;
  shape.point = circle->center;
  shape.size = circle->radius;
  return S_OK;
}

// The centre lies on the axis of any circle of the sphere, as far from a fourth point as from that circle.
HRESULT FitSphere(const Points& points, QORVisDecoration& shape) {
  if (SampleDistinctPoints(points, 4, QORGetDefaultTolerance().GetResolution()).size() < 4) return E_FAIL;
  const auto [a, b, c] = Spread(points);
  const std::optional<Circle> circle = CircleThrough(a, b, c);
  if (!circle) return E_FAIL;
  const Point& fourth = Farthest(points, [&](const Point& p) { return std::abs(circle->HeightOf(p)); });
  const double height = circle->HeightOf(fourth);
  if (!(std::abs(height) > circle->GetTolerance())) return E_FAIL;
  const double shift =
      (fourth.SquareDistanceTo(circle->center) - circle->radius * circle->radius) / (2 * height);
  const Point center = circle->center + circle->normal * shift;
  const double radius = center.DistanceTo(a);
  const auto isOnSphere = [&](const Point& p) {
    return std::abs(center.DistanceTo(p) - radius) <= circle->GetTolerance();
  };
  if (!std::ranges::all_of(points, isOnSphere)) return E_FAIL;
  shape.point = center;
  shape.size = radius;
  return S_OK;
}

// Makes the point the base of a cylinder or the apex of a cone, and the axis reach to the other end.
HRESULT FitAxialExtent(Points points, QORVisDecoration& shape) {
  if (!(shape.axis.SquareNorm() > 0)) return E_FAIL;
  const Circle frame{shape.point, Unit(shape.axis), shape.size};
  const auto height = [&](const Point& p) { return frame.HeightOf(p); };
  const bool isCylinder = shape.type == QORVisMeasurableCylinder;
  if (isCylinder) {
    std::erase_if(points, [&](const Point& p) {
      return !(std::abs(frame.DistanceToAxis(p) - frame.radius) < SideBand * frame.radius);
    });
  }
  if (points.empty()) return E_FAIL;
  const auto [low, high] = std::ranges::minmax(points, {}, height);
  const double tolerance = NoiseAt(low) + NoiseAt(high) + OnRing * low.DistanceTo(high);
  Point from = frame.center + frame.normal * height(low), to = frame.center + frame.normal * height(high);
  if (!(from.DistanceTo(to) > tolerance)) return E_FAIL;
  if (!isCylinder) {
    // The widest point at each end: a cap may have others.
    const auto rimNear = [&](const Point& end) {
      return Farthest(points, [&](const Point& p) {
        return std::abs(height(p) - height(end)) <= tolerance ? frame.DistanceToAxis(p) : -1;
      });
    };
    Point narrow = rimNear(low), wide = rimNear(high);
    if (frame.DistanceToAxis(narrow) > frame.DistanceToAxis(wide)) std::swap(narrow, wide), to = from;
    const double widening = frame.DistanceToAxis(wide) - frame.DistanceToAxis(narrow);
    if (!(widening > tolerance)) return E_FAIL;
    const double slope = (height(wide) - height(narrow)) / widening;
    from = frame.center + frame.normal * (height(wide) - slope * frame.DistanceToAxis(wide));
  }
  shape.point = from;
  shape.axis = to - from;
  return S_OK;
}

HRESULT FitCylinder(const Points& points, QORVisDecoration& shape) {
  Span rest = points;
  const std::optional<Circle> first = TakeRing(rest);
  if (!first) return E_FAIL;
  shape.point = first->center;
  shape.size = first->radius;
  const Points off = GetPointsOffRing(points, *first);
  const std::optional<Circle> second = TakeRing(rest = off);
  if (!second || !AreCoaxial(*first, *second) ||
      !(std::abs(first->radius - second->radius) <= first->GetTolerance()))
    return E_FAIL;
  // Of a flat cylinder the rings tell the axis better than their centres.
  const Vector between = second->center - first->center;
  shape.axis = between.Norm() > first->radius ? between : first->normal * (first->normal * between);
  shape.size = second->radius;
  return FitAxialExtent(points, shape);
}

HRESULT FitCone(const Points& points, QORVisDecoration& shape) {
  Span rest = points;
  const std::optional<Circle> first = TakeRing(rest);
  const Points off = first ? GetPointsOffRing(points, *first) : Points();
  if (off.empty()) return E_FAIL;
  const auto isAtTip = [&](const Point& p) {
    return p.DistanceTo(off[0]) <= QORGetDefaultTolerance().GetResolution();
  };
  const bool isPointed = off.size() < 3 || (isAtTip(off[1]) && isAtTip(off[2]));
  const std::optional<Circle> second = isPointed ? Circle{off[0], first->normal, 0} : TakeRing(rest = off);
  if (!second || !AreCoaxial(*first, *second) ||
      !(std::abs(first->radius - second->radius) > first->GetTolerance(OnRing)))
    return E_FAIL;
  shape.axis = (first->center - second->center) / (1 - second->radius / first->radius);
  shape.point = first->center - shape.axis;
  shape.size = std::atan2(first->radius, shape.axis.Norm()) * 180 / std::numbers::pi;
  return S_OK;
}

// By the rings around the tube, as far as they are alike.
HRESULT FitTorus(const Points& points, QORVisDecoration& shape) {
  Span rest = points;
  const std::optional<Circle> first = TakeRing(rest);
  if (!first) return E_FAIL;
  Points centers{first->center};
  while (const std::optional<Circle> ring = TakeRing(rest)) {
    if (!(std::abs(ring->radius - first->radius) <= first->GetTolerance())) break;
    centers.push_back(ring->center);
  }
  const std::optional<Circle> spine = FitCircle(centers);
  const auto isOnTube = [&](const Point& p) {
    return std::abs(spine->DistanceTo(p) - first->radius) <=
           spine->GetTolerance(OnRing) + first->GetTolerance();
  };
  if (!spine || !std::ranges::all_of(Span(points).first(3), isOnTube)) return E_FAIL;
  const Vector way = (centers[0] - spine->center) ^ (spine->center - centers[1]);
  shape.point = spine->center;
  shape.axis = way * spine->normal < 0 ? -spine->normal : spine->normal;
  shape.size = spine->radius;
  shape.minorRadius = first->radius;
  return S_OK;
}

}  // namespace

HRESULT QORVisCompleteShape(QORGraphicPrimitive& primitive, QORVisDecoration& shape) {
  if (shape.isWhole) return S_OK;
  const bool hasValues = shape.version == QORSGDecorationOptions::Floats;
  switch (shape.type) {
    case QORVisMeasurableLine:
      return FitLine(primitive, shape);
    case QORVisMeasurablePlane:
      return GetFirstVertexPlane(&primitive, shape.point, shape.axis);
    case QORVisMeasurableCircle:
      return hasValues ? FitCircleNormal(primitive, shape) : FitWholeCircle(primitive, shape);
    case QORVisMeasurableSphere:
      return FitSphere(GetVerticesInRange(primitive), shape);
    case QORVisMeasurableCylinder:
      return hasValues ? FitAxialExtent(GetTriangleCorners(primitive), shape)
                       : FitCylinder(GetVerticesInRange(primitive), shape);
    case QORVisMeasurableCone:
      return hasValues ? FitAxialExtent(GetTriangleCorners(primitive), shape)
                       : FitCone(GetVerticesInRange(primitive), shape);
    case QORVisMeasurableTorus:
      return FitTorus(GetRingPoints(primitive), shape);
    default:
      return E_FAIL;
  }
}
