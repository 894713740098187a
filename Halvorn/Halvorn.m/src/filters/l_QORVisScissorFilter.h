#pragma once

#include <optional>
#include <vector>

#include "filters/l_QORVisCuttingFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORGraphicAttributeSet.h"

// The letter of both scissor filters: it keeps what lies, seen across a plane, inside a boundary in that
// plane. The boundary is polygons, whose inside is where their windings don't add up to 0, or a circle, which
// one polygon stands for where a test can't be exact. Without a boundary it keeps everything.
class QOR_EXPORT l_QORVisScissorFilter : public l_QORVisCuttingFilter {
 public:
  using Attributes = QORGraphicAttributeSet;
  using Matrix = VKL::vTMatrix44<double>;

  struct Point2D {
    float x, y;
  };
  struct Ray {
    float x, y, dx, dy;
  };
  // How an edge meets the circle.
  struct EdgeInfo {
    int16_t startsInside, count;
    float parameters[2];
  };
  using vEdgeInfo = EdgeInfo;

  // Points are two floats each, along u and v, polygon after polygon. The attributes are those of the
  // outline.
  static l_QORVisScissorFilter* Create(int polygonCount, const int* counts, const float* points,
                                       const QORMathPointf& origin, const QORMathDirectionf& u,
                                       const QORMathDirectionf& v, const Attributes& attributes);
  static l_QORVisScissorFilter* Create(int pointCount, const float* points, const QORMathPointf& origin,
                                       const QORMathDirectionf& u, const QORMathDirectionf& v,
                                       const Attributes& attributes);
  // For the tests with a VisFilterContext. The matrix has the axes and the origin in its columns.
  static l_QORVisScissorFilter* Create_MT(int polygonCount, const int* counts, const float* points,
                                          const QORMathPointf& origin, const QORMathDirectionf& u,
                                          const QORMathDirectionf& v, const Attributes& attributes,
                                          const Matrix& toGlobal);
  l_QORVisScissorFilter(const l_QORVisScissorFilter& other) = default;
  l_QORVisScissorFilter& operator=(const l_QORVisScissorFilter& other) = default;
  enumFilterType getType() override { return VisFilterType_Scissor; }

  // A first polygon without points changes nothing. The circle stays, the outline is hidden again.
  virtual void SetData(int polygonCount, const int* counts, const float* points, const QORMathPointf& origin,
                       const QORMathDirectionf& u, const QORMathDirectionf& v, const Attributes& attributes);
  virtual void SetData(int pointCount, const float* points, const QORMathPointf& origin,
                       const QORMathDirectionf& u, const QORMathDirectionf& v, const Attributes& attributes);
  // The arrays are the letter's, and its counts are floats. The second form tells of the first polygon.
  virtual void GetData(int& polygonCount, float** counts, float** points, QORMathPointf& origin,
                       QORMathDirectionf& u, QORMathDirectionf& v, Attributes* attributes);
  virtual void GetData(int* pointCount, float** points, QORMathPointf& origin, QORMathDirectionf& u,
                       QORMathDirectionf& v, Attributes* attributes);
  virtual void SetBoundariesVisible(unsigned visible);
  virtual unsigned GetBoundariesVisible() const;
  // The polygon has its vertex j at the angle (2 j + 1) * step. A radius of 0 is no circle.
  virtual void SetCircularBoundary(float radius, float centerA, float centerB, float step);
  virtual void GetCircularBoundary(float& radius, float& centerA, float& centerB, float& step);
  // Of all points; nothing is written without one.
  void GetScissorBoundaries(float& xmin, float& ymin, float& xmax, float& ymax) const;
  // The first has the axes and the origin in its columns; points go through the second as rows.
  const Matrix& GetPositionMatrix() const { return _positionInColumns; }
  const Matrix& GetGlobToPlanRefMatrix() const { return _globalToPlane; }

  // In the coordinates of the plane. The circle itself is outside.
  int IsInside(const QORMathPointf& point) const { return Holds(point.x, point.y); }
  int IsInsideCircle(float a, float b) const;
  int IsInsideCircleFast(float a, float b) const;
  // Where a segment crosses the circle: up to two rising parameters from 0 to 1.
  int LineIntersection(const Point2D& a, const Point2D& b, float* parameters) const;
  void LineIntersection(const QORMathPointf& a, const QORMathPointf& b, EdgeInfo& edge) const;
  void LineIntersection(const VKL::vTVec3<double>& a, const VKL::vTVec3<double>& b, vEdgeInfo& edge) const;
  // Where it crosses the boundary; the parameters come from malloc.
  void GetIntersectionWithSegment(const QORMathPointf& a, const QORMathPointf& b, float*& parameters,
                                  int& count) const;
  // Whether the line of the ray meets the segment.
  static bool Intersects(const Point2D& a, const Point2D& b, const Ray& ray);
  template <class Point>
  static void GetPointFromSegment(const Point& a, const Point& b, float t, Point& out) {
    out = a + (b - a) * t;
  }

  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  HRESULT Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;
  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;

