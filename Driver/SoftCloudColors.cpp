/*
 * Decides the colour of a cloud's point from its own colour and its value. The constructor reads
 * the technique and the parameters of the effect once; after that Get answers for point after
 * point and changes nothing. Callers can ask beforehand which of the two inputs is needed.
 */
#include "SoftCloudColors.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "SoftColor.h"
#include "SoftEffect.h"
#include "textures/IVisTexture.h"

SoftCloudColors::SoftCloudColors(const SoftEffect& effect) {
  const std::string_view technique = effect.GetTechnique();
  if (technique.starts_with("Scalar")) {
    _source = Source::Ramp, _needsColor = false;
  } else if (technique.starts_with("Palette")) {
    // Outside the ranges a point shows its own colour, so only the PaletteColor techniques ask for
    // it.
    _source = Source::Palette, _needsColor = technique.starts_with("PaletteColor");
    ReadPalette(effect);
  } else if (technique == "Hide") {
    _source = Source::OwnUnlessHidden;
  }
  _min = effect.Get<1>("u_ScalarMinValue")[0];
  _max = effect.Get<1>("u_ScalarMaxValue")[0];
  if (effect.Get<1>("u_EnablePLMDiffuseColor")[0] != 0)
    _imposed = SoftColor::FromRGB(effect.Get<3>("u_PLMDiffuseColor").data(), 255);
}

// Eight floats a range: its ends, two that are free, and the colour.
void SoftCloudColors::ReadPalette(const SoftEffect& effect) {
  constexpr size_t RowSize = 8;
  const IVisTexture* const texture = effect.GetTexture("RGBPaletteTexture");
  if (!texture || texture->GetFormat() != IVisTextureFormat::eRGBA32F) return;
  const IVisTextureData data = texture->GetMipData(0);
  const float size = effect.Get<1>("u_PaletteSize")[0];
  // A row takes 32 bytes, so 100 bytes hold three ranges at most. A size that is negative or no
  // number gives none.
  const size_t count = std::min(size > 0 ? static_cast<size_t>(size) : 0,
                                data.texels ? data.size / (RowSize * sizeof(float)) : 0);
  for (size_t i = 0; i < count; ++i) {
    float row[RowSize];
    std::memcpy(row, data.texels.get() + i * sizeof row, sizeof row);
    _palette.push_back({row[0], row[1], SoftColor::FromRGB(row + 4, 255)});
  }
}

// From black to white. The ends may be the least and the greatest float.
uint32_t SoftCloudColors::GetRampColor(float value) const {
  // In double the widest range of floats doesn't overflow. From 10 to 20 a value of 15 gives 0.5;
  // without a range there is a step, white from the maximum on.
  const double range = double{_max} - _min;
  const auto grey = static_cast<float>(range > 0 ? (double{value} - _min) / range : value >= _max);
  return SoftColor::FromRGB(std::array{grey, grey, grey}.data(), 255);
}

std::optional<uint32_t> SoftCloudColors::Get(const uint8_t* color, const uint8_t* value) const {
  constexpr uint32_t White = 0xFFFFFFFF;
  uint32_t own = White;
  if (color) std::memcpy(&own, color, sizeof own);
  own |= SoftColor::Opaque;
  float number = 0;
  if (value) std::memcpy(&number, value, sizeof number);
  // Comes before the imposed colour, which would otherwise show hidden points.
  if (_source == Source::OwnUnlessHidden && number != 0) return std::nullopt;
  if (_imposed) return _imposed;
  if (_source == Source::Ramp) return GetRampColor(number);
  // The first range that fits wins, with both ends included. For the other sources the palette is
  // empty.
  for (const Range& range : _palette)
    if (number >= range.min && number <= range.max) return range.color;
  return own;
}
