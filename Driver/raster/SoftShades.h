#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <memory>

#include "SoftLanes.h"

// How a surface answers the headlight.
struct SoftSurface {
  float ambient[3] = {};
  float diffuse[3] = {};
  float specular[3] = {};
  float shininess = 0;
  uint32_t alpha = 255;

  bool operator==(const SoftSurface&) const = default;
  // Any order, but always the same.
  auto Compare(const SoftSurface& other) const {
    using Words = std::array<uint32_t, sizeof(SoftSurface) / sizeof(uint32_t)>;
    return std::bit_cast<Words>(*this) <=> std::bit_cast<Words>(other);
  }
  // By the normal that the eye sees, of length 1.
  uint32_t GetColor(SoftLanes::Floats normal) const;
  // By how brightly it is lit, from 0 to 1.
  uint32_t GetColor(float brightness, float gloss = 0) const;
};

// The colours of a surface without gloss from dark to bright, which are computed when somebody wants many of
// them.
class SoftShadeTable {
 public:
  static constexpr int Size = 256;

  SoftShadeTable() = default;
  explicit SoftShadeTable(const uint32_t* colors) : _isComplete(true) { std::copy_n(colors, Size, _colors); }

  const SoftSurface& GetSurface() const { return _surface; }
  void SetSurface(const SoftSurface& surface) {
    _surface = surface;
    _isComplete = false;
    _looseCount = 0;
  }
  const uint32_t* GetAll() {
    if (!_isComplete) Complete();
    return _colors;
  }
  // For so many pixels: null when these few are better computed one by one.
  const uint32_t* GetFor(int pixelCount) {
    constexpr int MostLoose = 128;
    if (!_isComplete && (_looseCount += pixelCount) <= MostLoose) return nullptr;
    return GetAll();
  }
  // Four of them, as the table has them.
  SoftLanes::Ints GetLoose(SoftLanes::Ints places) const {
    using namespace SoftLanes;
    const Ints steps = places > 1 ? places - 1 : Ints{};
    const Floats brightness = __builtin_convertvector(steps, Floats) / LastStep;
    Ints colors = Ints{} + static_cast<int32_t>(_surface.alpha << 24);
    for (int i = 0; i < 3; ++i) {
      const Floats channel = Saturate(_surface.ambient[i] + _surface.diffuse[i] * brightness);
      colors |= __builtin_convertvector(channel * 255 + 0.5f, Ints) << 8 * i;
    }
    return colors;
  }

 private:
  static constexpr float LastStep = 254;

  void Complete();

  SoftSurface _surface;
  bool _isComplete = false;
  int _looseCount = 0;
  uint32_t _colors[Size];
};

// The tables of the last surfaces.
class SoftShades {
 public:
  // Where in the table a brightness from 0 to 1 stands. The nearest step counts.
  static float GetPlace(float brightness) { return 1.5f + 254 * brightness; }

  // Valid until the next call.
  SoftShadeTable* Get(const SoftSurface& surface);

 private:
  static constexpr size_t SlotCount = 256;

  std::unique_ptr<SoftShadeTable> _slots[SlotCount];
};
