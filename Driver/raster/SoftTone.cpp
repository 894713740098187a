/*
 * Turns light into displayable colour. The constructor takes exposure, curve and gamma from the
 * environment's data, and Show applies them in that order. PrepareLegacy comes before lighting and
 * ShowLegacy after it, both by the same test of neutrality.
 */
#include "SoftTone.h"

#include <algorithm>
#include <cmath>

#include "SoftChannel.h"
#include "ambiance/QORVisEnvDomains.h"

using namespace SoftLanes;

namespace {

// Negative light becomes 0, since a fractional power of it is not a number. Alpha is left out.
Floats Power(Floats color, float exponent) {
  for (int i = 0; i < 3; ++i) color[i] = color[i] > 0 ? std::pow(color[i], exponent) : 0;
  return color;
}

}  // namespace

// Nothing measures the picture: an automatic exposure is its correction alone.
SoftTone::SoftTone(const QORVisColorProcessingEnvExtendedData& data) : _curve(data.GetToneMappingType()) {
  if (const auto* const fixed = data.GetExposureFixData()) _exposure = std::exp2(fixed->_value);
  // Exposures are exponents of 2: 1 doubles the light, -1 halves it. An automatic one replaces a
  // fixed one.
  if (const auto* const automatic = dynamic_cast<const QORVisExposureAutomaticData*>(data.GetExposureData()))
    _exposure = std::exp2(automatic->_evc);
  if (const auto* const filmic = data.GetToneMappingFilmicALUData()) _filmic = *filmic;
  if (const auto* const photographic = data.GetToneMappingPhotographicData()) _photographic = *photographic;
  if (const auto& gamma = data.GammaCorrection(); gamma._activation && gamma._value > 0)
    _gamma = gamma._value;
}

Floats SoftTone::ApplyFilmic(Floats light) const {
  const auto curve = [&f = _filmic](auto x) {
    return (x * (f.a * x + f.c * f.b) + f.d * f.e) / (x * (f.a * x + f.b) + f.d * f.f) - f.e / f.f;
  };
  // Dividing by the curve's value at w makes light of strength w come out as 1.
  return curve(light) / curve(_filmic.w);
}

Floats SoftTone::ApplyPhotographic(Floats light) const {
  light *= Load<Floats>(_photographic._colorCorrection.RGBA());
  // Without burn, light of 1 becomes 0.5; with a burn of 1 it passes unchanged.
  light = light * (1 + light * _photographic._burnHighlights) / (1 + light);
  const float grey = Dot(light, Floats{0.2126f, 0.7152f, 0.0722f, 0});
  light = grey + (light - grey) * _photographic._saturation;
  // Dark pixels change most: a grey of 0.25 takes half of the crushing, 1 or more none.
  const float darkness = 1 - std::sqrt(std::clamp(grey, 0.f, 1.f));
  return light + (Power(light, 1 + 2 * _photographic._crushBlacks) - light) * darkness;
}

Floats SoftTone::Show(Floats light) const {
  Floats shown = light * _exposure;
  if (_curve == QORVisToneMappingData::Reinhard) shown /= 1 + shown;
  if (_curve == QORVisToneMappingData::FilmicALU) shown = ApplyFilmic(shown);
  if (_curve == QORVisToneMappingData::Photographic) shown = ApplyPhotographic(shown);
  // The exposure and the curves work on all four lanes, so alpha has to be put back.
  shown[3] = light[3];
  return _gamma > 0 ? Saturate(Power(shown, 1 / _gamma)) : SoftGamma::EncodePixel(shown);
}

Floats SoftTone::PrepareLegacy(Floats color) const {
  return IsNeutral() ? color : SoftGamma::DecodePixel(color);
}
