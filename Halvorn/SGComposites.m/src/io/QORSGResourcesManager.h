#pragma once

#include "System/QORResourceLock.h"
#include "composites/QORSGCompositeHost.h"

// Steers what a context has in memory.
class QOR_EXPORT QORSGResourcesManager : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"4F0A1E94-A897-4C7E-81F7-363BDA5F1B5F", QORTraitRawInfo::Manager};
  }

  // Drops what belongs to a context that ends; null for everything.
  virtual HRESULT ClearForContext(QORSGContext* context) = 0;
  // Lookups in the rings of reps read under the lock of context 0; who changes such rings on another thread
  // takes it for writing.
  virtual QORResourceLock& SGLock() = 0;
};

class QOR_EXPORT QORSGResourcesManagerDefaultImpl
    : public QORSGCompositeHost1<QORSGResourcesManager, QORSGComposite> {
 public:
  HRESULT ClearForContext(QORSGContext*) override { return S_OK; }
  QORResourceLock& SGLock() override { return _sgLock; }

 private:
  QORResourceLock _sgLock;
};
