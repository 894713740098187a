/*
 * Holds the settings for ambient light, occlusion and screen space reflections as plain public
 * members with defaults. Each class that has something to compare or exchange lists these members
 * in Fields, and equality and parameters go through that list, so a member missing from it is
 * ignored by both. Classes with a Type constant can be told apart by number when a QORVisSlot
 * holds them. Members aren't checked on assignment; the methods that derive counts from them fall
 * back to a fixed result for values out of range.
 */
#pragma once

#include "ambiance/QORVisEnvBlock.h"

// The light that comes from everywhere, where it doesn't reach, and what surfaces show of each other.

class QOR_EXPORT QORVisGlobalIlluminationEnvData : public QORVisEnvBlock {
 public:
  // None must stay 0, because that is what a slot answers when it holds nothing.
  enum EType : uint32_t { None = 0, Uniform = 1, FacticeLights = 2 };

  // Takes over what all variants share.
  void Apply(const QORVisGlobalIlluminationEnvData& other) { *this = other; }

  QORVisFields Fields() override;

  uint32_t _activation = 1;
  float _coef = 1;
  QORVisColor _color{100, 100, 100, 255};
  uint32_t _automaticColor = 1;  // the colour follows the background and the lights
};

// Light from all sides alike.
class QOR_EXPORT QORVisUniformGIEnvData : public QORVisGlobalIlluminationEnvData {
 public:
  static constexpr EType Type = Uniform;
};

// Ambient light with a share from the eye and one from each light.
class QOR_EXPORT QORVisFacticeLightsGIEnvData : public QORVisGlobalIlluminationEnvData {
 public:
  static constexpr EType Type = FacticeLights;

  // Comparison goes by the class the operands are seen as: two blocks compared through references
  // to the base count as equal even if the three coefficients below differ.
  QORVisFields Fields() override;

  float _kAmb = 0.75f;
  float _kAmbEye = 0.25f;
  float _kAmbLight = 0.5f;
};

// Doesn't override Fields, so its own list is empty. A derived class for which these two members
// matter has to name them itself, as SSAO does.
class QOR_EXPORT QORVisAmbOcclusionData : public QORVisEnvBlock {
 public:
  uint32_t _usePlane = 1;  // whether the ground occludes too
  uint32_t _ignoreQualitySetting = 0;
};

// Ambient occlusion in screen space.
class QOR_EXPORT QORVisSSAOData : public QORVisAmbOcclusionData {
 public:
  enum RadiusType : uint32_t { FixedRadius = 0, DynamicRadiusFromBE = 1 };

  // Doubles with each step of quality: 8, 16, 32 and 64 for 0 to 3. Anything above 3 falls back to
  // 8, which also keeps the shift small.
  unsigned GetNumAOSample() const { return _samplingQuality <= 3 ? 8 << _samplingQuality : 8; }
  unsigned GetNumAOSamplingDir() const;

  QORVisFields Fields() override;

  // A plain integer instead of the enumeration, since a QORVisField can point to a uint32_t but
  // not to an enumeration.
  uint32_t _radiusType = DynamicRadiusFromBE;
  float _radius = 6;
  uint32_t _adaptativeRadius = 1;
  float _adaptativeMaxRadius = 0.2f;
  uint32_t _adaptativeMaxRadiusPixel = 400;
  float _adaptativeMinRadius = 0.01f;
  uint32_t _adaptativeMinRadiusPixel = 14;
  uint32_t _aoMode = 0;
  uint32_t _computeAOMode = 0;
  QORVisColor _shadowsColor{0, 0, 0, 255};
  float _attenuation = 0.1f;
  float _contrast = 1.4f;
  float _power = 1;
  uint32_t _randomKernelSize = 5;
  uint32_t _samplingQuality = 1;
  float _slotAngle = 5;
  uint32_t _blurMode = 0;
  uint32_t _blur = 1;
  uint32_t _blurLevel = 10;
  float _blurEdgeDetectionFromZ = 1;
  float _blurEdgeDetectionFromZStrength = 5;
  float _blurEdgeDetectionFromNormal = 0.5f;
  float _aoMapScale = 1;
  uint32_t _linearZActivation = 1;
  uint32_t _mergeAOAndZ = 1;
  uint32_t _optimAOMode = 0;
  uint32_t _options[4] = {};  // the driver's; only the third is compared
};

