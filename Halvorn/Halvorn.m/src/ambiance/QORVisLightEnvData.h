#pragma once

#include "ambiance/QORVisEnvBlock.h"

// A light from infinitely far, and its shadows.
class QOR_EXPORT QORVisLightEnvData : public QORVisEnvBlock {
 public:
  enum QORVisLightType : uint32_t {
    BasicLight = 0,
    Sun = 1,
    MinerLamp = 2,
    RealisticSun = 3,
    RealisticMoon = 4
  };
  enum ShadowType : uint32_t { GroundShadow = 0, InterObjectShadow = 1, MixShadows = 2 };
  enum ShadowBlurType : uint32_t { ConstantBlur = 0, LinearBlur = 1, QuadraticBlur = 2 };

  // In pixels.
  unsigned GetShadowMapSize() const { return 64u << _shadowMapSize % 32; }
  unsigned GetShadowGroundMapSize() const {
    return _shadowGroundMapSize < 0 ? GetShadowMapSize() : 64u << _shadowGroundMapSize % 32;
  }
  unsigned IsCascadedShadowMapActivated() const { return _shadowActivation ? _cascadedShadow : 0; }
  unsigned IsShadowInterObbjectActivated() const { return _shadowActivation && _shadowType != GroundShadow; }
  unsigned IsShadowOnGroundActivated() const { return _shadowActivation && _shadowType != InterObjectShadow; }

  QORVisFields Fields() override;

  QORMathDirectionf _direction{0, 0, -1};
  QORVisColor _color{255, 255, 255, 255};
  float _intensity = 1;
  float _kDiff = 0.6f;
  float _kSpec = 0.8f;
  uint32_t _cascadedShadow = 0;
  uint32_t _shadowActivation = 1;
  uint32_t _shadowBlurType = ConstantBlur;
  uint32_t _shadowBlurSize = 4;
  uint32_t _shadowMapSize = 3;        // 64 pixels, doubled this often
  int32_t _shadowGroundMapSize = -1;  // negative: as the other map
  uint32_t _shadowType = GroundShadow;
  QORVisColor _shadowColor{0, 0, 0, 90};
  float _radiusForSoftShadow = 0.04f;
  uint32_t _geometryActivation = 1;  // 0: it only casts shadows
  uint32_t _lampSwitch = 1;          // 0 for a miner lamp, which moves with the eye
};

class QOR_EXPORT QORVisLightEnvAdditionalData : public QORVisEnvBlock {};

class QOR_EXPORT QORVisSunEnvData : public QORVisLightEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisLightEnvData::Sun;

  QORVisFields Fields() override;

  uint32_t _visuActivation = 1;  // whether its disc is seen
  float _angle = 10;
  float _angleHalo = 20;
  QORVisColor _colHalo{255, 255, 255, 255};
};

class QOR_EXPORT QORVisRealisticSunEnvData : public QORVisLightEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisLightEnvData::RealisticSun;
};

class QOR_EXPORT QORVisRealisticMoonEnvData : public QORVisLightEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisLightEnvData::RealisticMoon;

  QORVisFields Fields() override;

  uint32_t _option = 0;
  QORString _textureFile = "moon.dds";
};

// A light with its variant and the box of its shadows, as an environment holds it.
class QOR_EXPORT QORVisLightEnvExtendedData : public QORVisLightEnvData {
 public:
  // A miner lamp always shines, and casts no shadows.
  QORVisLightEnvExtendedData(const QORVisLightEnvData& base, QORVisLightType type);
  QORVisLightEnvExtendedData* Clone() const { return new QORVisLightEnvExtendedData(*this); }
  // The variant's values and the box don't count.
  bool operator==(const QORVisLightEnvExtendedData& other) const;

  QORVisLightType GetType() const { return _type; }
  QORVisSunEnvData* GetSunData() const { return _variant.Get<QORVisSunEnvData>(); }
  QORVisRealisticSunEnvData* GetRealisticSunData() const { return _variant.Get<QORVisRealisticSunEnvData>(); }
  QORVisRealisticMoonEnvData* GetRealisticMoonData() const {
    return _variant.Get<QORVisRealisticMoonEnvData>();
  }

  void Modify(const QORVisLightEnvData& base) { QORVisLightEnvData::operator=(base); }
  template <std::derived_from<QORVisLightEnvAdditionalData> Variant>
  void Modify(const Variant& variant) {
    _variant.Set(variant);
    _type = Variant::Type;
  }

  void SetShadowBoundingBox(const QORMathPointf& min, const QORMathPointf& max);
  // Answers whether one was set.
  int GetShadowBoundingBox(QORMathPointf& min, QORMathPointf& max) const;

 private:
  QORVisLightType _type;
  QORVisSlot<QORVisLightEnvAdditionalData, QORVisSunEnvData, QORVisRealisticSunEnvData,
             QORVisRealisticMoonEnvData>
      _variant;
  QORMathPointf _shadowMin, _shadowMax;
  bool _hasShadowBox = false;
};
