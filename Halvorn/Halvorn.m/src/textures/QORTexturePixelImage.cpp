#include "textures/QORTexturePixelImage.h"

#include "drawing/QORGraphicsDriver.h"

QORImplementClass(QORTexturePixelImage, QORPixelImage);

QORTexturePixelImage::QORTexturePixelImage(int width, int height, QORPixelImageFormat format)
    : QORPixelImage(width, height, format) {}

QORTexturePixelImage::QORTexturePixelImage(int width, int height, QORPixelImageFormat format,
                                           const unsigned char* pixels)
    : QORPixelImage(width, height, format, const_cast<unsigned char*>(pixels), QORPixelsKeep) {}

QORTexturePixelImage::~QORTexturePixelImage() {
  if (_storageId) RemoveTextureImage(this);
}

int QORTexturePixelImage::Modify(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
                                 QORDeallocatePixels mode) {
  SetImagePixelsModification();
  return QORPixelImage::Modify(width, height, format, pixels, mode);
}
