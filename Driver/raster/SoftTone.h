#pragma once

#include <algorithm>

#include "SoftLanes.h"
#include "ambiance/QORVisColorProcessingData.h"

class QORVisColorProcessingEnvExtendedData;

// The way from light to the colour of a pixel: exposure, a tone curve, and gamma or else the sRGB code.
// The fourth number passes as it is; results lie between 0 and 1.
class SoftTone {
 public:
  SoftTone() = default;
  explicit SoftTone(const QORVisColorProcessingEnvExtendedData& data);

  // Whether it does nothing but encode.
  bool IsNeutral() const { return _exposure == 1 && _curve == QORVisToneMappingData::None && _gamma == 0; }
  float GetExposure() const { return _exposure; }
  // How much more light the computed studio needs where it stands in for a photograph, for whose light the
  // curve is made. The environment scales both.
  float GetStudioGain(float scale) const {
    return _curve == QORVisToneMappingData::Photographic ? std::clamp(1.3f / (_exposure * scale), 1.f, 2.2f)
                                                         : 1;
  }
  SoftLanes::Floats Show(SoftLanes::Floats light) const;
  // Legacy colours are lit as they stand while the tone is neutral, and else in linear light. These two lead
  // there and back.
  SoftLanes::Floats PrepareLegacy(SoftLanes::Floats color) const;
  SoftLanes::Floats ShowLegacy(SoftLanes::Floats lit) const {
    return IsNeutral() ? SoftLanes::Saturate(lit) : Show(lit);
  }

 private:
  SoftLanes::Floats ApplyFilmic(SoftLanes::Floats light) const;
  SoftLanes::Floats ApplyPhotographic(SoftLanes::Floats light) const;

  float _exposure = 1;
  QORVisToneMappingData::EType _curve = QORVisToneMappingData::None;
  QORVisToneMappingFilmicALUData _filmic;
  QORVisToneMappingPhotographicData _photographic;
  float _gamma = 0;
};
