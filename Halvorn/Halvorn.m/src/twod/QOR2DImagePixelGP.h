#pragma once

#include "Math/QORMathPoint.h"
#include "primitives/QORDynamicGP.h"

class QORPixelImage;

// A picture on the sheet, pixel for pixel at every zoom. Its lower left corner stands at the position, moved
// by the offsets, in pixels to the right and up.
class QOR_EXPORT QOR2DImagePixelGP : public QORDynamicGP {
  QORDeclareClass;

  QOR2DImagePixelGP() = default;
  // Adds a reference on the image.
  QOR2DImagePixelGP(const QORMathPoint2Df& position, QORPixelImage* image, int alphaMode, int offsetX,
                    int offsetY);
  QOR2DImagePixelGP(const QOR2DImagePixelGP& source);

  // For the render.
  void SetAlphaMode(int mode) { _alphaMode = mode; }
  // Without a reference on the image.
  void Get(const float** position, QORPixelImage** image, int* alphaMode, int* offsetX, int* offsetY) const;

  const QORVizMetaClass& MetaClass() const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DImagePixelGP() override;

 private:
  QORMathPoint2Df _position;
  QORPixelImage* _image = nullptr;
  int _alphaMode = 0;
  int _offsetX = 0;
  int _offsetY = 0;
};
