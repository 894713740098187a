/*
 * Wraps GEOS geometries as values, so that tests can build figures from points and compare them as
 * sets. The Make functions pass raw geometries to the private constructor, which takes them over,
 * and each operation returns a new figure and leaves its operands alone. All of them share the one
 * context that Context() creates on first use, so figures must not be used by several threads at
 * once.
 */
#pragma once

#include <geos_c.h>
#include <memory>
#include <vector>

// Figures in the plane of the picture, compared by GEOS.
class PlaneFigure {
 public:
  struct Point {
    double x, y;
  };
  using Points = std::vector<Point>;

  static PlaneFigure MakePoints(const Points& points) {
    std::vector<GEOSGeometry*> parts;
    for (const Point& point : points)
      parts.push_back(GEOSGeom_createPointFromXY_r(Context(), point.x, point.y));
    return Collect(GEOS_MULTIPOINT, parts);
  }
  // A segment between every two points.
  static PlaneFigure MakeSegments(const Points& points) {
    std::vector<GEOSGeometry*> parts;
    // An odd last point is left over: five points give two segments.
    for (size_t i = 0; i + 1 < points.size(); i += 2)
      parts.push_back(GEOSGeom_createLineString_r(Context(), MakeSequence({points[i], points[i + 1]})));
    return Collect(GEOS_MULTILINESTRING, parts);
  }
  static PlaneFigure MakeArea(Points ring) {
    // GEOS wants a ring closed, so the first point is repeated. The ring must not be empty.
    ring.push_back(ring.front());
    return PlaneFigure(GEOSGeom_createPolygon_r(
        Context(), GEOSGeom_createLinearRing_r(Context(), MakeSequence(ring)), nullptr, 0));
  }
  static PlaneFigure MakeRectangle(double x, double y, double dx, double dy) {
    return MakeArea({{x - dx, y - dy}, {x + dx, y - dy}, {x + dx, y + dy}, {x - dx, y + dy}});
  }
  // What a ring that may cross itself winds around.
  static PlaneFigure MakeWound(const Points& ring) {
    // Splits the closed line at its own crossings, cuts the plane into faces along it and keeps
    // those it winds around. The middle of a five-pointed star counts two turns and stays, where
    // an even-odd rule would drop it.
    Points closed = ring;
    closed.push_back(ring.front());
    const PlaneFigure line(GEOSGeom_createLineString_r(Context(), MakeSequence(closed))),
        noded(GEOSUnaryUnion_r(Context(), line.Get()));
    const GEOSGeometry* const edges[] = {noded.Get()};
    const PlaneFigure faces(GEOSPolygonize_r(Context(), edges, 1));
    std::vector<GEOSGeometry*> wound;
    for (int i = 0; i < GEOSGetNumGeometries_r(Context(), faces.Get()); ++i) {
      const GEOSGeometry* const face = GEOSGetGeometryN_r(Context(), faces.Get(), i);
      // Unlike a centroid, this point is sure to lie in the face.
      const PlaneFigure within(GEOSPointOnSurface_r(Context(), face));
      Point point;
      GEOSGeomGetX_r(Context(), within.Get(), &point.x);
      GEOSGeomGetY_r(Context(), within.Get(), &point.y);
      // The face still belongs to the collection of faces, so the result needs a clone.
      if (CountTurns(ring, point) != 0) wound.push_back(GEOSGeom_clone_r(Context(), face));
    }
    return PlaneFigure(GEOSUnaryUnion_r(Context(), Collect(GEOS_MULTIPOLYGON, wound).Get()));
  }

  // GEOS answers 2 on failure, which reads as false here.
  bool Covers(const PlaneFigure& other) const { return GEOSCovers_r(Context(), Get(), other.Get()) == 1; }
  bool Meets(const PlaneFigure& other) const { return GEOSIntersects_r(Context(), Get(), other.Get()) == 1; }
  PlaneFigure operator&(const PlaneFigure& other) const {
    return PlaneFigure(GEOSIntersection_r(Context(), Get(), other.Get()));
  }
  PlaneFigure operator-(const PlaneFigure& other) const {
    return PlaneFigure(GEOSDifference_r(Context(), Get(), other.Get()));
  }
  // Eight segments per quarter circle leave round corners up to about 0.5 % short of the distance.
  PlaneFigure Grow(double distance) const { return PlaneFigure(GEOSBuffer_r(Context(), Get(), distance, 8)); }
  bool IsEmpty() const { return GEOSisEmpty_r(Context(), Get()) == 1; }

 private:
  struct Destroy {
    void operator()(GEOSGeometry* geometry) const { GEOSGeom_destroy_r(Context(), geometry); }
  };

  explicit PlaneFigure(GEOSGeometry* geometry) : _geometry(geometry) {}
  static GEOSContextHandle_t Context() {
    static const std::unique_ptr<GEOSContextHandle_HS, void (*)(GEOSContextHandle_t)> context(GEOS_init_r(),
                                                                                              GEOS_finish_r);
    return context.get();
  }
  const GEOSGeometry* Get() const { return _geometry.get(); }
  static PlaneFigure Collect(int type, std::vector<GEOSGeometry*>& parts) {
    return PlaneFigure(
        GEOSGeom_createCollection_r(Context(), type, parts.data(), static_cast<unsigned>(parts.size())));
  }
  static GEOSCoordSequence* MakeSequence(const Points& points) {
    // Reads the points as one run of doubles, x and y in turn, so Point must hold just these two.
    return GEOSCoordSeq_copyFromBuffer_r(Context(), &points[0].x, static_cast<unsigned>(points.size()), 0, 0);
  }
  // By the angles under which the point sees the sides.
  static int CountTurns(const Points& ring, const Point& point);

  std::unique_ptr<GEOSGeometry, Destroy> _geometry;
};
