#pragma once

#include <span>
#include <vector>

#include "picking/QORLasso.h"
#include "picking/QORPickingInsideRender.h"

// Selects the reps that lie wholly inside a lasso, as far as that lies in the window; on sheets the lasso
// alone decides.
class QOR_EXPORT QORPickingInsidePolygonRender : public QORPickingInsideRender {
  QORDeclareClass;

  // The polygon has two numbers for each point, in pixels from the upper left corner. It stays the caller's
  // and must outlive the render.
  QORPickingInsidePolygonRender(const QORSupport& support, float x, float y, float dx, float dy,
                                float* polygon, int pointCount, QORPickPathList& hits);
  QORPickingInsidePolygonRender(const QORPickingInsidePolygonRender& source) = default;

  // What is written there during a traversal lasts until its end.
  void GetPolygonCoordinates(int* pointCount, float** polygon);
  std::span<const float> GetPolygon() const { return {_polygon, 2 * size_t(_polygonPointCount)}; }

  using QORPickingInsideRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint) override;
  void EndDraw(QORViewpoint& viewpoint) override;
  using QORPickingInsideRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;

 protected:
  unsigned PlaceBoxInWindow(const QORBoxTree::Box& box) const override;
  unsigned PlacePoint(const QORMathPoint& point) const override;
  unsigned PlaceSegment(const QORMathPoint& a, const QORMathPoint& b) const override;
  unsigned PlaceTriangle(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) const override;
  unsigned PlaceSphere(const QOR3DBoundingSphere& sphere) override;
  unsigned PlaceBox(const QOR2DBoundingBox& box) override;

 private:
  QORMathPoint2D Project(const QORMathPoint& point) const;
  QORMathPoint2D ProjectFromRoot(const QORMathPoint& point) const;
  unsigned PlaceLine(const QORMathPoint& a, const QORMathPoint& b) const;

  float* _polygon;
  int _polygonPointCount;
  std::vector<float> _savedPolygon;
  QORLasso _lasso;
  bool _mayChange = false;
};
