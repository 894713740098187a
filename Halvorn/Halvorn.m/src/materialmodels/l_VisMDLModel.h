/*
 * Hands the base an empty, static kind, which exists before the base constructor runs and brings
 * no table of its own.
 */
#pragma once

#include "materials/l_VisMaterialModel.h"

// "MDL.Generic@21x": only the common parameters.
class l_VisMDLModel : public l_VisMaterialModel {
 public:
  l_VisMDLModel()
      : l_VisMaterialModel({VisMaterialModelVersion::eMDLGeneric, VisMaterialModelVersion::e21x}, Kind) {}

 private:
  static constexpr VisMaterialKind Kind = {};
};
