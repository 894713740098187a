#include "drawinfo/vDrawInformation.h"

#include "base/QORVisualizationScheduler.h"

vDrawInformation::~vDrawInformation() = default;

void vDrawInformation::Destroy() {
  if (!QORVisualizationScheduler::DestroyDrawInformation(this)) ImmediateDestroy();
}
