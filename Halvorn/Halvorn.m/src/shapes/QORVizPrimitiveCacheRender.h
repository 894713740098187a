#pragma once

#include "render/QORRepRender.h"

// Walks a whole scene, draws nothing, and lets each canonical rep make its faces and edges in advance, or
// drop them: as the behaviour says.
class QOR_EXPORT QORVizPrimitiveCacheRender : public QORRepRender {
  QORDeclareClass;

 public:
  QORVizPrimitiveCacheRender(const QORSupport& support, VizPrimitiveCacheBehavior behavior);

  using Attributes = QORGraphicAttributeSet;
  using QORRepRender::IsDrawable;
  int IsDrawable(const Attributes&, const QOR3DBoundingSphere&, const QORRep&, QORGraphicMaterial*) override {
    return 1;
  }
  int IsDrawable(const Attributes&, const float*, float, int) override { return 1; }
  int IsDrawable(const Attributes&, const QOR2DBoundingBox&, const QORRep&) override { return 1; }
  int IsDrawable(const Attributes&, const QOR2DBoundingBox&, int) override { return 1; }
  int IsDrawable(float, float, float) override { return 1; }
  int IsInside(const QOR2DBoundingBox&) override { return 1; }
  int IsInside(const QOR3DBoundingSphere&) override { return 1; }
  int IsSeen(const float*, const float*) override { return 1; }
  int IsOutside(float, float, float) override { return 0; }
  int IsToSmall(const QOR2DBoundingBox&) override { return 0; }
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }

 protected:
  void Draw3DCanonicalRep(QOR3DCanonicalRep& rep) override;
};
