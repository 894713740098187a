#pragma once

#include "SoftSupport.h"
#include "textures/IVisTexture.h"

// Each frame goes into a layer of a texture, in whose size it is drawn.
class SoftTextureSupport final : public SoftSupport {
 public:
  SoftTextureSupport(const QORSupport& source, const IVisTexturePtr& target, unsigned layer);

  // From the next frame on.
  void SetTarget(const IVisTexturePtr& target, unsigned layer);

 protected:
  void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) override;

 private:
  IVisTexturePtr _target;
  unsigned _layer = 0;
};