  using l_QORVisFilter::IsLineFiltered;
  int IsPointFiltered(const QORMathPointf& point, QORRender& render) override;
  int IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2, QORRender& render,
                     QORMathPointf*& cutPoints, int& cutCount) override;
  int IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2, const QORMathPointf& p3,
                         QORRender& render, QORMathPointf*& cutPoints, int& cutCount) override;
  // Only a circle leaves one polygon of a convex one; other boundaries are undecided.
  int IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon& out,
                        QORRender& render) override;

  VisFilterResult IsPointFiltered(const Point4& point, VisFilterContext& context) override;
  // Appends the triangles that are kept, also when that is all.
  virtual VisFilterResult IsTriangleFiltered(const Point4& p1, const Point4& p2, const Point4& p3,
                                             VisPrimitiveContainer& out, VisFilterContext& context);
  // A circle cuts one polygon. For other boundaries both containers hold triangles; where some stay whole and
  // the others go, the answer is "undecided".
  VisFilterResult IsPolygonFiltered(const VisPrimitiveContainer& in, VisPrimitiveContainer& out,
                                    VisFilterContext& context) override;

  HRESULT Publish(QORVisPublisher& publisher) override;

 protected:
  l_QORVisScissorFilter() = default;
  ~l_QORVisScissorFilter() override;

  bool IsSphereFiltered(const QORMathPoint& center, double radius) const override;
  bool IsElementFiltered(std::span<const QORMathPoint> corners) const override;

  // A circle is kept as its polygon.
  HRESULT InternalStream(QORStreamer& streamer, int withKind) override;
  void InternalUnStream(QORStreamer& streamer) override;

 private:
  using Points = std::vector<QORMathPoint>;
  struct Circle {
    float radius = 0, a = 0, b = 0, step = 0;
  };

  void Build(int polygonCount, const int* counts, const float* points, const QORMathPointf& origin,
             const QORMathDirectionf& u, const QORMathDirectionf& v, const Attributes& attributes);
  void CalculateScissorBoundaries();
  int GetPolygonCount() const;
  const float* GetPoints() const { return _boundary.data() + 1 + GetPolygonCount(); }
  bool IsCircle() const { return _circle.radius > 0; }
  bool CutsPolygons() const { return IsCircle() && GetPolygonCount() == 1; }
  // With both ends of each edge.
  void ForEachEdge(auto&& visit) const;
  l_QORVisScissorFilter* Place(const QOR4x4Matrix& toGlobal, QORVisFiltersStack& stack) const;

  // In the coordinates of the plane.
  bool Holds(double a, double b) const;
  bool LieBeyondBounds(std::span<const QORMathPoint> points, double margin) const;
  std::vector<double> FindCrossings(const QORMathPoint& a, const QORMathPoint& b) const;
  VisFilterResult CutTriangle(const Points& corners, Points& triangles) const;
  VisFilterResult CutByCircle(const Points& polygon, Points& kept) const;

  // As renders take it: the number of polygons, negative while the outline is hidden; the size of each; the
  // points. Renders copy it.
  std::vector<float> _boundary;
  float _xmin = 0, _ymin = 0, _xmax = 0, _ymax = 0;
  Circle _circle;
  std::optional<Attributes> _attributes;
  std::optional<QOR4x4Matrix> _position;
  Matrix _positionInColumns;
  QOR4x4Matrix _worldToPlane;  // of a copy that stands on a stack
  Matrix _globalToPlane;       // of Create_MT
};

void l_QORVisScissorFilter::ForEachEdge(auto&& visit) const {
  const int polygons = GetPolygonCount();
  const float* points = polygons ? GetPoints() : nullptr;
  for (int polygon = 1; polygon <= polygons; ++polygon) {
    const size_t count = static_cast<size_t>(_boundary[polygon]);
    for (size_t i = 0, before = count - 1; i < count; before = i++)
      visit(QORMathPoint2D(QORMathPoint2Df(points + 2 * before)),
            QORMathPoint2D(QORMathPoint2Df(points + 2 * i)));
    points += 2 * count;
  }
}
