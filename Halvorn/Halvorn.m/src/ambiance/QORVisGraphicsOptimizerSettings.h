#pragma once

#include "System/QORSysTypes.h"

// When the machine can afford ambient occlusion: never, while the view stands still, always.
enum QORVisSSAOQuality : int { QORVisSSAONone = 0, QORVisSSAOStatic = 1, QORVisSSAOFull = 2 };

// What the graphics hardware may do, as the preferences of the graphics optimizer tell. Under the newer
// quality management they don't count. Each answer is read once, until InvalidateSettings.
class QOR_EXPORT QORVisGraphicsOptimizerSettings {
 public:
  QORVisGraphicsOptimizerSettings() = delete;

  static HRESULT IsAAAllowed(unsigned char& allowed);
  static HRESULT GetSSAOQuality(QORVisSSAOQuality& quality);
  static HRESULT InvalidateSettings();
};
