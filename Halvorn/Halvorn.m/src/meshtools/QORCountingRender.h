/*
 * Gives fixed answers to what a scene asks of a render while it is drawn, so that visibility, size
 * and attributes don't cut short the way through 3D content. Derived classes supply the counting.
 * Culling and sag are handed on from fields of the base, whatever sphere is asked about.
 */
#pragma once

#include "drawing/QORDrawRender.h"
#include "graph/QORSupportTypes.h"

// Base of the renders that count what reps hold: they draw nothing and see all 3D content, wherever it lies,
// at its finest level of detail. Matrices don't matter.
class QORCountingRender : public QORDrawRender {
 public:
  using QORDrawRender::QORDrawRender;

  // The same render goes on below a matrix, so there is no second render to look after and
  // PopMatrix has nothing to undo.
  QORRender* PushMatrix(QOR3x3Matrix&) override { return this; }
  QORRender* PushMatrix(QOR4x4Matrix&) override { return this; }
  void PopMatrix(QORRender*) override {}
  // One shared bit is enough: a mask of faces and other bits gives 1, a mask without faces and
  // edges gives 0.
  int ViewMode(int mask) const override { return (mask & (QORViewFaces | QORViewEdges)) != 0; }

  using QORDrawRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet&) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, int) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, QORGraphicMaterial*) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const QORRep&, QORGraphicMaterial*) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR3DBoundingSphere&, const QORRep&,
                 QORGraphicMaterial*) override {
    return 1;
  }
  int IsDrawable(const QORGraphicAttributeSet&, const float*, float, int) override { return 1; }
  // Flat boxes are refused here and are too small below, while the overloads for spheres let
  // content through.
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, const QORRep&) override { return 0; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, int) override { return 0; }
  int IsSeen(const float*, const float*) override { return 1; }
  int IsToSmall(const QOR2DBoundingBox&) override { return 1; }
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  int IsInside(const QOR2DBoundingBox&) override { return 1; }
  int IsInside(const QOR3DBoundingSphere&) override { return 1; }
  float Get3DModelCulling(const QOR3DBoundingSphere&) const override { return _modelCulling; }
  float Get3DModelSag(const QOR3DBoundingSphere&) const override { return _modelSag; }
  int Get3DLODNumber(const QOR3DBoundingSphere&, int, const float*) const override { return 0; }
};
