/*
 * Has the bound controller set the lock, then refill this object; unbound, it fails.
 */
#include "System/QORSettingInfo.h"

#include "System/QORSysSettingController.h"

HRESULT QORSettingInfo::SetLock(bool lock) {
  if (!_controller) return E_FAIL;
  const HRESULT result = (_controller->*_setLock)(lock);
  return SUCCEEDED(result) ? (_controller->*_getInfo)(this) : result;
}
