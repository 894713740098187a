/*
 * Declares a filled or outlined rectangle that needs no point array, as four numbers describe it.
 */
#pragma once

#include "primitives/QORGPTypes.h"
#include "primitives/QORPlainGP.h"

// A rectangle along the axes: its area or its outline.
class QOR_EXPORT QOR2DRectangleGP : public QOR2DPlainGP {
  QORDeclareClass;

  QOR2DRectangleGP() = default;
  QOR2DRectangleGP(int fill, float x1, float y1, float x2, float y2);
  QOR2DRectangleGP(const QOR2DRectangleGP&) = default;

  void Get(int* fill, float* x1, float* y1, float* x2, float* y2) const;
  int IsFilled() const { return _fill; }

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  // Protected, so outside code cannot delete a rectangle directly.
  ~QOR2DRectangleGP() override;

 private:
  int _fill = 0;
  // In the order x1, y1, x2, y2; all zero until a constructor or UnStream sets them.
  float _corners[4] = {};
};
