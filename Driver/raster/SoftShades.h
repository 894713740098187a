#pragma once

#include <cstdint>
#include <memory>

#include "SoftRaster.h"

// How a surface answers one light that comes along the sight: its colour depends on nothing but the cosine of
// the angle between the normal and the sight.
struct SoftSurface {
  float ambient[3] = {};
  float diffuse[3] = {};
  float specular[3] = {};
  float shininess = 0;
  uint32_t alpha = 255;

  bool operator==(const SoftSurface&) const = default;
  uint32_t GetColor(float cosine) const;
};

// The colours of surfaces over all angles. Those of the last surfaces are kept.
class SoftShades {
 public:
  // Where in the table a cosine from 0 to 1 stands.
  static float GetPlace(float cosine) { return 1 + 254 * cosine; }

  // 256 colours, valid until the next call.
  const uint32_t* Get(const SoftSurface& surface);

 private:
  static constexpr size_t SlotCount = 256;
  struct Slot {
    SoftSurface surface;
    uint32_t colors[256];
  };

  std::unique_ptr<Slot> _slots[SlotCount];
};
