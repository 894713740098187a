#pragma once

#include <array>
#include <cstdint>
#include <map>

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"
#include "System/QORUnicodeString.h"
#include "quality/VisQuality.h"

// Records that a support's letter keeps for its driver. What is called an option has the meaning that a
// driver gives it.

// For picking by a picture of identifiers.
struct QORVisGPUPickingData {
  uint32_t fast = 0;
};

// How shadow maps are laid over the view and filtered; see VisCustomizeShadows.
struct VisShadowsInfo {
  static constexpr unsigned MaxCascades = 8;
  using PerCascade = std::array<float, MaxCascades>;
  enum Technique : uint32_t { NoFiltering = 0, PCF = 1, ESM = 2, PCSS = 3 };

  static constexpr PerCascade Everywhere(float value) {
    PerCascade values;
    values.fill(value);
    return values;
  }
  struct Block {
    bool operator==(const Block&) const = default;

    uint32_t option = 0;
    PerCascade factor = Everywhere(2);
    PerCascade bias = Everywhere(4);
  };
  struct Bias {
    bool operator==(const Bias&) const = default;

    bool on = false;
    Block blocks[2];
  };
  bool operator==(const VisShadowsInfo&) const = default;

  Technique technique = ESM;
  Bias pcfBias;
  uint8_t pcfSamples = 9;
  uint32_t pcfMode = 0;
  bool esmOn = true;
  uint32_t esmLevel = 5;
  Bias pcssBias;
  std::array<uint32_t, 2> pcssSamples{64, 128};

  uint32_t cascadeCount = 4;
  uint32_t splitMode = 2;
  float practicalSplitFactor = 0.8f;
  float cascadeRange = 1e6f;
  uint32_t lastCascadeFade = 75;  // in percent
  PerCascade extendedFrustum = Everywhere(2);
  PerCascade manualSplit{};
  uint32_t occluderMode = 0;
  bool fitsBoundingBox = true;  // else shadow maps cover the bounding sphere of the scene
};

struct VisDebugShadowsInfo {
  uint32_t options = 0;
};

struct VisOcclusionInfo {
  float factor = 1;  // above 1, what is nearly hidden counts as hidden
  uint32_t option = 0;
};

struct VisDownsamplingInfo {
  uint32_t option = 1;
  float factor = 1;  // of the picture's width and height
};

struct TransparencyInfo {
  std::array<uint32_t, 4> options{6, 1, 0, 0};
};

// Ray-traced ambient occlusion.
struct VisRTAOInfo {
  bool operator==(const VisRTAOInfo&) const = default;

  uint32_t mode = 1;
  uint32_t firstOptions[2] = {};
  uint32_t sampleLimit = 10000;
  float samplingFactor = 6;  // with a higher one, fewer frames reach the limit
  float secondFactor = 5;
  uint32_t secondOptions[2] = {0, 1000};
  float thresholds[2] = {0.15f, 0.1f};
  uint32_t lastOptions[2] = {};
};

struct VisRTReflectionsInfo {
  enum Mode : uint32_t { Off = 0, Accumulated = 2 };
  bool operator==(const VisRTReflectionsInfo&) const = default;

  Mode mode = Off;
};

struct VisDebugBVH {
  bool operator==(const VisDebugBVH&) const = default;

  uint8_t flags[2] = {};
  uint32_t option = 0;
};

// A large assembly may be drawn in steps, whose pictures are put together.
struct VisLargeAsmRenderInfo {
  enum class Composition : uint8_t { None = 0, InSteps = 1, AtOnce = 2 };
  enum class Step : uint8_t { None = 0, Whole = 1, First = 2 };  // further ones follow

  Composition composition = Composition::None;
  Step step = Step::First;
};

// Texts that the host leaves with a support, for all of it and for single objects.
struct VisContextData {
  enum Kind : unsigned { Default = 0 };
  using Properties = std::map<QORUnicodeString, QORUnicodeString>;
  struct ByAddress {
    bool operator()(const QORHandler<QORBaseUnknown>& a, const QORHandler<QORBaseUnknown>& b) const {
      return std::less<>()(a.Get(), b.Get());
    }
  };

  Properties properties;
  std::map<QORHandler<QORBaseUnknown>, Properties, ByAddress> objects;
};

struct ZMode {
  using Mode = VisQuality::DepthMode;
};

// Switches for the passes of a driver.
struct QORVisAlgo {
  enum Type : int { RayTracingResult = 5, RayTracingOutput = 6, GammaCorrection = 7, Count = 14 };
};
