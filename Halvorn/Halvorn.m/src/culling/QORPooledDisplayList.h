#pragma once

#include "culling/QORDisplayList.h"

class QORDLPool;

// A display list that goes back to its pool.
class QOR_EXPORT QORPooledDisplayList : public QORDisplayList {
 public:
  QORPooledDisplayList(DisplayListType type, QORDLPool* pool, int key);

  // Whoever took it from the pool calls this when he is done.
  void ReleaseDL();

 private:
  friend class QORDLPool;

  QORDLPool* _pool;  // null once it is gone
  unsigned _key;
  bool _free = true;
};
