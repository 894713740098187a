#pragma once

#include "render/QORRender.h"

// Tells whether a leaf rep lies in a plane: give it the plane, let the rep draw itself into it, and ask for
// the verdict. A render serves one test.
class QOR_EXPORT QORIsInPlaneSupportRender : public QORRender {
  QORDeclareClass;

  static constexpr float Tolerance = 0.005f;

  // Primitives whose shape depends on the view see that of the source.
  explicit QORIsInPlaneSupportRender(QORRender& source);

  void SetPlane(const QORMathVectorf& normal, const QORMathPointf& point);
  // 0 in the plane, 1 off it. Of primitives that keep their size on the screen one point must lie in the
  // plane, of others all.
  int GetVerdict() const;

  // Nothing is left out: it has no view that something could lie beside.
  int ViewMode(int mask) const override;
  using QORRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet&, const QOR3DBoundingSphere&, const QORRep&,
                 QORGraphicMaterial*) override {
    return 1;
  }
  int IsDrawable(const QORGraphicAttributeSet&, const float*, float, int) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, const QORRep&) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, int) override { return 1; }
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  using QORRender::IsToSmall;
  int Get3DLODNumber(const QOR3DBoundingSphere&, int, const float*) const override { return 0; }
  QORRender* PushMatrix(QOR3x3Matrix&) override { return nullptr; }
  QORRender* PushMatrix(QOR4x4Matrix&) override { return nullptr; }

  void Draw3DFace(QOR3DFaceGP&) override { _forced = true; }
  void Draw3DBufferedFace(QOR3DFaceGP&, int) override { _forced = true; }
  void Draw3DPlanarFace(QOR3DPlanarFaceGP&) override { _forced = true; }
  void Draw3DCylinder(QOR3DCylinderGP&, int) override { _forced = true; }
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP&) override { _forced = true; }
  void Draw3DEdge(QOR3DEdgeGP&) override { _forced = true; }
  void DrawQORViz3DFace(QORViz3DFace*) override { _forced = true; }
  void DrawQORViz3DEdge(QORViz3DEdge*) override { _forced = true; }

  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  void DrawQORViz3DMarker(QORViz3DMarker* marker) override;
  void DrawDynamicGP(QORDynamicGP& gp) override;
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;

  void ImmediateDraw3DMarker(const float* points, int count, QORSymbolType) override;
  void ImmediateDraw3DLine(const float* points, int count, int, TessFlag) override;
  void ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString&, QORAnchorPoint, float,
                                     int) override;
  void ImmediateDraw3DImagePixel(const float* position, const QORPixelImage*, int, int, int) override;
  void ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) override;

 private:
  void Test(const float* points, int count);
  void DrawInView(auto& primitive);

  QORRender& _source;
  QORMathVectorf _normal{1, 0, 0};
  QORMathPointf _point;
  bool _drawsDynamic = false;
  bool _dynamicMet = false;
  bool _otherMet = false;
  bool _pointInPlane = false;
  bool _pointOffPlane = false;
  bool _forced = false;  // a primitive came that lies in no plane
};
