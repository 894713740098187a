/*
 * Computes the packed colour of a surface from its lighting, and keeps tables of such colours by
 * surface. Get only finds and labels a table; Complete fills it when its colours are asked for.
 */
#include "SoftShades.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "SoftColor.h"
#include "SoftHeadlight.h"

uint32_t SoftSurface::GetColor(SoftLanes::Floats normal) const {
  return GetColor(SoftHeadlight::GetBrightness(normal),
                  shininess > 0 ? std::pow(SoftHeadlight::GetMirrorCosine(normal), shininess) : 0);
}

uint32_t SoftSurface::GetColor(float brightness, float gloss) const {
  float color[3];
  for (int i = 0; i < 3; ++i) color[i] = ambient[i] + diffuse[i] * brightness + specular[i] * gloss;
  return SoftColor::FromRGB(color, alpha);
}

void SoftShadeTable::Complete() {
  // Places 0 and 1 both stand for brightness 0, and place 255 for 254 / 254 = 1.
  for (int i = 0; i < Size; ++i)
    _colors[i] = _surface.GetColor(static_cast<float>(std::max(i - 1, 0)) / LastStep);
  _isComplete = true;
}

SoftShadeTable* SoftShades::Get(const SoftSurface& surface) {
  uint32_t hash = surface.alpha;
  for (int i = 0; i < 3; ++i)
    hash = (hash ^ std::bit_cast<uint32_t>(surface.ambient[i]) ^
            std::rotl(std::bit_cast<uint32_t>(surface.diffuse[i]), 7)) *
           0x9E3779B1u;
  // The top 8 bits choose one of 256 slots, so a new surface may take over the table of another.
  std::unique_ptr<SoftShadeTable>& slot = _slots[hash >> 24];
  if (slot && slot->GetSurface() == surface) return slot.get();
  if (!slot) slot.reset(new SoftShadeTable);
  slot->SetSurface(surface);
  return slot.get();
}
