#pragma once

#include <array>
#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "render/QORRender.h"

class QOR3DRep;
class QORMeasuredSurface;

// A box around a rep along the directions in which its vertices spread, or else along those of the rep, or of
// the sides of its largest triangle, where that box is smaller. The rows of `frame` are its axes, the first
// one that of the least spread; the corners are given in that frame. S_FALSE for no rep or a hidden one,
// E_FAIL when the vertices have no spread.
QOR_EXPORT HRESULT QORVizGetOrientedBoundingBox(QOR3DRep* rep, QORMathPointf& min, QORMathPointf& max,
                                                QOR4x4Matrix& frame);

// Finds those directions. A rep is drawn into it once, which gives the mean of its vertices;
// ComputeOrientedBox draws it again for their spread about that mean, and measures it.
class QOR_EXPORT QOR3DOrientedBoundingBoxRender : public QORRender {
 public:
  explicit QOR3DOrientedBoundingBoxRender(const QORSupport& support) : QORRender(support) {}
  HRESULT ComputeOrientedBox(QORMathPointf& min, QORMathPointf& max, QOR4x4Matrix& frame);

  using QORRender::DrawRepresentation;
  void DrawRepresentation(QORRep& rep) override;
  int ViewMode(int mask) const override;
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;
  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  void PopMatrix(QORRender* render) override;

  // All 3D content that has an extent counts, at its finest level of detail.
  using QORRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet&, const QOR3DBoundingSphere& sphere, const QORRep&,
                 QORGraphicMaterial*) override;
  int IsDrawable(const QORGraphicAttributeSet&, const float*, float, int) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, const QORRep&) override { return 0; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, int) override { return 0; }
  int IsSeen(const float*, const float*) override { return 1; }
  int IsToSmall(const QOR2DBoundingBox&) override { return 1; }
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  int IsInside(const QOR2DBoundingBox&) override { return 1; }
  int IsInside(const QOR3DBoundingSphere&) override { return 0; }
  int Get3DLODNumber(const QOR3DBoundingSphere&, int, const float*) const override { return 0; }
  float Get3DModelCulling(const QOR3DBoundingSphere&) const override { return _modelCulling; }

  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  void DrawQORViz3DMarker(QORViz3DMarker* marker) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;
  void ImmediateDraw3DLine(const float* points, int count, int, TessFlag) override { Add(points, count); }
  void ImmediateDraw3DMarker(const float* points, int count, QORSymbolType) override { Add(points, count); }

 protected:
  void Draw3DCanonicalRep(QOR3DCanonicalRep& rep) override;

 private:
  using Place = std::array<float, 3>;

  void Add(const float* points, int count);
  void Add(const QORMeasuredSurface& surface);
  void AddTriangle(const float* a, const float* b, const float* c);
  void AddEachOnce(std::vector<Place> places);
  HRESULT Measure(const QORMathVector& first, const QORMathVector& second, QORMathPointf& min,
                  QORMathPointf& max, QOR4x4Matrix& frame) const;

  QORRep* _root = nullptr;
  std::vector<QOR4x4Matrix> _matrices{1};  // products; the last one is in force
  bool _hasMean = false;
  double _count = 0;
  QORMathPoint _mean;
  QORMathVector _covariance[3];
  QORMathVector _largest[3];  // the sides of the largest triangle
};
