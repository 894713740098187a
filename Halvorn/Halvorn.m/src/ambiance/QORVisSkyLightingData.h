#pragma once

#include "ambiance/QORVisEnvBlock.h"
#include "geometry/QOR4x4Matrix.h"
#include "textures/IVisTexturePtr.h"

// Lighting by pictures of the surroundings.
class QOR_EXPORT QORVisSkyLightingData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, IBL = 1, ProceduralIBL = 2 };

  virtual void GetParameters(QORVisParameters& parameters) const { ToParameters(ConstFields(), parameters); }
  virtual void SetParameters(const QORVisParameters& parameters) { FromParameters(Fields(), parameters); }
};

// The correction makes reflections look as if the picture lay on a shape around the scene.
class QOR_EXPORT QORVisBaseIBLData : public QORVisSkyLightingData {
 public:
  enum ECorrection : uint32_t { NoCorrection = 0, Box = 1, Cylinder = 2, Sphere = 3, CutSphere = 4 };
  enum ELink : uint32_t { NoLink = 0, LinkToModel = 1, LinkToGround = 2 };

  // The size of the shape is taken only with local reflections.
  void SetParameters(const QORVisParameters& parameters) override;
  // Whether QORVISAMBIANCE_ACTIVATE_LOCAL_REFLECTIONS is set.
  static bool AreLocalReflectionsActivated();

  QORVisFields Fields() override;

  float _specularScaleFactor = 1;
  float _diffuseScaleFactor = 1;
  QOR4x4Matrix _transfoMatrix;
  uint32_t _correctionType = NoCorrection;
  QORMathVectorf _correctionShapeSize{1, 1, 1};
  QOR4x4Matrix _correctionShapeSpace;
  uint32_t _correctionLinkShape = NoLink;
  uint32_t _correctionLinkShotPos = NoLink;
  float _correctionShotPosLinkScale = 0;
};

// Two maps that are filtered already, by the names of their files or loaded.
class QOR_EXPORT QORVisIBLData : public QORVisBaseIBLData {
 public:
  static constexpr EType Type = IBL;

  const IVisTexturePtr& GetSpecularMap() const { return _specularTexture; }
  const IVisTexturePtr& GetDiffuseMap() const { return _diffuseTexture; }
  void SetSpecularMap(const IVisTexturePtr& texture) { _specularTexture = texture; }
  void SetDiffuseMap(const IVisTexturePtr& texture) { _diffuseTexture = texture; }

  QORVisFields Fields() override;

  QORString _diffuseMap;
  QORString _specularMap;
  IVisTexturePtr _diffuseTexture;
  IVisTexturePtr _specularTexture;
};

// Maps that the driver filters from one picture, or from a shot of the backgrounds.
class QOR_EXPORT QORVisProceduralIBLData : public QORVisBaseIBLData {
 public:
  static constexpr EType Type = ProceduralIBL;
  enum EInput : uint32_t { LatLong = 0, CubeMap = 1, Shot = 2 };

  // Of the map and the position only the one that the type of input uses is taken.
  void SetParameters(const QORVisParameters& parameters) override;
  const IVisTexturePtr& GetInputMap() const { return _inputTexture; }
  void SetInputMap(const IVisTexturePtr& texture) { _inputTexture = texture; }

  // Over how many frames the filtering is spread.
  int64_t ComputeSpecularDeferredNumStep() const {
    return _ComputeDeferredNumStep(_specularSize, _specularSamples);
  }
  int64_t ComputeDiffuseDeferredNumStep() const {
    return _ComputeDeferredNumStep(_diffuseSize, _diffuseSamples);
  }
  static int64_t _ComputeDeferredNumStep(uint32_t size, uint32_t samples);
  unsigned ComputeSpecularMipLevel() const;

  QORVisFields Fields() override;

  uint32_t _diffuseSize = 32;
  uint32_t _diffuseSamples = 16384;
  uint32_t _specularSize = 512;
  uint32_t _specularSamples = 512;
  uint32_t _sampling = 1;
  float _maxIntensity = 10000;
  uint32_t _inputType = LatLong;
  QORString _inputMap;
  QORMathPoint _shootPosition;
  mutable uint32_t _regenerate = 1;  // the maps are stale; who makes them anew takes it back
  IVisTexturePtr _inputTexture;
};

// A classic reflection map. An environment takes it only as image-based lighting.
class QOR_EXPORT QORVisEnvMapData : public QORVisSkyLightingData {
 public:
  enum EMode : int32_t { NoMap = 0, Reflection = 1, ImageBasedLighting = 2 };

  QORVisFields Fields() override;

  int32_t _mode = Reflection;
  QORVisColorf _ambientColor{0, 0, 0, 0};
  QORVisColorf _diffuseColor{0, 0, 0, 0};
  QORVisColorf _specularColor{0, 0, 0, 0};
  QORString _cubeMap = "Environment_CUBEMap_CleanSpace_1024.dds";
  QORString _sphereMap = "Environment_2DMap_CleanSpaceLighting_2048.png";
  QORString _diffuseCubeMap;
  uint32_t _cubeMapSize = 0;
  QOR4x4Matrix _transfoMatrix;
};

// What lies between the eye and the scene.
class QOR_EXPORT QORVisMediaData : public QORVisEnvBlock {
 public:
  enum EType : uint32_t { None = 0, SkyScattering = 1 };
};

// An atmosphere after Bruneton and Neyret: M is for Mie, R for Rayleigh; heights are in millimetres.
class QOR_EXPORT QORVisMediaSkyScatteringData : public QORVisMediaData {
 public:
  static constexpr EType Type = SkyScattering;

  void SetSkyTransmittance(const IVisTexturePtr& texture) { transmittanceTexture = texture; }
  void SetSkyIrradiance(const IVisTexturePtr& texture) { irradianceTexture = texture; }
  void SetSkyInScatter(const IVisTexturePtr& texture) { inScatterTexture = texture; }

  QORVisFields Fields() override;

  float atmosphereHeight = 1e8f;
  float sunScatteringIntensity = 15;
  float hM = 1.2e6f;
  QORMathVectorf betaM{0.004f, 0.004f, 0.004f};
  float mieG = 0.8f;
  float hR = 8e6f;
  QORMathVectorf betaR{0.0058f, 0.0135f, 0.0331f};
  float averageGroundReflectance = 0.1f;
  uint32_t reflectedLightAttenuation = 0;
  QORVisColorf nightHazeColor{0.54f, 0.62f, 0.73f, 1};
  float nightHazeSkyIntensity = 0.26f;
  float nightHazeSkyPower = 0.8f;
  float nightHazeFogIntensity = 0.23f;
  QORString skyTransmittance = "SkyTransmittance.dds";
  QORString skyIrradiance = "SkyIrradiance.dds";
  QORString skyInScatter = "SkyInScatter.dds";
  IVisTexturePtr transmittanceTexture;
  IVisTexturePtr irradianceTexture;
  IVisTexturePtr inScatterTexture;
};
