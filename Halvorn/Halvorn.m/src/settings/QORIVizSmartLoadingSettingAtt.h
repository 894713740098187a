#pragma once

#include "System/QORBaseUnknown.h"
#include "settings/QORSettingOperations.h"

// Loading only what is needed, unloading it again from a number of megabytes on, and how exact voxels are.
#define QORSmartLoadingAttributes(Value)                                                                  \
  Value(bool, SelectiveLoading) Value(bool, Unload) Value(uint32_t, UnloadMB) Value(bool, VoxelsAccuracy) \
      Value(uint32_t, VoxelsAccuracyPercent)

// The settings of smart loading, as the component "QORVizSmartLoadingSettingCtrl" offers them. There are no
// defaults: reading fails, with false or 0, until a value is stored.
class QOR_EXPORT QORIVizSmartLoadingSettingAtt : public QORBaseUnknown {
  QORDeclareClass;

  QORSmartLoadingAttributes(QORDeclareSetting);
};
