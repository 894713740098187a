/*
 * Holds the settings for DOF, vignetting, motion blur, glowing and free shader effects, with
 * defaults that stand until others are set. Where an effect is a choice of techniques, the base
 * class numbers them in EType with 0 for none, and each derived class names its number in Type.
 * QORVisGlowingData and QORVisEffectData have no such choice and stand on their own.
 */
#pragma once

#include "ambiance/QORVisEnvBlock.h"
#include "ambiance/QORVisParameters.h"
#include "textures/IVisTexturePtr.h"

// What is done to the finished picture.

class QOR_EXPORT QORVisDOFData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, Bokeh = 1, Shader = 2 };
};

class QOR_EXPORT QORVisDOFBokehData : public QORVisDOFData {
 public:
  static constexpr EType Type = Bokeh;

  QORVisFields Fields() override;

  QORString _bokehTexture = "bokeh.dds";
  IVisTexturePtr _texture;  // once it is loaded
};

class QOR_EXPORT QORVisDOFShaderData : public QORVisDOFData {
 public:
  static constexpr EType Type = Shader;

  QORVisFields Fields() override;

  QORString _shaderFile[2];
  QORVisParameters _parameters;
};

class QOR_EXPORT QORVisVignettingData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, Photographic = 1 };
};

class QOR_EXPORT QORVisVignettingPhotographicData : public QORVisVignettingData {
 public:
  static constexpr EType Type = Photographic;

  QORVisFields Fields() override;

  float _power = 0;
};

class QOR_EXPORT QORVisMotionBlurData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, CameraMotion = 1 };
};

class QOR_EXPORT QORVisMotionBlurCameraMotionData : public QORVisMotionBlurData {
 public:
  static constexpr EType Type = CameraMotion;

  QORVisFields Fields() override;

  float _strength = 1;
};

// The glow of older hosts; the driver gives the values their meaning.
class QOR_EXPORT QORVisGlowingData : public QORVisEnvBlock {
 public:
  QORVisFields Fields() override;

  uint32_t _activation = 0;
  uint32_t _level = 3;
  float _size = 14;
  float _intensity = 1.4f;
  uint32_t _blurMode = 0;
  uint32_t _blurNumPass = 2;
  float _blurSize = 10;
  float _firstFactor = 1;
  float _secondFactor = 1;
  float _thirdFactor = 2;
};

// These are the numbers in memory; the table in QORVisEffectData::Fields pairs them with others,
// so a new place needs an entry there too.
enum QORVisEffectPositionEnum : uint32_t { QORVisAfterOthers = 0, QORVisAfterAll = 1 };

// An effect that is a shader file, or two that are run in turn.
class QOR_EXPORT QORVisEffectData : public QORVisEnvBlock {
 public:
  // Has no defaults of its own: _quality and _mirrorQuality give them by position, first the flag,
  // then the ratio.
  struct Quality {
    bool _forceNoMSAA;
    float _downScaleRatio;
  };

  QORVisFields Fields() override;

  QORVisParameters _parameters;
  QORString _shaderFile;
  QORString _shaderFile2;
  QORString _technique;
  uint32_t _position = QORVisAfterOthers;
  uint32_t _recursivity = 1;  // how often it runs
  bool _activation = true;
  Quality _quality{false, 1};
  Quality _mirrorQuality{true, 0};
  // Not among the Fields, so a comparison by fields doesn't see it.
  uint32_t _options[2] = {1, 1};  // the driver's
};
