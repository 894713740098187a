#include "SoftShades.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "SoftColor.h"

uint32_t SoftSurface::GetColor(float cosine) const {
  const float gloss = shininess > 0 ? std::pow(cosine, shininess) : 0;
  float color[3];
  for (int i = 0; i < 3; ++i) color[i] = ambient[i] + diffuse[i] * cosine + specular[i] * gloss;
  return SoftColor::FromRGB(color, alpha);
}

const uint32_t* SoftShades::Get(const SoftSurface& surface) {
  uint32_t hash = surface.alpha;
  for (int i = 0; i < 3; ++i)
    hash = (hash ^ std::bit_cast<uint32_t>(surface.ambient[i]) ^
            std::rotl(std::bit_cast<uint32_t>(surface.diffuse[i]), 7)) *
           0x9E3779B1u;
  std::unique_ptr<Slot>& slot = _slots[hash >> 24];
  if (slot && slot->surface == surface) return slot->colors;
  if (!slot) slot.reset(new Slot);
  slot->surface = surface;
  for (int i = 0; i < 256; ++i) slot->colors[i] = surface.GetColor(std::max(i - 1, 0) / 254.0f);
  return slot->colors;
}
