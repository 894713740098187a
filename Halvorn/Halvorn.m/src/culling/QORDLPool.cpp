/*
 * Lends display lists by key under a mutex: GetDL hands out a free list with the wanted key or
 * makes one on request, and ReleaseDL marks it free for the next caller. The pool lives by its
 * reference count, and the Release that brings it to zero destroys it along with the lists then
 * free.
 */
#include "culling/QORDLPool.h"

#include <algorithm>
#include <mutex>

#include "culling/QORPooledDisplayList.h"

// Lists in use stay with their holders.
QORDLPool::~QORDLPool() {
  for (QORPooledDisplayList* const displayList : _lists) {
    displayList->_pool = nullptr;
    if (displayList->_free) delete displayList;
  }
}

uint32_t QORDLPool::Count(int change) {
  const std::lock_guard lock(_mutex);
  return _references += change;
}

uint32_t QORDLPool::AddRef() {
  return Count(1);
}

uint32_t QORDLPool::Release() {
  // Count lets go of the mutex before it returns. The deletion below destroys that mutex, so it
  // must not be held then.
  const uint32_t count = Count(-1);
  if (count == 0) delete this;
  return count;
}

QORPooledDisplayList* QORDLPool::GetDL(unsigned char create, unsigned key) {
  const std::lock_guard lock(_mutex);
  const auto found =
      std::find_if(_lists.begin(), _lists.end(), [key](const QORPooledDisplayList* displayList) {
        return displayList->_free && displayList->_key == key;
      });
  QORPooledDisplayList* displayList = found != _lists.end() ? *found : nullptr;
  if (!displayList && create) {
    displayList = new QORPooledDisplayList(_type, this, key);
    _lists.push_back(displayList);
  }
  if (displayList) displayList->_free = false;
  return displayList;
}

void QORDLPool::ReleaseDL(QORPooledDisplayList* displayList) {
  const std::lock_guard lock(_mutex);
  if (std::find(_lists.begin(), _lists.end(), displayList) != _lists.end()) displayList->_free = true;
}

unsigned QORDLPool::GetSizeInBytes() {
  unsigned size = 0;
  for (const QORPooledDisplayList* const displayList : _lists) size += displayList->GetSizeInBytes();
  return size;
}
