/*
 * Reads, sets and hashes the look of a layer.
 */
#include "linetypes/QORAdvancedLayer.h"

void QORAdvancedLayer::GetColorRGB(unsigned* red, unsigned* green, unsigned* blue) const {
  if (red) *red = _look.red;
  if (green) *green = _look.green;
  if (blue) *blue = _look.blue;
}

void QORAdvancedLayer::SetColorRGB(unsigned red, unsigned green, unsigned blue) {
  const auto take = [](unsigned component) -> uint8_t { return component <= UINT8_MAX ? component : 0; };
  _look.red = take(red);
  _look.green = take(green);
  _look.blue = take(blue);
}

// Takes in the same fields that IsEqual compares, so equal layers get equal hashes. A field added
// to Look must be added here by hand.
size_t QORAdvancedLayer::GetHash() const {
  return QORHashNumbers(0, _look.red, _look.green, _look.blue, _look.transparency, _look.lineWeight,
                        _look.isFrozen, _look.lineTypeIndex, _look.lineScale);
}

QORAdvancedLayerOverrideFilter::~QORAdvancedLayerOverrideFilter() = default;
