/*
 * Joins the group of levels to a texture base, so that adding, copying and streaming come from the
 * templates and only the texture type is added here.
 */
#pragma once

#include "textures/QORVizElementImages.h"

// A picture with its levels of detail.
class QOR_EXPORT QORVizTextureWithMipMap : public QORVizMipMapGroup<QORTexturePixelImage> {
  QORDeclareClass;

  QORVizTextureWithMipMap(int width, int height, QORPixelImageFormat format)
      : QORVizMipMapGroup(width, height, format) {}

  QORTexturePixelImageType GetTextureType() const override { return QORTextureWithMipMap; }

 protected:
  ~QORVizTextureWithMipMap() override = default;
  QORVizTextureWithMipMap* CreateEmpty(QORPixelImageFormat format) const override;
};
