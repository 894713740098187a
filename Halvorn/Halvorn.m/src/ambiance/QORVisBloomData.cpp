/*
 * Lists the settings of the basic bloom as fields, each tying a member to its key, so that shared
 * code can walk them in a fixed order without knowing the class.
 */
#include "ambiance/QORVisBloomData.h"

QORVisFields QORVisBloomBasicData::Fields() {
  return {
      QORVisFieldOf(_threshold, "LightIntensityThreshold"),
      QORVisFieldOf(_intensity, "BloomIntensity"),
      QORVisFieldOf(_filterFireFly, "FilterFireFly"),
      QORVisFieldOf(_texturesLevel, "DownScaleLevel").With(QORVisField::OtherSign),
      QORVisFieldOf(_downscaleQuality, "DownScaleQuality").With(QORVisField::OtherSign),
      QORVisFieldOf(_blurNumPass, "BlurNumPass").With(QORVisField::OtherSign),
      QORVisFieldOf(_blurSize, "BlurSize"),
      QORVisFieldOf(_blurNumSamples, "BlurNumSamples"),
  };
}
