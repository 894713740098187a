#pragma once

#include <vector>

#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisCuttingFilter.h"

class QORVisClippingFilter;

// The planes of a QORVisClippingFilter. Renders that draw or pick get them and clip by themselves; for others
// the letter clips. There a point counts as kept where rounding may have put it beyond a plane, up to 0.005
// times the scale of tolerances; cuts lie on the planes.
class QOR_EXPORT l_QORVisClippingFilter : public l_QORVisCuttingFilter {
 public:
  static l_QORVisClippingFilter* Create(int count, const float* points, const float* normals,
                                        const int* flags, const int* options, unsigned commonFlags);
  enumFilterType getType() override { return VisFilterType_ClippingPlanes; }

  virtual void SetClippingPlane(int count, const float* points, const float* normals, const int* flags,
                                const int* options, unsigned commonFlags);
  // Its own storage; each output may be null.
  virtual void GetClippingPlane(int** count, float** points, float** normals, int** flags, int** options);
  // Places the planes for the tests, as a push under this matrix does for its traversal.
  void TransformPlanes(const QOR4x4Matrix& matrix);
  // A push takes that of its render.
  void SetToleranceScale(float scale) { _toleranceScale = scale; }
  float GetToleranceScale() const { return _toleranceScale; }

  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  HRESULT Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;
  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;

  int IsPointFiltered(const QORMathPointf& point, QORRender& render) override;
  int IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2, QORRender& render,
                     QORMathPointf*& cutPoints, int& cutCount) override;
  int IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2, const QORMathPointf& p3,
                         QORRender& render, QORMathPointf*& cutPoints, int& cutCount) override;
  // The output is in global coordinates.
  int IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon& out,
                        QORRender& render) override;

  VisFilterResult IsPointFiltered(const Point4& point, VisFilterContext& context) override;
  // By its ends alone.
  VisFilterResult IsLineFiltered(const Point4& p1, const Point4& p2, VisFilterContext& context) override;
  VisFilterResult IsPolygonFiltered(const VisPrimitiveContainer& in, VisPrimitiveContainer& out,
                                    VisFilterContext& context) override;
  VisFilterResult IsBoxFiltered(const QORMathPointf* box) override;
  // Corner i has the greater x where i has bit 2, y by bit 1, z by bit 0.
  VisFilterResult IsCoarseBoxFiltered(QORMathPointf* box) override;

  HRESULT Publish(QORVisPublisher& publisher) override;
  void Visit(VisSGFilterVisitor& visitor) const override;

 protected:
  l_QORVisClippingFilter() = default;
  ~l_QORVisClippingFilter() override;

  bool IsSphereFiltered(const QORMathPoint& center, double radius) const override;
  bool IsElementFiltered(std::span<const QORMathPoint> corners) const override;

  // The planes with their flags; the options are the caller's own.
  HRESULT InternalStream(QORStreamer& streamer, int withKind) override;
  void InternalUnStream(QORStreamer& streamer) override;

 private:
  friend class QORVisClippingFilter;

  l_QORVisClippingFilter* Place(const QOR4x4Matrix& matrix, QORVisFiltersStack& stack) const;
  template <class Points>
  double GetTolerance(const Points& points) const;
  bool IsKept(const Point4& point) const;
  template <class Points>
  VisFilterResult Classify(const Points& points) const;
  template <class Points>
  bool LieBeyondOnePlane(const Points& points, double margin) const;
  void CutByAll(VisPrimitiveContainer& polygon, const Point4* except) const;

  VisClipPlaneDesc _planes{};
  // In global coordinates: the product of one with a point is how far that lies beyond it.
  std::vector<Point4> _placedPlanes;
  float _toleranceScale = 1;
  std::vector<QORVisClippingFilter*> _envelopes;  // the filter and its copies; picks name the first
  bool _cappingPicking = false;
  bool _contourPicking = false;
};
