#pragma once

#include "Math/QORMathPoint.h"
#include "primitives/QORDynamicGP.h"

class QORPixelImage;

// A picture at a point of the model, pixel for pixel at every zoom: centred on the point and moved by the
// offsets, in pixels to the right and up. On paper it gets the size that it has on the screen.
class QOR_EXPORT QOR3DImagePixelGP : public QORDynamicGP {
  QORDeclareClass;

  QOR3DImagePixelGP() = default;
  // Keeps a copy of the image.
  QOR3DImagePixelGP(const QORMathPointf& anchor, const QORPixelImage* image, int offsetX, int offsetY);
  // Shares the image.
  QOR3DImagePixelGP(const QOR3DImagePixelGP& source);

  // For the render.
  void SetAlphaMode(int mode) { _alphaMode = mode; }
  // Without a reference on the image.
  void Get(const float** anchor, QORPixelImage** image, int* offsetX, int* offsetY) const;

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR3DImagePixelGP() override;

 private:
  bool ImmediateDrawPrint(QORRender& render, const QORViewport* viewport) const;

  int _alphaMode = 0;
  int _offsetX = 0;
  int _offsetY = 0;
  QORMathPointf _anchor;
  QORPixelImage* _image = nullptr;
};
