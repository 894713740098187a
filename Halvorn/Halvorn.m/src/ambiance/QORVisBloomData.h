#pragma once

#include <cstdint>

// The glow around bright pixels, an effect of an environment. Each technique has a class of its own.
class QORVisBloomData {
 public:
  enum EType : int { None = 0, Basic = 1 };

  QORVisBloomData() = default;
  QORVisBloomData(const QORVisBloomData&) = default;
  QORVisBloomData& operator=(const QORVisBloomData&) = default;
  virtual ~QORVisBloomData() = default;

 protected:
  bool operator==(const QORVisBloomData&) const = default;
};

class QORVisBloomBasicData : public QORVisBloomData {
 public:
  bool operator==(const QORVisBloomBasicData&) const = default;

  float _intensity = 0.022f;
  float _threshold = 0;  // of the light that blooms
  bool _filterFireFly = true;
  int32_t _texturesLevel = 4;  // how often the picture is halved
  int32_t _downscaleQuality = 1;
  int32_t _blurNumPass = 0;
  float _blurSize = 10;
  float _blurNumSamples = 6;
};
