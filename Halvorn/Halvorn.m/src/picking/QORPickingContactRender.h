#pragma once

#include "picking/QORPickingDistanceRender.h"

// Finds what a ball touches. Of each primitive in space the path holds the point of contact, its distance
// from the centre of the ball, in the frame of the roots, and for faces their normal; the pick window plays
// no part.
//
// The contact is the nearest point, unless something other than planes cuts it off. Texts, pictures and what
// is flat are not felt.
class QOR_EXPORT QORPickingContactRender : public QORPickingDistanceRender {
  QORDeclareClass;

 public:
  // The ball and the direction lie in the frame of the roots.
  QORPickingContactRender(const QORSupport& support, float x, float y, float halfSize, QORPickPathList& hits,
                          const QORMathPoint& center, float radius, const QORMathDirectionf& direction);
  QORPickingContactRender(const QORPickingContactRender& source);

  // The ball in the current frame.
  QORMathPoint GetPickingOrigin() override;
  float GetPickingRadius() override;
  QORMathDirectionf GetPickingDirection() override;

  using QORPickingDistanceRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint) override;
  using QORPickingDistanceRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, const QORRep&) override { return 0; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, int) override { return 0; }
  int FindNextInReach(const list<QORRep>& reps, int first) override;
  bool FindElements(const QORBoxTree& boxes, std::vector<unsigned>& found) override;
  using QORPickingDistanceRender::IsInside;
  int IsInside(const QOR3DBoundingSphere&) override { return 0; }
  using QORPickingDistanceRender::IsOutside3DViewport;
  int IsOutside3DViewport(const QOR3DBoundingSphere& sphere) override;
  using QORPickingDistanceRender::IsOutsideScissorPolygon;
  int IsOutsideScissorPolygon() override { return 0; }

  using QORPickingDistanceRender::ImmediateDraw2DQuadStrip;
  // Where the points of a cloud lie is known only along a ray.
  void DrawBlockCloud(QOR3DBlockCloudRep&, const QORMathBox&) override {}
  void DrawPointCloud(QOR3DPointCloudRep&, const QORMathBox&) override {}
  void Draw2DGeometricText(QOR2DGeometricTextGP&) override {}
  void ImmediateDraw3DAnnotationText(const float*, const QORUnicodeString&, QORAnchorPoint, float,
                                     int) override {}
  void ImmediateDraw3DImagePixel(const float*, const QORPixelImage*, int, int, int) override {}
  void ImmediateDraw2DMarker(const float*, int, QORSymbolType) override {}
  void ImmediateDraw2DLine(const float*, int, int, TessFlag) override {}
  void ImmediateDraw2DAnnotationText(const float*, const QORUnicodeString&, QORAnchorPoint, float, int,
                                     const QORGraphicAttributeSet*, const QORGraphicAttributeSet*) override {}
  void ImmediateDraw2DImagePixel(const float*, const QORPixelImage*, int, int, int) override {}
  void ImmediateDraw2DPolygon(const float*, int, int, int, const int*, const int*, const int*,
                              TessFlag) override {}
  void ImmediateDraw2DQuadStrip(const float*, int, const float*) override {}
  void ImmediateDrawFreeTypeText(const QORFreeTypeTextGP*) override {}

 protected:
  bool LooksBeyondWindow() const override { return true; }

  using QORPickingDistanceRender::PickLine2D;
  using QORPickingDistanceRender::PickLine3D;
  using QORPickingDistanceRender::PickPoint2D;
  using QORPickingDistanceRender::PickPoint3D;
  using QORPickingDistanceRender::PickTriangle2D;
  using QORPickingDistanceRender::PickTriangle3D;
  int PickPoint3D(const float* point, float dimension, const float* normal, int id) override;
  int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id) override;
  int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id,
                 TessFlag flag) override;
  int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id) override;
  int PickPoint2D(const float*, float) override { return 0; }
  int PickLine2D(const float*, const float*, float) override { return 0; }
  int PickTriangle2D(const float*, const float*, const float*, int) override { return 0; }

 private:
  void MoveTrap() const override;
  bool IsOutOfReach(const QOR3DBoundingSphere& sphere);
  // 0 beyond the ball. The point lies in its frame, the normal in that of the element.
  int Touch(const QORMathPoint& point, const QORMathDirectionf* normal, float dimension, int id);

  // In the frame of the roots, also for the tests: no matrix makes anything but a ball of it there.
  QORMathPoint _center;
  double _radius;
  QORMathDirectionf _direction;
  // From the frame of the trap, and back.
  mutable QOR4x4Matrix _toBall, _fromBall;
};
