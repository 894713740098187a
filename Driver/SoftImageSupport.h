#pragma once

#include "Image/QORPixelImage.h"
#include "SoftSupport.h"
#include "System/QORHolder.h"

// Each frame goes into an image of the host as well, which keeps its size and format.
class SoftImageSupport final : public SoftSupport {
 public:
  SoftImageSupport(const QORSupport& source, QORPixelImage& target, int width, int height);

 protected:
  void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) override;

 private:
  const QORHolder<QORPixelImage> _target;
};
