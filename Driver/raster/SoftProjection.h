#pragma once

#include <bit>
#include <cmath>
#include <optional>

#include "SoftBox.h"
#include "SoftPlane.h"
#include "SoftRaster.h"
#include "geometry/QORPlaneCut.h"

// Places points of a model in the picture, and tells why some are not in it. A small value: who draws later
// keeps a copy.
struct SoftProjection {
  static constexpr int MaxPlanes = 6;

  // What lies beyond one side altogether is dropped.
  enum Code : uint32_t {
    Left = 1,
    Right = 2,
    Top = 4,
    Bottom = 8,
    Near = 16,
    Far = 32,
    FirstPlane = 64,
    TooFarOut = 4096,
    Touches = 8192  // a plane, in which its triangle may lie
  };
  static constexpr uint32_t Sides = TooFarOut - 1;
  static constexpr uint32_t Beside = Left | Right | Top | Bottom;
  static constexpr uint32_t NeedsCut = (Sides & ~Beside) | TooFarOut;

  // What lies further out would exceed the numbers of the raster.
  static constexpr double PictureLimit = 1 << 20;
  static constexpr double SmallestW = 1e-12;

  // The nearest whole number, by the rounding of the addition.
  static int32_t Round(double value) {
    return static_cast<int32_t>(std::bit_cast<int64_t>(value + 0x1.8p52));
  }
  static int32_t ToSubpixels(double pixels) { return Round(pixels * SoftRaster::Subpixels); }

  // The depths of a plane of the picture's space; none when it is seen from its side.
  static std::optional<SoftRaster::Plane> GetDepths(const SoftPlane& plane) {
    const auto [a, b, c, d] = plane.equation;
    const SoftRaster::Plane depths{-d / c, -a / c, -b / c};
    return std::isfinite(depths.z + depths.zX + depths.zY) ? std::optional(depths) : std::nullopt;
  }

  // Answers the codes. What a plane cuts away is placed nowhere.
  uint32_t Project(const float* point, SoftRaster::Vertex& projected) const;
  // Also beside the picture; false when the point lies before or behind what is seen.
  bool IsSeen(const float* point, SoftRaster::Vertex& projected) const {
    return !(Project(point, projected) & NeedsCut);
  }
  // The sides of an area beyond which all of a box lies. Near stands for the plane of the eye.
  static uint32_t FindSidesBeyond(const SoftBox& box, const SoftMatrix& toPicture,
                                  const SoftRaster::Rectangle& area, double margin);

  SoftMatrix toPicture;  // in pixels, before the division by w
  bool hasPerspective = false;
  SoftRaster::Rectangle viewport = {};
  QORPlaneCut planes[MaxPlanes];  // in the model
  int planeCount = 0;
};

inline uint32_t SoftProjection::FindSidesBeyond(const SoftBox& box, const SoftMatrix& toPicture,
                                                const SoftRaster::Rectangle& area, double margin) {
  // Before the division, so that a part of the box may lie behind the eye.
  const struct {
    Code code;
    double x, y, w;  // whose sum is negative there
  } sides[] = {{Left, 1, 0, margin - area.left},
               {Right, -1, 0, margin + area.right},
               {Top, 0, 1, margin - area.top},
               {Bottom, 0, -1, margin + area.bottom},
               {Near, 0, 0, 1}};
  uint32_t codes = 0;
  for (const auto& [code, x, y, w] : sides) {
    const auto get = [&](int row) {
      const double* const image = toPicture.m[row];
      return x * image[0] + y * image[1] + w * image[3];
    };
    double most = get(3);
    for (int i = 0; i < 3; ++i) most += box.center[i] * get(i) + box.half[i] * std::abs(get(i));
    if (most < 0) codes |= code;
  }
  return codes;
}

inline uint32_t SoftProjection::Project(const float* point, SoftRaster::Vertex& projected) const {
  uint32_t codes = 0;
  for (int i = 0; i < planeCount; ++i) {
    const QORPlaneCut::Side side = planes[i].FindSide(point);
    if (side != QORPlaneCut::Side::Kept)
      codes |= side == QORPlaneCut::Side::Touching ? Touches : FirstPlane << i;
  }
  if (codes & NeedsCut) {
    projected = {};
    return codes;
  }
  double image[4];
  toPicture.Map(point, image);
  if (image[2] < -image[3]) return codes | Near;
  if (image[2] > 0) return codes | Far;
  if (hasPerspective) {
    if (!(image[3] > SmallestW)) return codes | TooFarOut;
    const double scale = 1 / image[3];
    for (int i = 0; i < 3; ++i) image[i] *= scale;
  }
  const double x = image[0], y = image[1];
  constexpr double Rounding = 0.5 / SoftRaster::Subpixels;  // may bring it to the first pixel
  if (x < viewport.left - Rounding) codes |= Left;
  if (x > viewport.right) codes |= Right;
  if (y < viewport.top - Rounding) codes |= Top;
  if (y > viewport.bottom) codes |= Bottom;
  if (!(std::abs(x) < PictureLimit && std::abs(y) < PictureLimit)) return codes | TooFarOut;
  projected.x = ToSubpixels(x);
  projected.y = ToSubpixels(y);
  projected.z = static_cast<float>(image[2]);
  return codes;
}
