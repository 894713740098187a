#pragma once

#include "ambiance/QORVisEnvBlock.h"

// The glow around bright pixels, an effect of an environment. Each technique has a class of its own.
class QOR_EXPORT QORVisBloomData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, Basic = 1 };
};

class QOR_EXPORT QORVisBloomBasicData : public QORVisBloomData {
 public:
  static constexpr EType Type = Basic;

  QORVisFields Fields() override;

  float _threshold = 0;  // of the light that blooms
  float _intensity = 0.022f;
  bool _filterFireFly = true;
  int32_t _texturesLevel = 4;  // how often the picture is halved
  int32_t _downscaleQuality = 1;
  int32_t _blurNumPass = 0;
  float _blurSize = 10;
  float _blurNumSamples = 6;
};
