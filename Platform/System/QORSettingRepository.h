#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "System/QOREventSubscriber.h"
#include "System/QORSettingInfo.h"

class QORSysSettingController;

// The part of a setting repository that tells others about changes.
class QOR_EXPORT QORSysSettingRepository : public QOREventSubscriber {
  QORDeclareClass;

  // There is one object a name, for the life of the process. Null for a name that can't name a file.
  static QORSysSettingRepository* GetRepository(const char* name, int = 0);

  // Sent after values changed behind the back of the controllers: by WriteSetting, once the change is
  // committed, or because the repository went back to other values.
  static const char* QORSysSettingRepository_Updated();
};

// The user's settings on one subject, and below them those of the administrator, who may lock some.
// Values are arrays of one type under a key. T is int, unsigned int, float, char, QORString or
// QORUnicodeString; int and unsigned int are read for one another, other types count as absent.
// Writes are seen at once, kept by Commit, and stored by SaveRepository. All operations may be called from
// any thread; those that answer a status are negative on failure.
class QOR_EXPORT QORSettingRepository : public QORSysSettingRepository {
  QORDeclareClass;

  static QORSettingRepository* GetRepository(const char* name, int = 0, int accessType = 1,
                                             QORSysSettingController* = nullptr);
  ~QORSettingRepository() override;

  // The number of values that are stored under the key; 0 when there are none of this type.
  int IsPresent(const char* key, const char* type) const;
  // Reads up to `count` values and answers how many; the others stay as they are.
  template <class T>
  int ReadSetting(const char* key, T* values, int count = 1) const;
  // Replaces the key's values and answers their number, or -1.
  template <class T>
  int WriteSetting(const char* key, const T* values, int count = 1, int = 0);

  // Succeeds for every key, absent ones too.
  HRESULT GetInfo(const char* key, QORSettingInfo* info, int = 0) const;
  // 'O' when the key is locked, 'V' when it is not.
  int32_t GetLock(const char* key, char& lock) const;
  int32_t Lock(const char* key);
  int32_t Unlock(const char* key);
  // Values may also stand under the lock of another key, which this function tells, or else an empty string.
  // That one may stand under a further one.
  void SetCoveringLocks(std::string (*getLockAbove)(std::string_view key));

  int32_t Commit(int = 0);
  // Goes back to the last commit.
  int32_t Rollback();
  // Commits and stores.
  int32_t SaveRepository(const char* = nullptr);
  // Drop the user's values, of all keys or of those given.
  int32_t ResetToAdminValues();
  int32_t ResetToAdminValues(const char* const* keys, int count);

 private:
  friend class QORSysSettingController;
  friend void QORSetSettingRoot(const char* directory, const char* administrator);
  struct Data;

  explicit QORSettingRepository(const char* name);

  // The controllers' forms know of their own changes: `announce` is for those of others.
  template <class T>
  int Write(const char* key, const T* values, int count, bool announce);
  int32_t Rollback(bool announce);
  int32_t Reset(const char* const* keys, int count, bool announce);
  int32_t SetLock(const char* key, bool lock);
  HRESULT Dump() const;
  void Reload();
  void SendUpdate();

  const std::unique_ptr<Data> _data;
};

// Has all repositories keep their files in this directory and read them again; with an empty one they live in
// memory only. The administrator's files are read from the second directory.
// By default these are the first directory of QORUserSettingPath, or the user's configuration directory, and
// /etc/halvorn.
QOR_EXPORT void QORSetSettingRoot(const char* directory, const char* administrator = "");
