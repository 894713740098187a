#pragma once

#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

// While it lives, the scene is drawn: nothing that watches it for changes reacts.
class QORWatcherPause {
 public:
  explicit QORWatcherPause(QORSupport& support) : _letter(support.GetLetter()) {
    _letter.LockUpdateWatcher();
  }
  QORWatcherPause(const QORWatcherPause&) = delete;
  QORWatcherPause& operator=(const QORWatcherPause&) = delete;
  ~QORWatcherPause() { _letter.UnlockUpdateWatcher(); }

 private:
  l_QORSupport& _letter;
};
