#pragma once

#include "System/QORSettingRepository.h"
#include "System/QORSysParamMap.h"

// Base of the controllers, which give the settings of one repository typed and named operations and cache
// their values. A derived class reads its cache in Initialize.
class QOR_EXPORT QORSysSettingController : public QOREventSubscriber {
  QORDeclareClass;

  explicit QORSysSettingController(const char* repositoryName);

  virtual HRESULT Commit(int = 0);
  virtual HRESULT Rollback();
  // Takes the names of attributes; null and 0 reset all.
  virtual HRESULT ResetToAdminValues(const char* const* attributes, int count);
  virtual HRESULT SaveRepository(const char* = nullptr);
  virtual HRESULT Initialize();
  // Writes the settings to the standard error stream.
  virtual HRESULT Dump();

  // As those of the repository, but writing answers 0 on failure and sends no update: the controller knows.
  template <class T>
  int ReadAttr(const char* key, T* values, int count = 1) const;
  template <class T>
  int WriteAttr(const char* key, const T* values, int count = 1);

  HRESULT GetInfo(const char* key, QORSettingInfo* info, int = 0) const;
  HRESULT Lock(const char* key);
  HRESULT Unlock(const char* key);

  // The first of the maps that lead from attributes to keys.
  void SetParamMaps(const QORSysParamMap* chain) { _maps = chain; }

 private:
  QORSettingRepository* const _repository;
  const QORSysParamMap* _maps = nullptr;
};
