#pragma once

#include "System/QORSysTypes.h"
#include "System/list.h"

class QOR2DAnnotationTextGP;
class QOR3DAnnotationTextGP;
class QORFreeTypeTextGP;
class QORPixelImage;

// Texts as pictures, for exporters and renderers that can't draw them. A picture holds coverage, a byte a
// pixel, with its base line as high as the font's descent. The caller releases it. E_FAIL, and no picture,
// for a null primitive or an empty text.
class QOR_EXPORT VisTextServices {
 public:
  // In place of what the list held, one picture for each font of QORCharacterFont after the first.
  static HRESULT Get2DAnnotationImages(const QOR2DAnnotationTextGP* iGP, list<QORPixelImage>& images);
  static HRESULT Get3DAnnotationImages(const QOR3DAnnotationTextGP* iGP, list<QORPixelImage>& images);
  // In the primitive's own face, without effects. The size is that of the text in its line; the picture ends
  // with the last and the highest letter, and has a column for each sample of the face.
  static HRESULT GetFreeTypeTextGPImages(const QORFreeTypeTextGP* iGP, QORPixelImage*& image, int& width,
                                         int& height);
};
