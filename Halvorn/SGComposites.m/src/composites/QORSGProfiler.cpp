/*
 * Six methods share one map of counters behind one mutex, and each holds the lock for its whole
 * body; the clock touches neither. A get followed by a set is two locked steps, so counting from
 * several threads has to go through the increment and decrement.
 */
#include "composites/QORSGProfiler.h"

#include <chrono>

bool QORSGProfilerDefaultImpl::DoesStatExist(const QORUnicodeString& name) const {
  const std::lock_guard lock(_mutex);
  return _stats.contains(name);
}

HRESULT QORSGProfilerDefaultImpl::GetStatValue(const QORUnicodeString& name, float& value) const {
  const std::lock_guard lock(_mutex);
  const auto stat = _stats.find(name);
  if (stat == _stats.end()) return E_FAIL;
  value = stat->second;
  return S_OK;
}

HRESULT QORSGProfilerDefaultImpl::SetStatValue(const QORUnicodeString& name, float value) {
  const std::lock_guard lock(_mutex);
  _stats[name] = value;
  return S_OK;
}

HRESULT QORSGProfilerDefaultImpl::IncrementStatValue(const QORUnicodeString& name) {
  const std::lock_guard lock(_mutex);
  // A new name starts at 0, so its first increment leaves 1.
  _stats[name] += 1;
  return S_OK;
}

HRESULT QORSGProfilerDefaultImpl::DecrementStatValue(const QORUnicodeString& name) {
  const std::lock_guard lock(_mutex);
  const auto stat = _stats.find(name);
  if (stat == _stats.end()) return E_FAIL;
  stat->second -= 1;
  return S_OK;
}

HRESULT QORSGProfilerDefaultImpl::GetAllStats(Stats& stats) const {
  const std::lock_guard lock(_mutex);
  stats.insert(stats.end(), _stats.begin(), _stats.end());
  return S_OK;
}

double QORSGProfilerDefaultImpl::GetTimeStamp() {
  // A steady clock never runs backwards, so differences of two stamps hold even when the system
  // time is changed.
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration<double, std::milli>(now).count();
}
