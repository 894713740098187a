#pragma once

#include <bit>
#include <cstdint>

#include "SoftLanes.h"

// Each pixel knows the plane that it shows: beside its depth how the surface recedes from there to the next
// pixels. So a line is compared with it at a place of its own, and no face has to be pushed back for the
// lines on it (a "depth bias" or "polygon offset") to keep both from flickering ("z-fighting").
namespace SoftSlope {

// By which a line on a surface, or that surface, may be off, as a part of a step.
constexpr float Tolerance = 1 / 32.f;

template <class Number>
Number Min(Number a, Number b) {
  return a < b ? a : b;
}
template <class Number>
Number Max(Number a, Number b) {
  return a < b ? b : a;
}

// A step is how much a surface recedes from one pixel to the next, and at least this. Near the horizon, the
// depth of what is infinitely far away, perspective leaves little between two things.
template <class Number>
Number GetLeastStep(Number depth, float horizon) {
  constexpr float Most = 0x1p-20f, Part = 0x1p-13f;
  return Min(Max(horizon - depth, Number{}) * Part, Number{} + Most);
}

// The upper halves of two floats. Their last bits tell that the surface is uneven, and that there is none,
// but only a line.
constexpr int32_t Uneven = 1, OfLine = 0x10000;
inline uint32_t Pack(double x, double y, bool isUneven = false) {
  const auto toHalf = [](double slope) {
    return (std::bit_cast<uint32_t>(static_cast<float>(slope)) + 0x10000) >> 16 & ~1u;
  };
  return toHalf(x) | toHalf(y) << 16 | (isUneven ? Uneven : 0);
}

// Of one pixel, or of four.
template <class Number, class Bits>
struct Slopes {
  explicit Slopes(Bits packed)
      : x(std::bit_cast<Number>(packed << 16)),
        y(std::bit_cast<Number>(packed & -0x20000)),
        sizeX(std::bit_cast<Number>(packed << 16 & 0x7FFFFFFF)),
        sizeY(std::bit_cast<Number>(packed & 0x7FFE0000)) {}
  Number GetStep() const { return Max(sizeX, sizeY); }

  Number x, y, sizeX, sizeY;
};

// For a line, or whatever else has a depth at a place that lies so far from the centre of a pixel: its depth
// there. What lies on the plane stays just before it, and keeps its slopes, so that whatever comes later
// shows on it as well. The farther away, the less the plane tells. An uneven surface may recede as much again
// up to its outline, where its triangles are up to a step apart.
template <class Number, class Bits>
[[gnu::always_inline]] inline Number Meet(Number z, Number toX, Number toY, Number depth, Bits there,
                                          float horizon, Bits& slopes) {
  const Slopes<Number, Bits> surface(there), own(slopes);
  const Number recedes = surface.x * toX + surface.y * toY, along = z - recedes, step = surface.GetStep(),
               tolerance = Tolerance * step + GetLeastStep(depth, horizon) / 4,
               unsure = (Max(toX, -toX) + Max(toY, -toY)) * (Tolerance / 2) * step,
               farthest = depth + tolerance + unsure +
                          ((there & Uneven) != 0 ? step + Max(recedes, Number{}) : Number{});
  const auto isOn = (along <= farthest) & (along >= depth - tolerance - unsure);
  slopes = isOn ? there : slopes;
  return along > farthest ? along
                          : Min(depth, isOn ? along - tolerance / 2 : z - (own.x * toX + own.y * toY));
}

// Of a line that the plane of a pixel hides: whether the surface bends away between there and another pixel,
// so that the line lies on what that one shows. An outline may also lie before that: what hides it ends
// there. Both places count from the centre of the first.
template <class Number, class Bits>
[[gnu::always_inline]] inline auto LiesBeyondBend(Number z, Number toX, Number toY, Number depth, Bits there,
                                                  Number otherX, Number otherY, Number otherDepth, Bits other,
                                                  float horizon, bool isOutline = false) {
  const Slopes<Number, Bits> hiding(there), beyond(other);
  const Number tolerance =
      Tolerance * Max(hiding.GetStep(), beyond.GetStep()) + GetLeastStep(depth, horizon) / 4;
  const auto bends = (otherDepth - beyond.x * otherX - beyond.y * otherY <= depth + tolerance) &
                     (otherDepth >= depth + hiding.x * otherX + hiding.y * otherY - tolerance);
  return (z <= otherDepth + beyond.x * (toX - otherX) + beyond.y * (toY - otherY) + tolerance) &
         (bends | -int{isOutline});
}

// Of a line that is seen beside a pixel: whether it may be the outline of what hides it there, as round
// surfaces turn away within a pixel. Other lines don't, but a mark covers those that it repeats.
template <class Number, class Bits>
auto MayTurnAway(Number along, Number depth, Bits there, bool isMark) {
  constexpr float Steepest = 16;
  const int32_t hiding = isMark ? 0 : OfLine;
  return ((there & hiding) == 0) & (along <= depth + Steepest * Slopes<Number, Bits>(there).GetStep());
}

}  // namespace SoftSlope
