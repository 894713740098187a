#pragma once

#include "materials/VisMaterialModelVersion.h"

class VisJSONValue;
class VisMaterialModel;

// Makes each material model at the first request, of whichever thread, and keeps it as long as the process.
class VisMaterialModelPool {
 public:
  // Null when there is no such model.
  static const VisMaterialModel* GetModel(const VisMaterialModelVersion::TypeDesc& desc);
  // One for each effect file.
  static const VisMaterialModel* GetShaderModel(const QORUnicodeString& effect);
  // The same for a material of a file. Where the driver makes no effects, or can't read this one, it is the
  // model that the document tells of, so that nothing of the material is lost when it is written again.
  static const VisMaterialModel* GetShaderModel(const QORUnicodeString& effect, const VisJSONValue& document);
};
