#pragma once

#include "materials/VisMaterialModelVersion.h"

class VisMaterialModel;

// Makes each material model at the first request, of whichever thread, and keeps it as long as the process.
class VisMaterialModelPool {
 public:
  // Null when there is no such model.
  static const VisMaterialModel* GetModel(const VisMaterialModelVersion::TypeDesc& desc);
  // One for each effect file.
  static const VisMaterialModel* GetShaderModel(const QORUnicodeString& effect);
};