class QOR_EXPORT QORVisHQAOData : public QORVisAmbOcclusionData {
 public:
  virtual void GetParameters(QORVisParameters& parameters) const { ToParameters(ConstFields(), parameters); }
  virtual void SetParameters(const QORVisParameters& parameters) { FromParameters(Fields(), parameters); }

  QORVisFields Fields() override;

  float _power = 1;
  float _radius = 10000;
};

// Ambient occlusion from a grid of voxels.
class QOR_EXPORT QORVisVoxelAOData : public QORVisAmbOcclusionData {
 public:
  struct Parameters {
    // Numbers to choose from, not bits to combine: Visual | Debug is 2 and means Debug alone, and
    // Quality | Debug is 3, which selects nothing.
    enum Type : int { Visual = 0, Quality = 1, Debug = 2, All = 4 };
  };

  virtual void GetParameters(QORVisParameters& parameters, Parameters::Type group = Parameters::All) const;
  virtual void SetParameters(const QORVisParameters& parameters, Parameters::Type group = Parameters::All);
  // Voxels along one side of the grid. The last mip level is a single voxel and each level before
  // it is twice as wide, so 10 levels give 1 << 9 = 512.
  unsigned GetVoxelSize() const { return 1 << (GetVoxelMipLevels() - 1); }
  // _size is an index, not a length: 0 to 5 give 6 to 11 levels, hence sides of 32 to 1024. Larger
  // numbers are taken as 0. The state names listed for _size must agree with this.
  unsigned GetVoxelMipLevels() const { return _size <= 5 ? 6 + _size : 6; }

  QORVisFields Fields() override;

  QORVisColorf _color;
  float _power = 1;
  float _contrast = 1;
  float _offsetMultiplier = 1;
  float _angleMultiplier = 1;
  float _distanceMultiplier = 2;
  float _startDistanceMultiplier = 1.73f;
  uint32_t _radiusType = 1;
  float _radius = 20;
  float _aoMin = 0;
  float _aoMax = 1;
  float _slotAngle = 0;

  // First member of the quality group; GetGroup looks for its address, so it has to stay in the
  // field list.
  bool _boundingBox = true;  // the grid fits the box of the scene, which must then be measured
  bool _updateEachFrame = false;
  uint32_t _size = 4;
  uint32_t _sampling = 4;
  uint32_t _mipmapMode = 0;
  uint32_t _voxelMode = 0;
  bool _disableMSAA = true;

  // First member of the debug group, and likewise a border that GetGroup searches for.
  bool _showVoxels = false;
  uint32_t _mip = 0;
  bool _zTest = false;
  float _debugAlpha = 1;
  uint32_t _debugDirection = 0;
  uint32_t _debugColorMode = 0;
  float _debugOccRef = 0;
  uint32_t _debugOccDirection = 0;

 private:
  // The fields point into this block, so they mustn't outlive it.
  QORVisFields GetGroup(Parameters::Type group) const;
};

class QOR_EXPORT QORVisReflectedLightingData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, SSR = 1 };

  QORVisFields Fields() override;

  uint32_t _usePlane = 1;
  uint32_t _ignoreQualitySetting = 0;
};

// Reflections in screen space.
class QOR_EXPORT QORVisSSRData : public QORVisReflectedLightingData {
 public:
  static constexpr EType Type = SSR;

  bool IsActiveOnGround() const { return _activeOnGround; }
  bool IsActiveOnOpaque() const { return _activeOnOpaque; }
  // Answers the flag alone. It can be true while reflections are off for both ground and opaque
  // surfaces, so ask IsStochasticSSRActive as well.
  bool IsSSRTemporalActive() const { return _temporalFilter; }
  bool IsStochasticSSRActive() const { return _activeOnGround || _activeOnOpaque; }

  QORVisFields Fields() override;

  float _rayDepthDiscontinuity = 0.005f;
  float _rayMarchingPrecision = 0.75f;
  float _rayZBias = 1.005f;
  uint32_t _radianceFromRoughness = 1;
  uint32_t _radFromRoughMipsCount = 8;
  uint32_t _maxDepthResolutionX = 768;
  uint32_t _maxDepthResolutionY = 768;
  uint32_t _lowResDepthDivider = 4;
  bool _rayMarchingZHierarchy = true;
  bool _activeOnGround = false;
  bool _activeOnOpaque = true;
  bool _temporalFilter = true;
  bool _rayBasedReprojection = false;
  bool _pixelResolveJitter = true;
};
