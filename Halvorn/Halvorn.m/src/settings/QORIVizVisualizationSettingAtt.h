#pragma once

#include "System/QORBaseUnknown.h"
#include "settings/QORSettingOperations.h"
#include "settings/QORVisualizationAttributes.h"

// One of several modes, by its number.
enum class QORVizSettingMode : uint32_t {};

// The visualization settings as the component "QORVizVisualizationSettingCtrl" offers them. Writing fails
// when the value is out of range or the administrator locked the setting.
class QOR_EXPORT QORIVizVisualizationSettingAtt : public QORBaseUnknown {
  QORDeclareClass;

  QORVisualizationAttributes(QORDeclareSetting, QORDeclareColorSetting);

  // Three modes can be switched on and off without a word about which.
  virtual HRESULT GetTransparencyMode(bool& on) = 0;
  virtual HRESULT SetTransparencyMode(bool on) = 0;
  virtual HRESULT GetGraphicsAPI(bool& on) = 0;
  virtual HRESULT SetGraphicsAPI(bool on) = 0;
  virtual HRESULT GetBackFaceCullingMode(bool& on) = 0;
  virtual HRESULT SetBackFaceCullingMode(bool on) = 0;
};
