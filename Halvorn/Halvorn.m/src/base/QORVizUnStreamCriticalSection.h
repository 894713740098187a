/*
 * Locks one static mutex for the lifetime of an object; copying is barred because a copy would
 * unlock without having locked.
 */
#pragma once

#include "System/QORMutex.h"

// While one lives, no other thread unstreams.
class QOR_EXPORT QORVizUnStreamCriticalSection {
 public:
  QORVizUnStreamCriticalSection() { _mutexUnStreamCriticalSection.Lock(); }
  ~QORVizUnStreamCriticalSection() { _mutexUnStreamCriticalSection.Unlock(); }
  QORVizUnStreamCriticalSection(const QORVizUnStreamCriticalSection&) = delete;
  QORVizUnStreamCriticalSection& operator=(const QORVizUnStreamCriticalSection&) = delete;

  static QORMutex _mutexUnStreamCriticalSection;
};
