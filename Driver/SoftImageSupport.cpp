/*
 * Draws each frame as its base class does, then copies it into the target image.
 */
#include "SoftImageSupport.h"

SoftImageSupport::SoftImageSupport(const QORSupport& source, QORPixelImage& target, int width, int height)
    : SoftSupport(source, width, height), _target(QORHold(&target)) {}

void SoftImageSupport::_PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) {
  SoftSupport::_PerformDraw(viewpoint, flag, forceSprites);
  int width, height;
  _target->GetSize(width, height);
  const QORHolder<QORPixelImage> picture(GrabPixelImage(0, 0, width, height, nullptr, 0));
  // The image is marked as modified only if a picture was grabbed and inserting it returned 0.
  if (picture && _target->InsertPixelImage(0, 0, picture.get()) == 0) _target->SetImagePixelsModification();
}
