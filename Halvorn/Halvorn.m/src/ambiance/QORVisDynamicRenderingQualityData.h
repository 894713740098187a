/*
 * Packs the quality of each effect into bit-fields and gathers them into one value that can be
 * copied, compared and reset. The defaults inside the small structs aren't all those of a moving
 * view: QORVisDynamicRenderingQualityData overrides some, such as antialiasing, which is off by
 * itself but on there. ApplicateCustomization then fits the result to the machine. A number too
 * large for its bits loses the upper ones, so 32 in a field of 5 bits becomes 0.
 */
#pragma once

#include <cstdint>

#include "System/QORExport.h"

class QORSupport;

struct QORVisAAQualityData {
  uint32_t off : 1 = 1;
  uint32_t factor : 5 = 16;
  uint32_t offOnSSAO : 1 = 1;
  uint32_t fxaa : 1 = 0;
  uint32_t fxaaQuality : 2 = 1;
  uint32_t superSampling : 2 = 0;

  bool operator==(const QORVisAAQualityData&) const = default;
};

struct QORVisMirrorQualityData {
  uint32_t off : 1 = 0;
  uint32_t option : 1 = 0;
  uint32_t quality : 5 = 31;

  bool operator==(const QORVisMirrorQualityData&) const = default;
};

struct QORVisShadowQualityData {
  uint32_t offOnGround : 1 = 1;
  uint32_t offBetweenObjects : 2 = 1;
  uint32_t maximumMapSize : 16 = 65535;

  bool operator==(const QORVisShadowQualityData&) const = default;
};

struct QORVisAOQualityData {
  uint32_t off : 1 = 0;
  // The count is 8 << sampling, so the default 3 gives 64.
  uint32_t sampling : 2 = 3;  // 8, 16, 32, 64 samples
  uint32_t option : 1 = 0;
  uint32_t blurLevel : 4 = 15;

  bool operator==(const QORVisAOQualityData&) const = default;
};

// Glow, and the effects that are set like it.
struct QORVisGlowQualityData {
  uint32_t off : 1 = 0;
  uint32_t quality : 5 = 31;

  bool operator==(const QORVisGlowQualityData&) const = default;
};

struct QORVisBloomQualityData {
  uint32_t off : 1 = 1;
  uint32_t quality : 5 = 31;

  bool operator==(const QORVisBloomQualityData&) const = default;
};

struct QORVisDoFQualityData {
  uint32_t off : 1 = 1;

  bool operator==(const QORVisDoFQualityData&) const = default;
};

struct QORVisPlaneQualityData {
  uint32_t off : 1 = 1;

  bool operator==(const QORVisPlaneQualityData&) const = default;
};

struct QORVisEnvMapQualityData {
  uint32_t off : 1 = 0;

  bool operator==(const QORVisEnvMapQualityData&) const = default;
};

struct QORVisOutlineQualityData {
  uint32_t off : 1 = 0;

  bool operator==(const QORVisOutlineQualityData&) const = default;
};

// What may be left out of the picture while the view moves.
struct QORVisDynamicRenderingQualityData {
  QORVisDynamicRenderingQualityData() = default;
  // The one that the support has now.
  QOR_EXPORT explicit QORVisDynamicRenderingQualityData(const QORSupport& support);

  uint32_t inForce = 0;
  // Set by position: off 0, factor 31, offOnSSAO 0, fxaa 0, fxaaQuality 1, superSampling 0.
  // Reordering the members of the struct would silently change these.
  QORVisAAQualityData antiAliasing{0, 31, 0, 0, 1, 0};
  QORVisMirrorQualityData mirror;
  QORVisShadowQualityData shadow{0, 0, 65535};
  uint32_t outlineOff = 0;
  uint32_t planeOff = 0;
  QORVisGlowQualityData environmentMap;
  QORVisGlowQualityData glow;
  QORVisAOQualityData ambientOcclusion;
  uint32_t option = 0;
  uint32_t depthOfFieldOff = 0;
  // Uses the struct of the glow, so it is on by default, whereas QORVisBloomQualityData starts
  // off.
  QORVisGlowQualityData bloom;

  // Goes back to the initial values above, which isn't the same as all zeros.
  void Reset() { *this = {}; }
  // Takes back what this machine can't afford.
  QOR_EXPORT void ApplicateCustomization();
  bool operator==(const QORVisDynamicRenderingQualityData&) const = default;
};
