#pragma once

#include <vector>

#include "System/QORMutex.h"
#include "culling/QORDisplayList.h"

class QORPooledDisplayList;

// The display lists of a viewpoint and its clones, which take them in turn. Counted, from 1.
class QOR_EXPORT QORDLPool {
 public:
  QORDLPool() = default;
  QORDLPool(const QORDLPool&) = delete;
  QORDLPool& operator=(const QORDLPool&) = delete;

  uint32_t AddRef();
  uint32_t Release();

  // Of the lists that the pool makes from now on.
  void SetType(DisplayListType type) { _type = type; }
  // A free list with this key; when there is none, a new one or null. The caller gives it back with its
  // ReleaseDL.
  QORPooledDisplayList* GetDL(unsigned char create, unsigned key);
  void ReleaseDL(QORPooledDisplayList* displayList);
  unsigned GetSizeInBytes();

 private:
  ~QORDLPool();
  uint32_t Count(int change);

  DisplayListType _type = DisplayList3D;
  std::vector<QORPooledDisplayList*> _lists;
  QORMutex _mutex;
  uint32_t _references = 1;
};
