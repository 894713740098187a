#pragma once

#include "System/QOROMModule.h"
#include "System/QORSysSettingController.h"
#include "settings/QORIVizSmartLoadingSettingAtt.h"

#define QORDefineSetting(Type, Name)     \
  HRESULT Get##Name(Type& value) const { \
    return Read(#Name, value);           \
  }                                      \
  HRESULT Set##Name(Type value) {        \
    return Write(#Name, value);          \
  }                                      \
  QORDefineSettingInfo(QORVizSmartLoadingSettingCtrl, Name, #Name)

// The settings of smart loading, straight from the repository "SmartLoading"; see
// QORIVizSmartLoadingSettingAtt.
class QOR_EXPORT QORVizSmartLoadingSettingCtrl final : public QORSysSettingController {
  QORDeclareClass;

  // The only object; made at the first call and never destroyed.
  static QORVizSmartLoadingSettingCtrl& Get();

  QORSmartLoadingAttributes(QORDefineSetting);

 private:
  QORVizSmartLoadingSettingCtrl() : QORSysSettingController("SmartLoading") {}

  // Both kinds of value are stored as numbers.
  template <class T>
  HRESULT Read(const char* key, T& value) const {
    uint32_t number = 0;
    const bool isStored = ReadAttr(key, &number) == 1;
    value = static_cast<T>(number);
    return isStored ? S_OK : E_FAIL;
  }
  HRESULT Write(const char* key, uint32_t number) { return WriteAttr(key, &number) == 1 ? S_OK : E_FAIL; }
};

#undef QORDefineSetting

// Answers the component "QORVizSmartLoadingSettingCtrl".
class QOR_EXPORT QORVizSmartLoadingSettingCtrlExt : public QORBaseUnknown {
  QORDeclareClass;

  HRESULT CreateInstance(void** out);
};

// The interfaces of the component, for the dictionary.
QOR_EXPORT QORBaseUnknown* CreateTIEQORICreateInstanceQORVizSmartLoadingSettingCtrlExt(QORBaseUnknown*);
QOR_EXPORT QORBaseUnknown* CreateTIEQORISysSettingControllerQORVizSmartLoadingSettingCtrl(QORBaseUnknown*);
QOR_EXPORT QORBaseUnknown* CreateTIEQORIVizSmartLoadingSettingAttQORVizSmartLoadingSettingCtrl(
    QORBaseUnknown*);
