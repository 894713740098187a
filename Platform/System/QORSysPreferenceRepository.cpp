#include "System/QORSysPreferenceRepository.h"

#include <cstring>

#include "System/QORSettingStore.h"

namespace {

constexpr size_t kLongestKey = 1023;

QORRepositoryTable<QORSysPreferenceRepository>& Repositories() {
  static auto& repositories = *new QORRepositoryTable<QORSysPreferenceRepository>;
  return repositories;
}

}  // namespace

struct QORSysPreferenceRepository::Data {
  explicit Data(const std::string& name) : store(name + ".pref") {}

  const QORSettingValues* Find(const char* key) const {
    const QORSettingEntry* const entry = key ? store.Find(key) : nullptr;
    return entry && entry->values ? &*entry->values : nullptr;
  }

  std::mutex exclusive;  // comes first
  mutable std::mutex mutex;
  QORSettingStore store;
  std::string walked;  // the key that NextAttribute gave last
};

QORSysPreferenceRepository* QORSysPreferenceRepository::GetPreferenceRepository(const char* name) {
  return Repositories().Get(name,
                            [](const char* newName) { return new QORSysPreferenceRepository(newName); });
}

std::vector<QORSysPreferenceRepository*> QORSysPreferenceRepository::GetAll() {
  return Repositories().GetAll();
}

QORSysPreferenceRepository::QORSysPreferenceRepository(const char* name)
    : _data(std::make_unique<Data>(name)) {
  Reload();
}

QORSysPreferenceRepository::~QORSysPreferenceRepository() = default;

void QORSysPreferenceRepository::Reload() {
  const QORReportingLock lock(_data->mutex);
  _data->store.Load(QORGetSettingDirectories().user);
}

int QORSysPreferenceRepository::IsPresent(const char* key, const char* type) const {
  const std::lock_guard lock(_data->mutex);
  const QORSettingValues* const values = _data->Find(key);
  return values && type && std::strcmp(QORSettingTypeName(*values), type) == 0;
}

template <class T>
int QORSysPreferenceRepository::ReadPreference(const char* key, T* values, int count) const {
  const std::lock_guard lock(_data->mutex);
  const QORSettingValues* const stored = _data->Find(key);
  const auto* const typed = stored ? std::get_if<std::vector<T>>(stored) : nullptr;
  return typed && values ? QORCopySettings(*typed, values, count) : 0;
}

template <class T>
int QORSysPreferenceRepository::WritePreference(const char* key, const T* values, int count) {
  if (!key || !*key || std::strlen(key) > kLongestKey || !values || count <= 0) return -1;
  const std::lock_guard lock(_data->mutex);
  _data->store.Replace(key, {std::vector<T>(values, values + count)});
  return count;
}

template QOR_EXPORT int QORSysPreferenceRepository::ReadPreference(const char*, int*, int) const;
template QOR_EXPORT int QORSysPreferenceRepository::ReadPreference(const char*, unsigned int*, int) const;
template QOR_EXPORT int QORSysPreferenceRepository::ReadPreference(const char*, float*, int) const;
template QOR_EXPORT int QORSysPreferenceRepository::ReadPreference(const char*, double*, int) const;
template QOR_EXPORT int QORSysPreferenceRepository::ReadPreference(const char*, char*, int) const;
template QOR_EXPORT int QORSysPreferenceRepository::ReadPreference(const char*, QORString*, int) const;
template QOR_EXPORT int QORSysPreferenceRepository::ReadPreference(const char*, QORUnicodeString*, int) const;
template QOR_EXPORT int QORSysPreferenceRepository::WritePreference(const char*, const int*, int);
template QOR_EXPORT int QORSysPreferenceRepository::WritePreference(const char*, const unsigned int*, int);
template QOR_EXPORT int QORSysPreferenceRepository::WritePreference(const char*, const float*, int);
template QOR_EXPORT int QORSysPreferenceRepository::WritePreference(const char*, const double*, int);
template QOR_EXPORT int QORSysPreferenceRepository::WritePreference(const char*, const char*, int);
template QOR_EXPORT int QORSysPreferenceRepository::WritePreference(const char*, const QORString*, int);
template QOR_EXPORT int QORSysPreferenceRepository::WritePreference(const char*, const QORUnicodeString*,
                                                                    int);

HRESULT QORSysPreferenceRepository::DelPreference(const char* key) {
  if (!key) return E_INVALIDARG;
  const std::lock_guard lock(_data->mutex);
  return _data->store.Replace(key, {}) ? S_OK : E_FAIL;
}

int QORSysPreferenceRepository::NextAttribute(char* key, char* type, int& count, int first) {
  const std::lock_guard lock(_data->mutex);
  if (first) _data->walked.clear();
  const QORSettingMap& entries = _data->store.GetEntries();
  auto next = entries.upper_bound(_data->walked);
  // A file may hold what could not be written here.
  while (next != entries.end() && (!next->second.values || next->first.size() > kLongestKey)) ++next;
  if (next == entries.end()) return -1;
  _data->walked = next->first;
  std::strcpy(key, next->first.c_str());
  std::strcpy(type, QORSettingTypeName(*next->second.values));
  count = QORSettingCount(*next->second.values);
  return 0;
}

HRESULT QORSysPreferenceRepository::SaveRepository(const char* where) {
  if (where) return E_INVALIDARG;
  const QORReportingLock noneIsExclusive(_data->exclusive);
  const std::lock_guard lock(_data->mutex);
  return _data->store.Save() ? S_OK : E_FAIL;
}

QORSysPreferenceRepository::Exclusive::Exclusive(QORSysPreferenceRepository& repository)
    : _repository(repository) {
  _repository._data->exclusive.lock();
  const std::lock_guard lock(_repository._data->mutex);
  _repository._data->store.Lock();
}

QORSysPreferenceRepository::Exclusive::~Exclusive() {
  const QORReportsAfterLock reports;
  {
    const std::lock_guard lock(_repository._data->mutex);
    _repository._data->store.Save();
  }
  _repository._data->exclusive.unlock();
}
