/*
 * Computes the lit colour of a surface for a cosine and keeps tables of 256 such colours in slots
 * chosen by a hash.
 */
#include "SoftShades.h"

#include <algorithm>
#include <bit>
#include <cmath>

uint32_t SoftSurface::GetColor(float cosine) const {
  const float gloss = shininess > 0 ? std::pow(cosine, shininess) : 0;
  uint32_t color = alpha << 24;
  for (int i = 0; i < 3; ++i) {
    const float channel = std::clamp(ambient[i] + diffuse[i] * cosine + specular[i] * gloss, 0.0f, 1.0f);
    color |= static_cast<uint32_t>(channel * 255 + 0.5f) << 8 * i;
  }
  return color;
}

const uint32_t* SoftShades::Get(const SoftSurface& surface) {
  uint32_t hash = surface.alpha;
  for (int i = 0; i < 3; ++i)
    hash = (hash ^ std::bit_cast<uint32_t>(surface.ambient[i]) ^
            std::rotl(std::bit_cast<uint32_t>(surface.diffuse[i]), 7)) *
           0x9E3779B1u;
  // A table is valid only until another surface with the same top eight bits takes the slot.
  std::unique_ptr<Slot>& slot = _slots[hash >> 24];
  if (slot && slot->surface == surface) return slot->colors;
  if (!slot) slot.reset(new Slot);
  slot->surface = surface;
  // Entries 0 and 1 both stand for cosine 0, entry 255 for 1.
  for (int i = 0; i < 256; ++i) slot->colors[i] = surface.GetColor(std::max(i - 1, 0) / 254.0f);
  return slot->colors;
}
