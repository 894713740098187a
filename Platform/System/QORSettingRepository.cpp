/*
 * Answers reads from the user's values first and the administrator's second, and puts writes into
 * the user's store alone. One mutex guards both stores. A change remembers the key's former entry
 * until Commit forgets it or Rollback puts it back; the file is written only by SaveRepository.
 * Updates are asked for with a flag under the mutex and sent by SendUpdate after its release, so
 * that receivers may use the repository.
 */
#include "System/QORSettingRepository.h"

#include <cstdio>
#include <utility>

#include "System/QORCallbackManager.h"
#include "System/QORSettingStore.h"
#include "System/QORSysPreferenceRepository.h"

QORImplementClass(QORSysSettingRepository, QOREventSubscriber);
QORImplementClass(QORSettingRepository, QORSysSettingRepository);
QORImplementEvent(QORSysSettingRepository, QORSysSettingRepository_Updated);

namespace {

QORRepositoryTable<QORSettingRepository>& Repositories() {
  static auto& repositories = *new QORRepositoryTable<QORSettingRepository>;
  return repositories;
}

bool IsInteger(std::string_view type) {
  return type == "int" || type == "unsigned int";
}

}  // namespace

// Its methods take no lock: the caller holds the mutex, also for as long as it uses a pointer they
// return, since that points into a store's map.
struct QORSettingRepository::Data {
  explicit Data(const std::string& name) : user(name + ".set"), administrator(name + ".set") {}

  bool IsLocked(std::string_view key) const { return IsLockedIn(user, key) || IsAdministratorLocked(key); }

  bool IsAdministratorLocked(std::string_view key) const { return IsLockedIn(administrator, key); }

  // Follows the covering keys upward within one store until an entry is locked or no further key
  // is named. The chain must therefore end in an empty string.
  bool IsLockedIn(const QORSettingStore& store, std::string_view key) const {
    const QORSettingEntry* const entry = store.Find(key);
    if (entry && entry->locked) return true;
    const std::string above = getLockAbove ? getLockAbove(key) : std::string();
    return !above.empty() && IsLockedIn(store, above);
  }

  // Under an administrator's lock the user's values are ignored but not deleted, so they count
  // again once a reload finds the lock gone.
  const QORSettingValues* UserValues(std::string_view key) const {
    const QORSettingEntry* const entry = IsAdministratorLocked(key) ? nullptr : user.Find(key);
    return entry && entry->values ? &*entry->values : nullptr;
  }

  const QORSettingValues* Values(std::string_view key) const {
    if (const QORSettingValues* const values = UserValues(key)) return values;
    const QORSettingEntry* const entry = administrator.Find(key);
    return entry && entry->values ? &*entry->values : nullptr;
  }

  // Copies the former entry before the replacement, which overwrites or erases what `present`
  // points to. Only the first former entry since the commit is kept: with 1 committed, then 2 and
  // 3 written, Rollback returns to 1.
  bool Change(const std::string& key, QORSettingEntry entry) {
    const QORSettingEntry* const present = user.Find(key);
    QORSettingEntry former = present ? *present : QORSettingEntry();
    if (!user.Replace(key, std::move(entry))) return false;
    committed.try_emplace(key, std::move(former));
    return true;
  }

  // Keeps the user's lock; without one the entry becomes empty and the store removes it. False
  // when there were no values to drop.
  bool DropValues(const std::string& key) {
    const QORSettingEntry* const present = user.Find(key);
    return present && Change(key, {std::nullopt, present->locked});
  }

  mutable std::mutex mutex;
  std::string (*getLockAbove)(std::string_view key) = nullptr;
  QORSettingStore user;
  QORSettingStore administrator;
  QORSettingMap committed;  // of the keys that changed since the last commit
  bool announce = false;    // whether the next commit sends an update
};

QORSysSettingRepository* QORSysSettingRepository::GetRepository(const char* name, int) {
  return QORSettingRepository::GetRepository(name);
}

QORSettingRepository* QORSettingRepository::GetRepository(const char* name, int, int,
                                                          QORSysSettingController*) {
  return Repositories().Get(name, [](const char* newName) { return new QORSettingRepository(newName); });
}

QORSettingRepository::QORSettingRepository(const char* name) : _data(std::make_unique<Data>(name)) {
  Reload();
  _data->announce = false;
}

QORSettingRepository::~QORSettingRepository() = default;

