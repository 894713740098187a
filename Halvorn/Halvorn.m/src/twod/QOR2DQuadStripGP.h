#pragma once

#include "primitives/QORPlainGP.h"
#include "twod/QOR2DArray.h"

// A strip of quadrangles between pairs of points, with a colour (three floats) for each point.
class QOR_EXPORT QOR2DQuadStripGP : public QOR2DPlainGP {
  QORDeclareClass;

  QOR2DQuadStripGP() = default;
  // Copies all. Alpha 0 stands for an opaque strip.
  QOR2DQuadStripGP(const float* points, int count, const float* colors, unsigned char alpha);
  QOR2DQuadStripGP(const QOR2DQuadStripGP&) = default;

  void Get(const float** points, int* count, const float** colors, unsigned char* alpha) const;

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR2DQuadStripGP() override;

 private:
  static constexpr int ColorSize = 3;

  QOR2DPoints _points;
  QOR2DArray<float> _colors;
  unsigned char _alpha = 0;
};
