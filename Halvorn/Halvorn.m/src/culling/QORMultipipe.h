#pragma once

#include "System/QORExport.h"

class QORSupport;

// What the host tells of windows that several machines or pipes draw together. Without a host there are none.
struct QOR_EXPORT QORMultipipe {
  // A window that follows a master, and whether they draw together right now.
  struct Role {
    bool isSlave = false;
    bool isActive = false;
  };
  static Role GetRole(const QORSupport& support);
  // -1 for a support that is no such window.
  static int GetSlaveWindowIndex(const QORSupport& support);
};