// Drops uncommitted and unsaved changes along with the old entries. The update is only marked as
// due here; sending it is left to the caller.
void QORSettingRepository::Reload() {
  const QORSettingDirectories directories = QORGetSettingDirectories();
  const QORReportingLock lock(_data->mutex);
  _data->user.Load(directories.user);
  _data->administrator.Load(directories.administrator);
  _data->committed.clear();
  _data->announce = true;
}

int QORSettingRepository::IsPresent(const char* key, const char* type) const {
  if (!key || !type) return 0;
  const std::lock_guard lock(_data->mutex);
  const QORSettingValues* const values = _data->Values(key);
  if (!values) return 0;
  const std::string_view stored = QORSettingTypeName(*values);
  return stored == type || (IsInteger(stored) && IsInteger(type)) ? QORSettingCount(*values) : 0;
}

template <class T>
int QORSettingRepository::ReadSetting(const char* key, T* values, int count) const {
  if (!key || !values) return 0;
  const std::lock_guard lock(_data->mutex);
  const QORSettingValues* const stored = _data->Values(key);
  if (!stored) return 0;
  if (const auto* const same = std::get_if<std::vector<T>>(stored))
    return QORCopySettings(*same, values, count);
  if constexpr (std::is_same_v<T, int> || std::is_same_v<T, unsigned int>) {
    using Other = std::conditional_t<std::is_same_v<T, int>, unsigned int, int>;
    // Converts value by value: a stored int of -1 is read as 4294967295.
    if (const auto* const other = std::get_if<std::vector<Other>>(stored)) {
      return QORCopySettings(*other, values, count);
    }
  }
  return 0;
}

template <class T>
int QORSettingRepository::WriteSetting(const char* key, const T* values, int count, int) {
  return Write(key, values, count, true);
}

// Refuses under the administrator's lock only; the user's own lock doesn't stop a write and is
// carried over into the new entry. Writing what is there already answers `count` too, but leaves
// nothing to commit or announce.
template <class T>
int QORSettingRepository::Write(const char* key, const T* values, int count, bool announce) {
  if (!key || !*key || !values || count <= 0) return -1;
  const std::lock_guard lock(_data->mutex);
  if (_data->IsAdministratorLocked(key)) return -1;
  const QORSettingEntry* const present = _data->user.Find(key);
  const bool changed =
      _data->Change(key, {std::vector<T>(values, values + count), present && present->locked});
  // Adds to the flag, so a silent write doesn't cancel an update that an earlier one asked for.
  _data->announce |= changed && announce;
  return count;
}

template QOR_EXPORT int QORSettingRepository::ReadSetting(const char*, int*, int) const;
template QOR_EXPORT int QORSettingRepository::ReadSetting(const char*, unsigned int*, int) const;
template QOR_EXPORT int QORSettingRepository::ReadSetting(const char*, float*, int) const;
template QOR_EXPORT int QORSettingRepository::ReadSetting(const char*, char*, int) const;
template QOR_EXPORT int QORSettingRepository::ReadSetting(const char*, QORString*, int) const;
template QOR_EXPORT int QORSettingRepository::ReadSetting(const char*, QORUnicodeString*, int) const;
template QOR_EXPORT int QORSettingRepository::WriteSetting(const char*, const int*, int, int);
template QOR_EXPORT int QORSettingRepository::WriteSetting(const char*, const unsigned int*, int, int);
template QOR_EXPORT int QORSettingRepository::WriteSetting(const char*, const float*, int, int);
template QOR_EXPORT int QORSettingRepository::WriteSetting(const char*, const char*, int, int);
template QOR_EXPORT int QORSettingRepository::WriteSetting(const char*, const QORString*, int, int);
template QOR_EXPORT int QORSettingRepository::WriteSetting(const char*, const QORUnicodeString*, int, int);

// A value of the user gives level 0, one only in the administrator's file gives 1. When the
// administrator's lock hides a user's value and the administrator has none, the key counts as
// absent, with level 0xFFFF.
HRESULT QORSettingRepository::GetInfo(const char* key, QORSettingInfo* info, int) const {
  if (!key || !info) return E_INVALIDARG;
  const std::lock_guard lock(_data->mutex);
  const bool present = _data->Values(key);
  info->_lock = _data->IsLocked(key) ? 'O' : 'V';
  info->_administered = present && !_data->UserValues(key);
  info->_explicit = present;
  info->_level = present ? static_cast<uint16_t>(info->_administered) : 0xFFFF;
  return S_OK;
}

int32_t QORSettingRepository::GetLock(const char* key, char& lock) const {
  QORSettingInfo info;
  const HRESULT result = GetInfo(key, &info);
  if (SUCCEEDED(result)) lock = info.GetLock();
  return result;
}

