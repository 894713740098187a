#pragma once

#include "drawing/QORGraphicsDriver.h"

class QORShaderManager {
 public:
  // An empty effect of the graphics driver, for the caller to delete; null without one.
  static QORIShader* CreateShader() { return CreateKVFX0Effect(); }
};
