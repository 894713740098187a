#pragma once

#include <algorithm>
#include <cmath>

#include "SoftLanes.h"

// The light of a view that has no other one. It stands above and to the left of the eye, as one at the eye
// would light the three sides of a box alike in an isometric view. What is seen face-on gets all of it, and
// shows its own colour; what is seen edge-on gets none. A normal and its opposite get as much, so nobody
// needs to know which side of a face is seen.
struct SoftHeadlight {
  // How far a normal leans towards the light, by its components to the right and up. With more, round parts
  // would get brighter again towards their dark rim.
  template <class Number>
  static Number GetLean(Number x, Number y) {
    return x * Number{-0.75} + y * Number{1.5};
  }
  // From 0 to 1, by this and the component towards the eye of a normal of length 1.
  static float GetBrightness(float toEye, float lean) {
    const float cosine = std::abs(toEye);
    return cosine * GetGain(cosine, toEye * lean);
  }
  static float GetBrightness(SoftLanes::Floats normal) {
    return GetBrightness(normal[2], GetLean(normal[0], normal[1]));
  }
  // The same as a multiple of what a light at the eye would give.
  static float GetGain(SoftLanes::Floats normal) {
    return GetGain(std::abs(normal[2]), normal[2] * GetLean(normal[0], normal[1]));
  }

  // Where glossy surfaces mirror a far light: one at the eye would cover all that is seen face-on, and so
  // gives way as it comes near.
  static SoftLanes::Floats GetMirrored(SoftLanes::Floats direction) {
    constexpr float Near = 0.9f, AtEye = 0.99f;
    const float share = std::min((direction[2] - Near) / (AtEye - Near), 1.0f);
    return share > 0 ? SoftLanes::Normalize(direction + (Beside - direction) * share) : direction;
  }
  // Of the angle between a normal, or its opposite, and the one that mirrors this light to the eye.
  static float GetMirrorCosine(SoftLanes::Floats normal) {
    const float cosine = SoftLanes::Dot(normal, Halfway);
    return std::max(normal[2] < 0 ? -cosine : cosine, 0.0f);
  }

 private:
  // Where a light at the eye is mirrored, and the normal half the way to there.
  static constexpr SoftLanes::Floats Beside = {-0.249f, 0.498f, 0.831f, 0},
                                     Halfway = {-0.13f, 0.26f, 0.957f, 0};

  // The bias lies between -0.84 and 0.84.
  static float GetGain(float cosine, float bias) { return (1 + bias) / (1 + bias * (2 * cosine - 1)); }
};
