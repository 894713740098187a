/*
 * Makes the one controller of the smart loading settings and offers it through interfaces.
 * CreateInstance of the extension leads to Get, so all who ask for an instance share one object.
 * The tie for the attributes only forwards calls, and the controller goes to its repository at
 * each read or write.
 */
#include "settings/QORVizSmartLoadingSettingCtrl.h"

#include <cstddef>
#include <new>

#include "System/QORReportsAfterLock.h"
#include "settings/QORSettingControllerTies.h"

QORImplementClass(QORVizSmartLoadingSettingCtrl, QORSysSettingController);
QORImplementClass(QORVizSmartLoadingSettingCtrlExt, QORBaseUnknown, QORMetaClass::CodeExtension,
                  "QORVizSmartLoadingSettingCtrl");

// Built in static bytes, the object has no destructor run at exit, so late callers still find it.
// The reports object outlives the initialisation of made: a sink that called Get during it would
// enter it again.
QORVizSmartLoadingSettingCtrl& QORVizSmartLoadingSettingCtrl::Get() {
  alignas(QORVizSmartLoadingSettingCtrl) static std::byte place[sizeof(QORVizSmartLoadingSettingCtrl)];
  const QORReportsAfterLock reports;  // of a damaged file: a sink may ask for settings
  static auto* const made = new (place) QORVizSmartLoadingSettingCtrl;
  return *made;
}

HRESULT QORVizSmartLoadingSettingCtrlExt::CreateInstance(void** out) {
  if (!out) return E_FAIL;
  return QORVizSmartLoadingSettingCtrl::Get().QueryInterface(QORISysSettingController::ClassId(), out);
}

namespace {

class TIEQORIVizSmartLoadingSettingAttQORVizSmartLoadingSettingCtrl final
    : public QORTie<QORIVizSmartLoadingSettingAtt, QORVizSmartLoadingSettingCtrl> {
 public:
  using QORTie::QORTie;
  QORSmartLoadingAttributes(QORForwardSetting);
};

}  // namespace

QORBaseUnknown* CreateTIEQORICreateInstanceQORVizSmartLoadingSettingCtrlExt(QORBaseUnknown* component) {
  return QORCreateTie<TIEQORICreateInstance<QORVizSmartLoadingSettingCtrlExt>>(component);
}

QORBaseUnknown* CreateTIEQORISysSettingControllerQORVizSmartLoadingSettingCtrl(QORBaseUnknown* controller) {
  return QORCreateTie<TIEQORISysSettingController<QORVizSmartLoadingSettingCtrl>>(controller);
}

QORBaseUnknown* CreateTIEQORIVizSmartLoadingSettingAttQORVizSmartLoadingSettingCtrl(
    QORBaseUnknown* controller) {
  return QORCreateTie<TIEQORIVizSmartLoadingSettingAttQORVizSmartLoadingSettingCtrl>(controller);
}
