#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <memory>

#include "SoftLanes.h"

// How a surface answers one light that comes along the sight: its colour depends on nothing but the cosine of
// the angle between the normal and the sight.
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
  uint32_t GetColor(float cosine) const;
};

// The colours of a surface without gloss over all angles, which are computed when somebody wants many of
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
    const Floats cosines = __builtin_convertvector(steps, Floats) / LastStep;
    Ints colors = Ints{} + static_cast<int32_t>(_surface.alpha << 24);
    for (int i = 0; i < 3; ++i) {
      const Floats channel = Saturate(_surface.ambient[i] + _surface.diffuse[i] * cosines);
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
  // Where in the table a cosine from 0 to 1 stands. The nearest step counts.
  static float GetPlace(float cosine) { return 1.5f + 254 * cosine; }

  // Valid until the next call.
  SoftShadeTable* Get(const SoftSurface& surface);

 private:
  static constexpr size_t SlotCount = 256;

  std::unique_ptr<SoftShadeTable> _slots[SlotCount];
};
