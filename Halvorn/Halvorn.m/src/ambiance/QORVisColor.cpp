/*
 * Converts the red, green and blue of a float colour to and from hue, saturation and lightness,
 * leaving alpha alone.
 */
#include "ambiance/QORVisColor.h"

#include "ambiance/QORConvertColor.h"

void QORVisColorf::GetHSL(float& hue, float& saturation, float& lightness) const {
  QORConvertFloatRGBToFloatHSL(Red(), Green(), Blue(), &hue, &saturation, &lightness);
}

void QORVisColorf::SetHSL(float hue, float saturation, float lightness) {
  QORConvertFloatHSLToFloatRGB(hue, saturation, lightness, &_rgba[0], &_rgba[1], &_rgba[2]);
}
