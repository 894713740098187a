/*
 * Declares a 2D primitive that keeps a position and relative points apart, so that they are joined
 * only when it is drawn.
 */
#pragma once

#include "primitives/QORPlainGP.h"
#include "twod/QOR2DArray.h"

// A symbol of lines: its points are relative to its position.
class QOR_EXPORT QOR2DSymbolGP : public QOR2DDynamicGP {
  QORDeclareClass;

  QOR2DSymbolGP() = default;
  // Copies the points.
  QOR2DSymbolGP(const QORMathPoint2Df& position, const float* points, int count);
  QOR2DSymbolGP(const QOR2DSymbolGP&) = default;

  // The pointers lead into the object itself: they are no copies, and must not outlive it.
  void Get(const float** position, const float** points, int* count) const;

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DSymbolGP() override;

 private:
  QORMathPoint2Df _position;
  QOR2DPoints _points;
};
