#pragma once

#include "composites/QORSGContext.h"
#include "io/QORSGResourcesManager.h"

// Held by the lookups in rings that other threads may change.
class QORSGSceneReadLock {
 public:
  QORSGSceneReadLock() : _manager(QORSGContext::Get(QORSGContext::Default).GetSGResourcesManager().Get()) {
    if (_manager) _manager->SGLock().ReadLock();
  }
  QORSGSceneReadLock(const QORSGSceneReadLock&) = delete;
  QORSGSceneReadLock& operator=(const QORSGSceneReadLock&) = delete;
  ~QORSGSceneReadLock() {
    if (_manager) _manager->SGLock().ReadUnlock();
  }

 private:
  QORSGResourcesManager* const _manager;
};
