/*
 * Maps names to thread-local keys that all threads share, while each value stays with the thread
 * that set it.
 */
#include "composites/QORCompThreadLocalStorage.h"

#include <mutex>
#include <shared_mutex>

#include "System/QORThreads.h"

bool QORCompThreadLocalStorageDefaultImpl::FindKey(const QORUnicodeString& name, int& key) {
  const std::shared_lock lock(_lock);
  const auto known = _keys.find(name);
  if (known == _keys.end()) return false;
  key = known->second;
  return true;
}

HRESULT QORCompThreadLocalStorageDefaultImpl::SetData(const QORUnicodeString& name, void* value) {
  int key;
  if (!FindKey(name, key)) {
    // Another thread may have added the name since FindKey let go of its lock; try_emplace then
    // finds that entry, and no second key is made.
    const std::lock_guard lock(_lock);
    const auto [entry, isNew] = _keys.try_emplace(name);
    if (isNew) entry->second = QORSysTSThreadLocalStorage::CreateNewKey();
    key = entry->second;
  }
  return QORSysTSThreadLocalStorage::SetValue(key, value);
}

void* QORCompThreadLocalStorageDefaultImpl::GetData(const QORUnicodeString& name) {
  int key;
  // An unknown name gets no key here, so asking uses up no storage.
  return FindKey(name, key) ? QORSysTSThreadLocalStorage::GetValue(key) : nullptr;
}
