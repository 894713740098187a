#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Smoothing of a finished picture.
struct QOR_EXPORT VisPostProcessAntialisingInfo {
  enum class Technique : uint32_t { None, FXAA, TAA, Upscaling };
  struct FXAA {
    enum Quality : uint32_t { Fast, Default, High, Extreme };
  };

  static constexpr const char* TechniqueNames[] = {"None", "FXAA", "TAA"};
  static constexpr const char* QualityNames[] = {"Fast", "Default", "High", "Extreme"};

  // A value without a name is reported and gives "Error"; an unknown text gives the default.
  static const char* Convert(Technique technique);
  static const char* Convert(FXAA::Quality quality);
  static void Convert(const char* text, Technique& technique);
  static void Convert(const char* text, FXAA::Quality& quality);

  Technique PostProcessAA = Technique::None;
  FXAA::Quality FXAAQuality = FXAA::Default;
};

struct VisAntialiasingInfo {
  using Technique = VisPostProcessAntialisingInfo::Technique;
  using FXAA = VisPostProcessAntialisingInfo::FXAA;
  enum SSAA : uint32_t { NoSSAA, SSAA4x, SSAA16x };

  bool operator==(const VisAntialiasingInfo&) const = default;

  uint32_t AAFactor = 1;  // samples of a pixel
  uint32_t UseAAOnSSAO = 0;
  SSAA SuperSamplingAA = NoSSAA;
  Technique PostProcessAA = Technique::None;
  FXAA::Quality FXAAQuality = FXAA::Default;
};
