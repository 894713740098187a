#pragma once

#include "materials/VisMaterialModelVersion.h"

class VisMaterial;

// Carries a KVPBR material into a later release of its model.
namespace VisMaterialConversion {

enum Result : int32_t {
  eLossless = 0,
  eLossy = 1,      // the first release's sheen, or its emission under a coat, is approximated
  eImpossible = 2  // other models, no later release, or textures that can't be combined
};

QOR_EXPORT Result IsConversionPossible(const VisMaterial& source,
                                       const VisMaterialModelVersion::TypeDesc& target);
// Answers as IsConversionPossible. What is impossible is tried only when the environment has the variable
// "VisMaterialConversion_ignoreRestrictions".
QOR_EXPORT Result VisMaterialConvert(const VisMaterial& source, VisMaterial& oMaterial);

}  // namespace VisMaterialConversion
