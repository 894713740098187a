#pragma once

#include "System/QORExport.h"

class QORSupport;
class QORVisSSAOData;
class QORVisSSRData;
struct VisQualityData;

// These turn choices of quality into the settings of effects.

// Writes the VisShadowsInfo of a support. Arrays have a value for each of eight cascades. Arguments out of
// range are reported, and change nothing.
class QOR_EXPORT VisCustomizeShadows {
 public:
  struct Filtering {
    enum Mode : int { PCF = 0, ESM = 1, PCSS = 2 };
  };
  struct Quality {
    enum Mode : int { Low = 0, Medium = 1, High = 2, Ultra = 3 };
  };
  struct Split {
    enum Mode : int { Uniform = 0, Logarithmic = 1, Practical = 2, Manual = 3 };
  };
  struct Occluder {
    enum Mode : int { InView = 0, InExtendedFrustum = 1 };
  };

  VisCustomizeShadows() = delete;

  // The fade is in percent.
  static void CustomizeCascade(QORSupport* iSupport, int iNbCascade, float range, int iFadeLastCascadeCoef);
  static void CustomizeCascadeSplit(QORSupport* iSupport, Split::Mode mode, float iPracticalFactor);
  static void CustomizeCascadeManualSplit(QORSupport* iSupport, const float splits[8]);
  static void CustomizeCascadeExtendedFrustum(QORSupport* iSupport, Occluder::Mode mode,
                                              const float factors[8]);

  static void CustomizePCF(QORSupport* iSupport, bool on);
  // An unknown mode switches the filtering off.
  static void CustomizeShadowFiltering(QORSupport* iSupport, Filtering::Mode mode, Quality::Mode quality);
  // ESM has no bias.
  static void CustomizeShadowBias(QORSupport* iSupport, Filtering::Mode mode, bool on, const float biases[8]);
  // Both at once.
  static void CustomizeShadows(QORSupport* iSupport, Filtering::Mode mode, Quality::Mode quality, bool biasOn,
                               float bias);
};

class QOR_EXPORT VisCustomizeAO {
 public:
  VisCustomizeAO() = delete;

  static void ApplyQualityOnData(QORVisSSAOData& data, const VisQualityData& quality);
};

class QOR_EXPORT VisCustomizeReflections {
 public:
  struct Quality {
    enum Mode : int { Low = 0, High = 1, Unlimited = 2 };
  };

  VisCustomizeReflections() = delete;

  static void CustomizeScreenSpaceReflectionsApplication(QORVisSSRData& data, bool onGround, bool onOpaque);
  static void CustomizeScreenSpaceReflectionsQuality(QORVisSSRData& data, Quality::Mode mode);
  // Only ever makes them cheaper, and not those that ignore the quality.
  static void DegradeScreenSpaceReflections(QORVisSSRData& data, Quality::Mode mode, bool onGround,
                                            bool onOpaque);
};
