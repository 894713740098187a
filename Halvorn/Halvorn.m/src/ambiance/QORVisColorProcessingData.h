/*
 * Holds the settings of each stage as plain public members with defaults. A stage with a choice of
 * techniques has a base class whose EType numbers them, 0 being none, and a derived class per
 * technique whose static Type repeats its number, so the technique is known from the class without
 * an object. Automatic exposure and SMH grading can also pass their settings through a
 * QORVisParameters, going by their Fields.
 */
#pragma once

#include "ambiance/QORVisEnvBlock.h"
#include "textures/IVisTexturePtr.h"

// The stages from light to the colour of a pixel: exposure, tone mapping, gamma and grading.

class QORVisHDRData {
 public:
  enum EMode : int { Automatic = 0, LowDynamicRange = 1, HighDynamicRange = 2 };

  // Deleted because the class serves as a scope for EMode alone.
  QORVisHDRData() = delete;
};

class QOR_EXPORT QORVisExposureData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, Fix = 1, AutomaticBasic = 2, AutomaticHistogram = 3 };
};

class QOR_EXPORT QORVisExposureFixData : public QORVisExposureData {
 public:
  static constexpr EType Type = Fix;

  QORVisFields Fields() override;

  float _value = 0;  // in stops
};

class QOR_EXPORT QORVisExposureAutomaticData : public QORVisExposureData {
 public:
  virtual void GetParameters(QORVisParameters& parameters) const { ToParameters(ConstFields(), parameters); }
  // Fields is virtual, so this also sets what a derived class adds, such as _luminanceLevel. The
  // values go straight into the members, through the pointers that the fields hold.
  virtual void SetParameters(const QORVisParameters& parameters) { FromParameters(Fields(), parameters); }

  QORVisFields Fields() override;

  float _evc = 0;  // added to what is measured
  float _evMin = -10;
  float _evMax = 20;
  // Treated as a switch when it goes through parameters: 0 is off, other values are on.
  uint32_t _eyeAdaptation = 0;
  float _eyeSpeedUp = 0.3f;
  float _eyeSpeedDown = 0.1f;

 protected:
  // Protected, as this base has no Type of its own; one of the derived classes has to be made
  // instead.
  QORVisExposureAutomaticData() = default;
};

class QOR_EXPORT QORVisExposureAutomaticBasicData : public QORVisExposureAutomaticData {
 public:
  static constexpr EType Type = AutomaticBasic;

  QORVisFields Fields() override;

  // Its field gives the range 1 to 12; a new default should stay inside it.
  uint32_t _luminanceLevel = 10;
};

class QOR_EXPORT QORVisExposureAutomaticHistogramData : public QORVisExposureAutomaticData {
 public:
  static constexpr EType Type = AutomaticHistogram;

  QORVisFields Fields() override;

  uint32_t _precision = 128;
  float _lowPercentage = 60;
  float _highPercentage = 80;
  // Separate from _evMin and _evMax of the base, though the defaults are the same.
  float _histoEVMin = -10;
  float _histoEVMax = 20;
};

class QOR_EXPORT QORVisToneMappingData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, Reinhard = 1, FilmicALU = 2, Photographic = 3 };
};

class QOR_EXPORT QORVisToneMappingReinhardData : public QORVisToneMappingData {
 public:
  // This technique adds no settings, so Fields is left to the base.
  static constexpr EType Type = Reinhard;
};

// Hable's curve.
class QOR_EXPORT QORVisToneMappingFilmicALUData : public QORVisToneMappingData {
 public:
  static constexpr EType Type = FilmicALU;

  QORVisFields Fields() override;

  float a = 0.22f;  // strength of the shoulder
  float b = 0.3f;   // strength of the linear part
  float c = 0.1f;   // its angle
  float d = 0.2f;   // strength of the toe
  float e = 0.01f;  // its numerator
  float f = 0.3f;   // its denominator
  float w = 11.2f;  // the white point
};

class QOR_EXPORT QORVisToneMappingPhotographicData : public QORVisToneMappingData {
 public:
  static constexpr EType Type = Photographic;

  QORVisFields Fields() override;

  float _crushBlacks = 0.75f;
  float _burnHighlights = 0.25f;
  float _saturation = 1;
  QORVisColorf _colorCorrection{1, 1, 1, 1};
};

class QOR_EXPORT QORVisGammaCorrectionData : public QORVisEnvBlock {
 public:
  QORVisFields Fields() override;

  uint32_t _activation = 0;
  float _value = 2.2f;
};

class QOR_EXPORT QORVisColorGradingData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, LUT = 1, SMH = 2 };
};

// A cube of colours, laid out in tiles.
class QOR_EXPORT QORVisColorGradingLUTData : public QORVisColorGradingData {
 public:
  static constexpr EType Type = LUT;

  QORVisFields Fields() override;

  QORString _lookupTable;
  IVisTexturePtr _texture;  // the table once it is loaded
  uint32_t _size = 16;
  int32_t _numTilePerLine = -1;
  uint32_t _interpolationMode = 0;
  bool _correctInterpolation = true;
  bool _flipY = false;
};

class QOR_EXPORT QORVisColorGradingSMHData : public QORVisColorGradingData {
 public:
  static constexpr EType Type = SMH;

  // Not virtual here, unlike in the automatic exposure, so callers need the class itself.
  void GetParameters(QORVisParameters& parameters) const { ToParameters(ConstFields(), parameters); }
  void SetParameters(const QORVisParameters& parameters) { FromParameters(Fields(), parameters); }

  QORVisFields Fields() override;

  QORVisColorf _shadows{0, 0, 0, 1};
  QORVisColorf _midTones{0.5f, 0.5f, 0.5f, 1};
  QORVisColorf _highlights{1, 1, 1, 1};
};
