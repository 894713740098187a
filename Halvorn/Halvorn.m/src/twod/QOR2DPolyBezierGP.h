#pragma once

#include "primitives/QORPlainGP.h"
#include "twod/QOR2DArray.h"

// Cubic arcs one behind the other. Each starts where the one before ends, so that there are three points an
// arc and one more.
class QOR_EXPORT QOR2DPolyBezierGP : public QOR2DDynamicGP {
  QORDeclareClass;

  QOR2DPolyBezierGP() = default;
  // Copies the points.
  QOR2DPolyBezierGP(const float* points, int count);
  QOR2DPolyBezierGP(const QOR2DPolyBezierGP&) = default;

  void Get(const float** points, int* count) const;

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DPolyBezierGP() override;

 private:
  QOR2DPoints _points;
};
