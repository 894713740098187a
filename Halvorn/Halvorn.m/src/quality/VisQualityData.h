#pragma once

#include <array>
#include <cstdint>
#include <limits>

#include "quality/VisAntialiasingInfo.h"
#include "quality/VisQuality.h"

// How well a support draws in one render mode. The members have the names under which presets store them, and
// each can be read and written as a text by that name.
struct QOR_EXPORT VisQualityData {
  enum class Level : uint32_t { Low, Medium, High, Ultra };
  enum class CoarseLevel : uint32_t { Low, High };
  enum class Strategy : uint32_t { Precise, Optimal, Fast };
  enum class Filtering : uint32_t { PCF, ESM, PCSS };
  enum class AO : uint32_t { SSAO, HBAO, HQAO, HQAOWithIBL };
  enum class AOBlur : uint32_t { None, EdgesFromZ, EdgesFromZAndNormal, AccurateEdgesFromZAndNormal };
  enum class Upscaling : uint32_t { Performance, Balanced, Quality, UltraPerformance, None };

  // What only a path tracer reads.
  struct CorvanePreciseData {
    int32_t SamplesPerPixel = 1;
    int32_t TargetQuality = 1;
    int32_t SamplesPerFrame = 1;
    bool EnableSampleLuminance = false;
    float MaxSampleLuminance = std::numeric_limits<float>::infinity();
    bool GaussFiltering = false;
    float GaussSize = 1.5f;
    float GaussWeight = 1.7f;
    bool Denoiser = false;
    int32_t StartIteration = 8;

    int32_t MaxPathDepth = 8;
    float GlossyThreshold = 0.5f;
    bool RefractiveShadows = true;
    bool LightTracing = true;
    bool WavefrontCausticPhotons = false;
    float WavefrontCausticPhotonsRadius = 0.001f;
    bool FastSubsurfaceScattering = true;
    bool MultiLightOptimization = false;
    VisQuality::DistributionMethod SamplingDistribution = VisQuality::DistributionMethod::Equal;
    float SamplingFactor = 1;
    int32_t MinPathDepth = 3;
    VisQuality::PhotonVisualizationMode PhotonMapVisualizationMode{};

    bool EnableFinalGathering = false;
    int32_t FinalNoOfPhotons = 1000000;
    int32_t PathDepth = 8;
    float PhotonRadius = 20;
    bool FinalProgressiveRefinement = true;
    bool PrecalculateIrradiance = true;

    VisQuality::CausticsMode Caustics = VisQuality::CausticsMode::Pathtracer;
    int32_t CausticNoOfPhotons = 50000;
    int32_t CausticPathDepth = 4;
    float CausticRadius = 10;
    bool CausticProgressiveRefinement = true;
    float RayOffset = 0.0001f;
  };

  // These answer 0, or 1 for an unknown name or an empty text. The name of a group of parameters stands for
  // the preset that its values came from; the empty name sets that of all groups.
  int GetValue(const QORUnicodeString& name, QORUnicodeString& text) const;
  int SetValue(const QORUnicodeString& name, const QORUnicodeString& text);
  // What SetValue must get to bring this back: a mode of "DLSS" would switch on what is off.
  int GetStoredValue(const QORUnicodeString& name, QORUnicodeString& text) const;
  // Sets a value unless it reads so already, since a text may be coarser than its value, and some parameters
  // set others. Whether it was set.
  bool ChangeValue(const QORUnicodeString& name, const QORUnicodeString& text);
  bool CopyValue(const QORUnicodeString& name, const VisQualityData& source);
  // The value with which the parameter costs least.
  static int GetDisabledValue(const QORUnicodeString& name, QORUnicodeString& text);
  static const VisQualityData& GetDisabledValues();

  // Leaves out the upscaling and the "HQAO" parameters.
  bool operator==(const VisQualityData& other) const;
  // Leaves out only the presets of the groups.
  bool HasSameValues(const VisQualityData& other) const;

  VisAntialiasingInfo AntiAliasing;
  bool AllowOutline = false;

  int32_t CullMinPixelSize = 2;
  float LODQuality = 0.5f;  // the sag, in pixels
  bool Occlusion = false;
  Strategy OcclusionStrategy = Strategy::Precise;
  bool ForceCompiledPath = false;

  VisQuality::TransparencyMode TranspMode = VisQuality::TransparencyMode::AlphaBlendingWithSort;

  bool AllowGroundShadow = false;
  bool AllowInterObjShadow = false;
  uint32_t MaxShadowMapSize = 64;
  bool UseBoundingBox = false;
  bool AllowTransparentShadow = false;
  bool AllowAreaLightShadows = false;
  Filtering ShadowFiltering = Filtering::ESM;
  Level ShadowFilteringQuality = Level::Low;

  VisQuality::ReflectionMode GroundReflMode = VisQuality::NoReflection;
  VisQuality::ReflectionMode InterObjReflMode = VisQuality::NoReflection;
  CoarseLevel SSRQuality = CoarseLevel::Low;

  bool AllowSSAO = false;
  AO AOMode = AO::SSAO;
  uint32_t SSAOMaxSampling = 8;
  AOBlur AOBlurMode = AOBlur::None;
  uint32_t SSAOMaxBlurLevel = 0;
  Upscaling DLSS = Upscaling::None;
  float DLSSSharpening = 1;
  bool IsUpscaling = false;  // follows "DLSS"
  CoarseLevel HQAOCacheSize = CoarseLevel::High;
  Level HQAOMinQuality = Level::Low;
  Level HQAOMaxQuality = Level::High;
  bool HQAOSpecularShadows = false;

  bool AllowDoF = false;

  // Sets "MaxBloomQuality" and the four limits that follow from it.
  void SetBloomQuality(int32_t quality);
  bool AllowBloom = false;
  int32_t MaxBloomQuality = 1;
  uint32_t BloomMaxTexLvl = 1;
  uint32_t BloomMaxBlurNbPass = 1;
  float BloomMaxBlurSz = 2;
  float BloomMaxBlurNbSamples = 4;

  bool EnableMultiColorCapping = false;

  float DownsamplingFactor = 1;
  VisQuality::ShadingRate ShadingRate = VisQuality::ShadingRate::Rate1x1;

  VisQuality::MetallicFlakesQuality MetallicFlakesQuality = VisQuality::MetallicFlakesQuality::Ultra;
  bool CloseupFlakesMode = true;
  bool XriteNativeShader = false;

  VisQuality::DepthMode DepthMode = VisQuality::DepthMode::Default;
  VisQuality::DepthOffset DepthOffset = VisQuality::DepthOffset::Face;
  bool DepthFlickeringReduction = false;

  CorvanePreciseData CorvanePrecise;
  std::array<VisQuality::PresetID, 18> GroupPresets{};

 private:
  int GetGroupValue(const QORUnicodeString& group, VisQuality::PresetID& preset) const;
  int SetGroupValue(const QORUnicodeString& group, VisQuality::PresetID preset);
};
