#pragma once

#include "culling/QORCullingRender.h"
#include "stream/QORStreamer.h"

class QOR2DViewpoint;

// Writes the 2D lines and arcs whose line type is a symbol, with its character and height, and the font of
// the symbols into the folder that the environment variable "QORTemp" names.
class Vis2DLineTypeCaptureRender final : public QORCullingRender {
 public:
  // The sheet of the current viewer, once in a process; until there is a viewer nothing happens.
  static void CaptureOnce(QORSupport& support);

  using QORCullingRender::QORCullingRender;
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void Draw2DLine(QOR2DLineGP& gp) override;
  void Draw2DArcCircle(QOR2DArcCircleGP& gp) override;
  void Draw2DArcEllipse(QOR2DArcEllipseGP& gp) override;

 private:
  enum Kind { Line = 1, Circle = 2, Ellipse = 3 };

  void Capture(Kind kind, auto& gp);

  QORStreamer _records;
  int32_t _count = 0;
};
