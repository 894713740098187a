/*
 * Makes the setting controller available as a component. CreateInstance belongs to the extension
 * object and passes on the controller that GetSettingController supplies, while the three
 * functions at the end each wrap an object in the tie for one interface. The tie for the attribute
 * interface is spelled out here: it hands calls to the controller behind it and returns their
 * HRESULT unchanged.
 */
#include "settings/QORVizVisualizationSettingCtrlExt.h"

#include "settings/QORSettingControllerTies.h"
#include "settings/QORVizVisualizationSettingCtrl.h"

QORImplementClass(QORVizVisualizationSettingCtrlExt, QORBaseUnknown, QORMetaClass::CodeExtension,
                  "QORVizVisualizationSettingCtrl");

HRESULT QORVizVisualizationSettingCtrlExt::CreateInstance(void** out) {
  // The interface is fixed, so a caller that wants the attributes has to query for them
  // afterwards.
  return QORVizVisualizationSettingCtrl::GetSettingController(QORISysSettingController::ClassId(), out);
}

namespace {

class TIEQORIVizVisualizationSettingAttQORVizVisualizationSettingCtrl final
    : public QORTie<QORIVizVisualizationSettingAtt, QORVizVisualizationSettingCtrl> {
 public:
  using QORTie::QORTie;

  QORVisualizationAttributes(QORForwardSetting, QORForwardColorSetting);

  HRESULT GetTransparencyMode(bool& on) override { return Implementation()->GetTransparencyMode(on); }
  HRESULT SetTransparencyMode(bool on) override { return Implementation()->SetTransparencyMode(on); }
  HRESULT GetGraphicsAPI(bool& on) override { return Implementation()->GetGraphicsAPI(on); }
  HRESULT SetGraphicsAPI(bool on) override { return Implementation()->SetGraphicsAPI(on); }
  HRESULT GetBackFaceCullingMode(bool& on) override { return Implementation()->GetBackFaceCullingMode(on); }
  HRESULT SetBackFaceCullingMode(bool on) override { return Implementation()->SetBackFaceCullingMode(on); }
};

}  // namespace

// Takes the extension object, which implements CreateInstance. The two functions below take the
// controller itself, so the arguments can't be swapped.
QORBaseUnknown* CreateTIEQORICreateInstanceQORVizVisualizationSettingCtrlExt(QORBaseUnknown* component) {
  return QORCreateTie<TIEQORICreateInstance<QORVizVisualizationSettingCtrlExt>>(component);
}

QORBaseUnknown* CreateTIEQORISysSettingControllerQORVizVisualizationSettingCtrl(QORBaseUnknown* controller) {
  return QORCreateTie<TIEQORISysSettingController<QORVizVisualizationSettingCtrl>>(controller);
}

QORBaseUnknown* CreateTIEQORIVizVisualizationSettingAttQORVizVisualizationSettingCtrl(
    QORBaseUnknown* controller) {
  return QORCreateTie<TIEQORIVizVisualizationSettingAttQORVizVisualizationSettingCtrl>(controller);
}
