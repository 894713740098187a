#pragma once

#include <array>
#include <span>

#include "Math/QORMathConstant.h"
#include "materials/VisMaterialModelVersion.h"
#include "materials/VisMaterialParameter.h"

// The parameters of a kind of material model, as constant data from which l_VisMaterialModel builds a letter.
struct VisMaterialKind {
  enum Flags : uint8_t { Plain = 0, Gamma = 1, MAD = 2 };
  using Values = std::array<float, 6>;
  static constexpr float Infinite = static_cast<float>(QORMathInfinite);

  struct Parameter {
    const char* name;
    VisMaterialParameter::Type type;
    int elementCount = 1;
    int flags = Plain;
    Values initial = {};  // of a new material
    float min = 0, max = 1;
    // The releases that have it.
    VisMaterialModelVersion::Release first = VisMaterialModelVersion::e17x;
    VisMaterialModelVersion::Release last = VisMaterialModelVersion::e22x;
  };

  // They follow the common parameters, in an order that stored materials rely on.
  std::span<const Parameter> parameters = {};
  // The names of those that hold the base colour, its texture and the transparency.
  const char* color = "";
  const char* colorTexture = "";
  const char* transparency = "";
};
