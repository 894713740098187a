#pragma once

#include <cstdint>

#include "ambiance/QORVisColor.h"

// One look for all reps without a material of their own; see VisViewModeServices.
struct VisAppearance {
  enum Type : int32_t {
    // In the colours of the reps.
    Basic = 0,
    Varnished = 1,
    Translucent = 2,
    // In colours of their own.
    Clay = 3,
    Plaster = 4,
    GlossyGrey = 5,
    CastAluminum = 6,
    MachinedAluminum = 7,
    CastSteel = 8,
    BrushedSteel = 9,
    MachinedStainlessSteel = 10,
    Copper = 11,
    Brass = 12,
    // As the other members say.
    CustomPlastic = 13,
    CustomMetal = 14,
    // The shader for automated tests.
    QAAutomation = 15
  };

  bool operator==(const VisAppearance&) const = default;

  Type type = Basic;
  float shininess = 0.5f;
  QORVisColorf color{1, 1, 1, 1};
  float opacity = 1;
  bool useObjectColor = false;
  QORVisColorf trianglesColor{0, 0, 0, 1};
  float trianglesOpacity = 0.5f;
};
