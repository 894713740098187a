#include "settings/QORVisualizationSettings.h"

#include "System/QORRecord.h"

namespace {

void Set(unsigned* red, unsigned* green, unsigned* blue, unsigned r, unsigned g, unsigned b) {
  *red = r;
  *green = g;
  *blue = b;
}

}  // namespace

void QORGetBackgroundRGB(unsigned* red, unsigned* green, unsigned* blue) {
  const QORRecord* const record = QORRecord::GetMain();
  if (record && !record->IsCapture() && !record->IsReplay())
    Set(red, green, blue, 3, 3, 64);
  else
    Set(red, green, blue, 51, 51, 102);
}

void QORGetSelectedElementRGB(unsigned* red, unsigned* green, unsigned* blue) {
  Set(red, green, blue, 255, 118, 0);
}

void QORGetSelectedEdgeRGB(unsigned* red, unsigned* green, unsigned* blue) {
  Set(red, green, blue, 255, 0, 0);
}

void QORGetUnderIntensifiedRGB(unsigned* red, unsigned* green, unsigned* blue) {
  Set(red, green, blue, 67, 102, 85);
}

void QORGetHandlesRGB(unsigned* red, unsigned* green, unsigned* blue) {
  Set(red, green, blue, 0, 255, 0);
}

void QORGetUpdateNeededRGB(unsigned* red, unsigned* green, unsigned* blue) {
  Set(red, green, blue, 255, 0, 0);
}

int QORGetGravity() {
  return 0;
}

int QORGetGravityAxis() {
  return 0;
}

int QORGetNoZBufferSelectionMode() {
  return 0;
}

int QORGetBackFaceCullingMode() {
  return 0;
}

int QORGetHighlightActivation() {
  return 1;
}

int QORGetHiddenObjectsHighlightActivation() {
  return 0;
}

int QORGetHiddenObjectsPreHighlightActivation() {
  return 0;
}

int QORGetOpaqueFaces() {
  return 0;
}

int QORGetAllZBufferElementMode() {
  return 0;
}
