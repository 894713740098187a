#pragma once

#include "System/QOROMModule.h"

// Answers the component "QORVizVisualizationSettingCtrl", of which there is one object.
class QOR_EXPORT QORVizVisualizationSettingCtrlExt : public QORBaseUnknown {
  QORDeclareClass;

  HRESULT CreateInstance(void** out);
};

// The interfaces of the component, for the dictionary.
QOR_EXPORT QORBaseUnknown* CreateTIEQORICreateInstanceQORVizVisualizationSettingCtrlExt(QORBaseUnknown*);
QOR_EXPORT QORBaseUnknown* CreateTIEQORISysSettingControllerQORVizVisualizationSettingCtrl(QORBaseUnknown*);
QOR_EXPORT QORBaseUnknown* CreateTIEQORIVizVisualizationSettingAttQORVizVisualizationSettingCtrl(
    QORBaseUnknown*);
