#pragma once

#include "System/QORExport.h"

class QORIShader;

class QOR_EXPORT QORShaderManager {
 public:
  // An empty effect of the graphics driver, for the caller to delete; null without one.
  static QORIShader* CreateShader();
};
