#pragma once

#include <cmath>

#include "SoftLanes.h"

// The light of a view that has no other one. It stands above and to the left of the eye, as one at the eye
// would light the three sides of a box alike in an isometric view. What is seen face-on gets all of it, and
// shows its own colour; what is seen edge-on gets none. A normal and its opposite get as much, so nobody
// needs to know which side of a face is seen.
struct SoftHeadlight {
  // How far a normal leans towards the light, by its components to the right and up.
  template <class Number>
  static Number GetLean(Number x, Number y) {
    return x * Number{-0.65} + y * Number{1.3};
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

 private:
  // The bias lies between -0.75 and 0.75.
  static float GetGain(float cosine, float bias) { return (1 + bias) / (1 + bias * (2 * cosine - 1)); }
};
