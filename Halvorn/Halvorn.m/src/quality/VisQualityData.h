#pragma once

#include <cstdint>

#include "quality/VisQuality.h"

struct VisAntialiasingInfo {
  enum PostProcess : uint32_t { NoPostProcess = 0, FXAA = 1, TAA = 2, Upscaling = 3 };

  bool operator==(const VisAntialiasingInfo&) const = default;

  uint32_t AAFactor = 1;  // samples of a pixel
  uint32_t UseAAOnSSAO = 0;
  uint32_t SuperSamplingAA = 0;
  PostProcess PostProcessAA = NoPostProcess;
  uint32_t FXAAQuality = 1;
};

// How well a support draws in one render mode. The members have the names under which presets store them.
struct VisQualityData {
  bool operator==(const VisQualityData&) const = default;

  VisAntialiasingInfo AntiAliasing;
  bool AllowOutline = false;

  int32_t CullMinPixelSize = 2;
  float LODQuality = 0.5f;
  bool Occlusion = false;

  bool AllowGroundShadow = false;
  bool AllowInterObjShadow = false;
  uint32_t MaxShadowMapSize = 64;
  bool UseBoundingBox = false;

  VisQuality::ReflectionMode GroundReflMode = VisQuality::NoReflection;

  bool AllowSSAO = false;
  uint32_t SSAOMaxSampling = 8;
  uint32_t SSAOMaxBlurLevel = 0;

  bool AllowDoF = false;
  bool AllowBloom = false;
  int32_t MaxBloomQuality = 1;
};
