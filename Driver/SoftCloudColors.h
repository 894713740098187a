#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

class SoftEffect;

// The colours of a cloud, which its effect finds by a technique from what each point brings along.
class SoftCloudColors {
 public:
  explicit SoftCloudColors(const SoftEffect& effect);

  bool NeedsValue() const { return _source != Source::Own; }
  bool NeedsColor() const { return _needsColor; }
  // Four bytes and a value, either of which may be null. None for a point that is hidden.
  std::optional<uint32_t> Get(const uint8_t* color, const uint8_t* value) const;

 private:
  enum class Source { Own, Ramp, Palette, OwnUnlessHidden };
  struct Range {
    float min, max;
    uint32_t color;
  };

  void ReadPalette(const SoftEffect& effect);
  uint32_t GetRampColor(float value) const;

  Source _source = Source::Own;
  bool _needsColor = true;
  float _min = 0, _max = 1;
  std::vector<Range> _palette;
  std::optional<uint32_t> _imposed;
};
