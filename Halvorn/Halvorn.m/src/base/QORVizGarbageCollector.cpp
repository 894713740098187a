/*
 * Keeps one count per address in a map, with every access to the map under one mutex.
 */
#include "base/QORVizGarbageCollector.h"

#include <mutex>

QORVizGarbageCollector* QORVizGarbageCollector::GetInstance() {
  static auto* const instance = new QORVizGarbageCollector;
  return instance;
}

bool QORVizGarbageCollector::Insert(const void* object, uint32_t count) {
  const std::lock_guard lock(_mutex);
  return _counts.try_emplace(object, count).second;
}

bool QORVizGarbageCollector::Remove(const void* object) {
  const std::lock_guard lock(_mutex);
  return _counts.erase(object) != 0;
}

uint32_t QORVizGarbageCollector::Change(const void* object, int difference) {
  const std::lock_guard lock(_mutex);
  const auto entry = _counts.find(object);
  // The difference wraps in unsigned arithmetic: -1 is added as 4294967295, which turns 256 into
  // 255.
  return entry == _counts.end() ? 0 : entry->second += difference;
}
