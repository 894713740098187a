/*
 * Draws each frame as its base class does, in the size of the target texture, then grabs the
 * finished picture and writes it into the chosen layer.
 */
#include "SoftTextureSupport.h"

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"

// Starts at 1 by 1, as the real size is only known once SetTarget has asked the texture for it.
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
  float width, height;
  GetWidthAndHeight(width, height);
  const QORHolder<QORPixelImage> image(
      GrabPixelImage(0, 0, static_cast<int>(width), static_cast<int>(height), nullptr, 0));
  _target->Update(image.get(), _layer, false, false);
}
