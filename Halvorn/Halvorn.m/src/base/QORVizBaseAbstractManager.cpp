/*
 * Keeps one process-wide pointer to a manager in an atomic, so that threads can read it without a
 * lock.
 */
#include "base/QORVizBaseAbstractManager.h"

QORImplementClass(QORVizBaseAbstractManager, QOREventSubscriber);

static constinit std::atomic<QORVizBaseAbstractManager*> registeredManager{nullptr};

void sSetVizBaseManager(QORVizBaseAbstractManager* manager) {
  registeredManager = manager;
}

QORVizBaseAbstractManager* sGetVizBaseManager() {
  return registeredManager.load(std::memory_order_acquire);
}
