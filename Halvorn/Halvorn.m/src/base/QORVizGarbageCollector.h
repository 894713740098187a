#pragma once

#include <unordered_map>

#include "System/QORMutex.h"
#include "System/QORSysTypes.h"

// Reference counts that have outgrown the byte which packed primitives spare for them, by the address of
// the object. It may be used from several threads.
class QOR_EXPORT QORVizGarbageCollector {
 public:
  // Never destroyed.
  static QORVizGarbageCollector* GetInstance();

  // False when the object is there already, or is not.
  bool Insert(const void* object, uint32_t count);
  bool Remove(const void* object);

  // The count afterwards, 0 for an unknown object. One that falls to 0 stays until it is removed.
  uint32_t AddRef(const void* object) { return Change(object, 1); }
  uint32_t Release(const void* object) { return Change(object, -1); }
  uint32_t GetRefCount(const void* object) { return Change(object, 0); }

 private:
  uint32_t Change(const void* object, int difference);

  QORMutex _mutex;
  std::unordered_map<const void*, uint32_t> _counts;
};
