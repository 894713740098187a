#pragma once

#include "System/QORBaseUnknown.h"

class QORUnicodeString;

// A host's automation of a setting controller. Where the controller's component has this interface, the
// library goes through it.
class QOR_EXPORT QORIASettingController : public QORBaseUnknown {
  QORDeclareClass;

  virtual HRESULT Commit() = 0;
  virtual HRESULT Rollback() = 0;
  virtual HRESULT ResetToAdminValues() = 0;
  virtual HRESULT ResetToAdminValuesByName(const QORUnicodeString* attributes, int count) = 0;
  virtual HRESULT SaveRepository() = 0;
};

QOR_EXPORT extern const IID IID_QORIASettingController;
