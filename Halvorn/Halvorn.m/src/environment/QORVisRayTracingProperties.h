#pragma once

#include <algorithm>
#include <cstdint>

#include "System/QORUnicodeString.h"
#include "settings/QORManageCorvaneRepository.h"

// What a ray tracer is asked to do. Options have the meaning that the ray tracer gives them.

// Whether rays are traced in one phase of the view, and for how many of its pixels.
struct QORVisRayTracingQuality {
  enum State : int { On = 0, Off = 1 };

  void Reset() { state = On, resolutionScale = 1, level = 0; }
  // Becomes the stricter of the two.
  void Maximize(const QORVisRayTracingQuality& other) {
    if (other.state == Off) state = Off;
    resolutionScale = std::min(resolutionScale, other.resolutionScale);
  }
  // Leaves out the options.
  bool operator==(const QORVisRayTracingQuality& other) const {
    return state == other.state && resolutionScale == other.resolutionScale && level == other.level;
  }

  State state = On;
  float resolutionScale = 1;
  int32_t level = 0;
  int32_t options[4] = {};
};

struct QORVisRayTracingProperties {
  enum Usage : int { Unused = 0, ViewMode = 1, BatchPreview = 2 };

  // Where the rays are traced, and how the pictures come back from another machine.
  struct Hardware {
    bool operator==(const Hardware&) const = default;

    QORManageCorvaneRepository::eHardwareMode mode = QORManageCorvaneRepository::FirstHardware;
    bool distributed = false;
    QORUnicodeString hostName;
    uint32_t port = 1;
    QORUnicodeString localHostName;
    bool compression = false;
    uint32_t compressionRatio = 0;
  };

  // A moving view never gets more than a still one.
  void Update() { dynamicQuality.Maximize(staticQuality); }
  bool operator==(const QORVisRayTracingProperties&) const = default;

  Usage usage = Unused;
  bool transition = false;  // the traced picture fades in, over so many steps
  uint32_t transitionFrames = 0;
  bool noAmbiance = false;      // the viewer's environment is not held as an ambiance
  bool noAmbianceSeen = false;  // that has been so at some time
  uint32_t timeLimit = 0;       // of a progressive picture, in milliseconds; 0 for none
  bool interactive = false;
  bool option = true;
  Hardware hardware;
  QORVisRayTracingQuality staticQuality{QORVisRayTracingQuality::On, 1, 0, {0, 64, 0, 64}};
  QORVisRayTracingQuality dynamicQuality{QORVisRayTracingQuality::Off, 0.4f, 0, {0, 8, 0, 1}};
};

struct QORVisRTAOProperties {
  int32_t mode = 0;
  int32_t option = 0;
  float factor = 1;
};

struct QORVisRTShadowProperties {
  int32_t mode = 0;
  float factor = 1;
};
