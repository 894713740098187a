#pragma once

#include "System/QORSysTypes.h"

class QORSysSettingController;

// Where the value of a setting comes from and whether it may be changed; a repository fills it in.
// A controller binds its operations to it, so that a settings dialog can lock the setting through it.
class QOR_EXPORT QORSettingInfo {
 public:
  // 'O' when the setting is locked, 'V' when it is not.
  char GetLock() const { return _lock; }
  // Whether the value is the administrator's.
  int IsAdministered() const { return _administered; }
  // Whether the value was stored at all, by the user or the administrator.
  int IsExplicit() const { return _explicit; }
  // 0 for the user's value, 1 for the administrator's, 0xFFFF for none.
  uint16_t GetLevel() const { return _level; }
  int IsNeverSet() const { return _level == 0xFFFF && !_explicit && !_administered; }

  template <class C>
  void SetFunc(HRESULT (C::*getInfo)(QORSettingInfo*), HRESULT (C::*setLock)(bool), C* controller,
               const char* attribute) {
    _getInfo = static_cast<GetInfoMethod>(getInfo);
    _setLock = static_cast<SetLockMethod>(setLock);
    _controller = controller;
    _attribute = attribute;
  }
  // The name of the bound attribute, or null.
  const char* GetAttribute() const { return _attribute; }
  // Locks or unlocks the bound attribute and renews this information.
  HRESULT SetLock(bool lock);

 private:
  friend class QORSettingRepository;
  using GetInfoMethod = HRESULT (QORSysSettingController::*)(QORSettingInfo*);
  using SetLockMethod = HRESULT (QORSysSettingController::*)(bool);

  char _lock = 'V';
  int8_t _administered = 0;
  int8_t _explicit = 0;
  uint16_t _level = 0xFFFF;
  GetInfoMethod _getInfo = nullptr;
  SetLockMethod _setLock = nullptr;
  QORSysSettingController* _controller = nullptr;
  const char* _attribute = nullptr;
};
