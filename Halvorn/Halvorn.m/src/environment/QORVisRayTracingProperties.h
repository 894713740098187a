#pragma once

#include <algorithm>
#include <cstdint>

// Whether rays are traced in one phase of the view, and for how many of its pixels.
struct QORVisRayTracingQuality {
  enum State : int { On = 0, Off = 1 };

  // Becomes the stricter of the two.
  void Maximize(const QORVisRayTracingQuality& other) {
    if (other.state == Off) state = Off;
    resolutionScale = std::min(resolutionScale, other.resolutionScale);
  }
  bool operator==(const QORVisRayTracingQuality&) const = default;

  State state = On;
  float resolutionScale = 1;
};

// What a ray tracer is asked to do for a support.
struct QORVisRayTracingProperties {
  enum Usage : int { Unused = 0, ViewMode = 1, BatchPreview = 2 };

  // A moving view never gets more than a still one.
  void Update() { dynamicQuality.Maximize(staticQuality); }
  bool operator==(const QORVisRayTracingProperties&) const = default;

  Usage usage = Unused;
  QORVisRayTracingQuality staticQuality;
  QORVisRayTracingQuality dynamicQuality{QORVisRayTracingQuality::Off, 0.4f};
};