int32_t QORSettingRepository::Lock(const char* key) {
  return SetLock(key, true);
}

int32_t QORSettingRepository::Unlock(const char* key) {
  return SetLock(key, false);
}

void QORSettingRepository::SetCoveringLocks(std::string (*getLockAbove)(std::string_view key)) {
  const std::lock_guard guard(_data->mutex);
  _data->getLockAbove = getLockAbove;
}

// Under an administrator's lock, locking has nothing left to do and succeeds, while unlocking
// fails. Otherwise the lock is changed as a value is, so Rollback takes it back too, but no update
// is asked for.
int32_t QORSettingRepository::SetLock(const char* key, bool lock) {
  if (!key || !*key) return E_INVALIDARG;
  const std::lock_guard guard(_data->mutex);
  if (_data->IsAdministratorLocked(key)) return lock ? S_OK : E_FAIL;
  const QORSettingEntry* const present = _data->user.Find(key);
  _data->Change(key, {present ? present->values : std::nullopt, lock});
  return S_OK;
}

int32_t QORSettingRepository::Commit(int) {
  {
    const std::lock_guard lock(_data->mutex);
    _data->committed.clear();
  }
  SendUpdate();
  return S_OK;
}

int32_t QORSettingRepository::Rollback() {
  return Rollback(true);
}

int32_t QORSettingRepository::Rollback(bool announce) {
  {
    const std::lock_guard lock(_data->mutex);
    // Must come before the exchange below, which empties the map.
    _data->announce |= announce && !_data->committed.empty();
    // Goes to the store directly, since Change would record the restored entries as new changes. A
    // key that was absent has an empty former entry, which removes it again.
    for (auto& [key, entry] : std::exchange(_data->committed, {})) _data->user.Replace(key, std::move(entry));
  }
  SendUpdate();
  return S_OK;
}

int32_t QORSettingRepository::SaveRepository(const char* where) {
  if (where) return E_INVALIDARG;
  Commit();
  const QORReportingLock lock(_data->mutex);
  _data->committed.clear();  // of what the receivers of the update wrote
  return _data->user.Save() ? S_OK : E_FAIL;
}

int32_t QORSettingRepository::ResetToAdminValues() {
  return Reset(nullptr, 0, true);
}

int32_t QORSettingRepository::ResetToAdminValues(const char* const* keys, int count) {
  return keys ? Reset(keys, count, true) : E_INVALIDARG;
}

// Null `keys` means all keys of the user. The values are dropped but not committed, so Rollback
// can bring them back, although an update that was asked for goes out at once.
int32_t QORSettingRepository::Reset(const char* const* keys, int count, bool announce) {
  {
    const std::lock_guard lock(_data->mutex);
    std::vector<std::string> dropped;
    for (int i = 0; i < count; ++i) dropped.push_back(keys[i]);
    if (!keys) {
      // Collects the keys first, since dropping values can erase entries from the map this loop
      // walks through.
      for (const auto& [key, entry] : _data->user.GetEntries()) dropped.push_back(key);
    }
    for (const std::string& key : dropped) {
      if (_data->DropValues(key)) _data->announce |= announce;
    }
  }
  SendUpdate();
  return S_OK;
}

HRESULT QORSettingRepository::Dump() const {
  const std::lock_guard lock(_data->mutex);
  std::fputs(QORSettingStore::Format(_data->administrator.GetEntries()).c_str(), stderr);
  std::fputs(QORSettingStore::Format(_data->user.GetEntries()).c_str(), stderr);
  return S_OK;
}

// Clears the flag under the mutex, so of several threads that arrive together one sends the
// update. Without a callback manager the update is dropped.
void QORSettingRepository::SendUpdate() {
  {
    const std::lock_guard lock(_data->mutex);
    if (!std::exchange(_data->announce, false)) return;
  }
  QORCallbackManager* const manager = GetExistingCallbackManager();
  if (manager) manager->DispatchCallbacks(QORSysSettingRepository_Updated(), nullptr, this);
}

void QORSetSettingRoot(const char* directory, const char* administrator) {
  QORSetSettingDirectories({directory ? directory : "", administrator ? administrator : ""});
  for (QORSysPreferenceRepository* const repository : QORSysPreferenceRepository::GetAll()) {
    repository->Reload();
  }
  const std::vector<QORSettingRepository*> repositories = Repositories().GetAll();
  // These repositories are all reloaded before the first update goes out, so a receiver that reads
  // another one doesn't get values from the former directories.
  for (QORSettingRepository* const repository : repositories) repository->Reload();
  for (QORSettingRepository* const repository : repositories) repository->SendUpdate();
}
