/*
 * Registers the class and makes the empty twin that group copying fills.
 */
#include "textures/QORVizTextureWithMipMap.h"

QORImplementClass(QORVizTextureWithMipMap, QORTexturePixelImage);

QORVizTextureWithMipMap* QORVizTextureWithMipMap::CreateEmpty(QORPixelImageFormat format) const {
  return CreateLike<QORVizTextureWithMipMap>(format);
}
