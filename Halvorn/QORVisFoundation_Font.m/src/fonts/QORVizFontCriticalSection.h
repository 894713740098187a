#pragma once

#include "System/QORMutex.h"
#include "System/QORReportsAfterLock.h"

// The font lock, held while this object lives. All operations of the font registry take it, and may call one
// another: it is recursive. What they report follows once it is free.
class QOR_EXPORT QORVizFontCriticalSection {
 public:
  static QORMutex _mutexFontCriticalSection;

 private:
  const QORReportingLock<QORMutex> _lock{_mutexFontCriticalSection};
};
