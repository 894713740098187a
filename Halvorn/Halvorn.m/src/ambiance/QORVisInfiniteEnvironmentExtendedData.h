#pragma once

#include <optional>
#include <vector>

#include "System/QORString.h"
#include "ambiance/QORVisEnvData.h"

// All that an environment describes, and which of a support's own settings it replaces. Overloads change a
// copy of it.
struct QORVisInfiniteEnvironmentExtendedData {
  enum BackgroundMode : int { SupportsBackground = 0, BlendedBackgrounds = 1, MainColor = 2 };

  QORString id;

  BackgroundMode overloadBg = BlendedBackgrounds;
  QORVisColor overloadBgColor{255, 255, 255, 255};

  bool overloadLights = true;  // and with them the shadows and the support's material
  std::vector<QORVisLightEnvData> lights;

  bool overloadGlobalIllumination = false;
  std::optional<QORVisUniformGIEnvData> globalIllumination;

  QORVisPlaneEnvData plane;
};
