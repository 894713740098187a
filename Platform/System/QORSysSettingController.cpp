#include "System/QORSysSettingController.h"

#include <algorithm>
#include <vector>

#include "System/QORFatalError.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"

QORImplementClass(QORSysSettingController, QOREventSubscriber);

QORSysSettingController::QORSysSettingController(const char* repositoryName)
    : _repository(QORSettingRepository::GetRepository(repositoryName)) {
  QORAssertFatal(_repository);
}

HRESULT QORSysSettingController::Commit(int) {
  return _repository->Commit();
}

HRESULT QORSysSettingController::Rollback() {
  return _repository->Rollback(false);
}

HRESULT QORSysSettingController::ResetToAdminValues(const char* const* attributes, int count) {
  if (!attributes) return _repository->Reset(nullptr, 0, false);
  std::vector<const char*> keys;
  for (int i = 0; i < count; ++i) keys.push_back(QORSysParamMap::FindKey(_maps, attributes[i]));
  return keys.empty() ? S_OK : _repository->Reset(keys.data(), count, false);
}

HRESULT QORSysSettingController::SaveRepository(const char* where) {
  return _repository->SaveRepository(where);
}

HRESULT QORSysSettingController::Initialize() {
  return S_OK;
}

HRESULT QORSysSettingController::Dump() {
  return _repository->Dump();
}

template <class T>
int QORSysSettingController::ReadAttr(const char* key, T* values, int count) const {
  return _repository->ReadSetting(key, values, count);
}

template <class T>
int QORSysSettingController::WriteAttr(const char* key, const T* values, int count) {
  return std::max(_repository->Write(key, values, count, false), 0);
}

template QOR_EXPORT int QORSysSettingController::ReadAttr(const char*, int*, int) const;
template QOR_EXPORT int QORSysSettingController::ReadAttr(const char*, unsigned int*, int) const;
template QOR_EXPORT int QORSysSettingController::ReadAttr(const char*, float*, int) const;
template QOR_EXPORT int QORSysSettingController::ReadAttr(const char*, char*, int) const;
template QOR_EXPORT int QORSysSettingController::ReadAttr(const char*, QORString*, int) const;
template QOR_EXPORT int QORSysSettingController::ReadAttr(const char*, QORUnicodeString*, int) const;
template QOR_EXPORT int QORSysSettingController::WriteAttr(const char*, const int*, int);
template QOR_EXPORT int QORSysSettingController::WriteAttr(const char*, const unsigned int*, int);
template QOR_EXPORT int QORSysSettingController::WriteAttr(const char*, const float*, int);
template QOR_EXPORT int QORSysSettingController::WriteAttr(const char*, const char*, int);
template QOR_EXPORT int QORSysSettingController::WriteAttr(const char*, const QORString*, int);
template QOR_EXPORT int QORSysSettingController::WriteAttr(const char*, const QORUnicodeString*, int);

HRESULT QORSysSettingController::GetInfo(const char* key, QORSettingInfo* info, int) const {
  return _repository->GetInfo(key, info);
}

HRESULT QORSysSettingController::Lock(const char* key) {
  return _repository->Lock(key);
}

HRESULT QORSysSettingController::Unlock(const char* key) {
  return _repository->Unlock(key);
}
