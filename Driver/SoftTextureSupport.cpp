#include "SoftTextureSupport.h"

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"

SoftTextureSupport::SoftTextureSupport(const QORSupport& source, const IVisTexturePtr& target, unsigned layer)
    : SoftSupport(source, 1, 1) {
  SetTarget(target, layer);
}

void SoftTextureSupport::SetTarget(const IVisTexturePtr& target, unsigned layer) {
  _target = target;
  _layer = layer;
  unsigned width, height;
  target->GetSize(width, height);
  SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
}

void SoftTextureSupport::_PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) {
  SoftSupport::_PerformDraw(viewpoint, flag, forceSprites);
  const QORHolder<QORPixelImage> image(
      GrabPixelImage(0, 0, GetRaster().GetWidth(), GetRaster().GetHeight(), nullptr, 0));
  _target->Update(image.get(), _layer, false, false);
}
