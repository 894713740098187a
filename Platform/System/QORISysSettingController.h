#pragma once

#include "System/QORBaseUnknown.h"

// What every setting controller offers besides its attributes; see QORSysSettingController.
class QOR_EXPORT QORISysSettingController : public QORBaseUnknown {
  QORDeclareClass;

  virtual HRESULT Commit(int = 0) = 0;
  // Takes the names of attributes; null and 0 reset all.
  virtual HRESULT ResetToAdminValues(const char* const* attributes, int count) = 0;
  virtual HRESULT Rollback() = 0;
  virtual HRESULT SaveRepository(const char* = nullptr) = 0;
};
