#pragma once

#include <utility>

#include "SoftColor.h"
#include "SoftLanes.h"
#include "SoftView.h"

// The lines of sight through the pixels of a 3D view, in the frame of the eye.
class SoftRays {
 public:
  explicit SoftRays(const SoftView& view) : view(view), hasPerspective(view.toClip.m[2][3] != 0) {
    view.toEye.GetAffineInverse(toWorld);
    const auto& m = view.toClip.m;
    _size = SoftLanes::Floats{static_cast<float>(view.area.right - view.area.left),
                              static_cast<float>(view.area.bottom - view.area.top), 1, 1};
    for (int i = 0; i < 2; ++i) {
      _scale[i] = static_cast<float>(1 / m[i][i]);
      _shift[i] = static_cast<float>(hasPerspective ? m[2][i] : -m[3][i]);
    }
  }

  // From (0, 0) at the lower left corner of the view to (1, 1).
  SoftLanes::Floats GetPlace(int x, int y) const {
    return SoftLanes::Floats{x + 0.5f - view.area.left, view.area.bottom - 0.5f - y, 0, 0} / _size;
  }
  float GetAspect() const { return _size[0] / _size[1]; }
  // With a perspective the ray starts at the eye, else in its plane. Its third number is -1.
  SoftLanes::Floats GetOrigin(int x, int y) const {
    return hasPerspective ? SoftLanes::Floats{} : GetAcross(x, y);
  }
  SoftLanes::Floats GetDirection(int x, int y) const {
    return Ahead + (hasPerspective ? GetAcross(x, y) : SoftLanes::Floats{});
  }
  // Where the pixel looks in the sky, with length 1. A parallel view would see one point of it, and is given
  // a lens.
  SoftLanes::Floats GetSkyDirection(int x, int y) const {
    constexpr float Lens = 0.6f;
    return SoftLanes::Normalize(
        hasPerspective ? GetDirection(x, y)
                       : Ahead + (GetPlace(x, y) - 0.5f) * SoftLanes::Floats{Lens * GetAspect(), Lens, 0, 0});
  }

  // Gives each pixel of the view its colour, from 0 to 1, unless that has no alpha. Of a colour that changes
  // smoothly, nothing is asked between two near pixels that agree.
  void Paint(SoftRaster& raster, bool isSmooth, auto&& getColor) const {
    PaintArea(raster, view.shown.Intersect(raster.GetClip()), isSmooth, getColor);
  }
  // Several threads may do so at once, each in rows of its own.
  void PaintArea(SoftRaster& raster, const SoftRaster::Rectangle& shown, bool isSmooth,
                 auto&& getColor) const {
    const int step = isSmooth ? 8 : 1;
    for (int y = shown.top; y < shown.bottom; ++y) {
      const auto get = [&](int x) { return SoftLanes::ToColor(getColor(x, y)); };
      const auto put = [&](int x, int count, uint32_t color) {
        if (SoftColor::GetAlpha(color) != 0) raster.Run(x, y, count, 1, color);
      };
      uint32_t next = get(shown.left);
      for (int x = shown.left; x < shown.right; x += step) {
        const int count = std::min(step, shown.right - x);
        const uint32_t first = std::exchange(next, get(x + step));
        put(x, first == next ? count : 1, first);
        for (int i = 1; first != next && i < count; ++i) put(x + i, 1, get(x + i));
      }
    }
  }

  const SoftView view;
  const bool hasPerspective;
  SoftMatrix toWorld;

 private:
  static constexpr SoftLanes::Floats Ahead = {0, 0, -1, 0};

  SoftLanes::Floats GetAcross(int x, int y) const { return (GetPlace(x, y) * 2 - 1 + _shift) * _scale; }

  SoftLanes::Floats _size, _scale = {}, _shift = {};
};
