/*
 * Gives a list back to its pool or, without one, deletes it, so such a list must come from new.
 */
#include "culling/QORPooledDisplayList.h"

#include "culling/QORDLPool.h"

QORPooledDisplayList::QORPooledDisplayList(DisplayListType type, QORDLPool* pool, int key)
    : QORDisplayList(type), _pool(pool), _key(key) {}

void QORPooledDisplayList::ReleaseDL() {
  if (_pool)
    _pool->ReleaseDL(this);
  else
    delete this;
}
