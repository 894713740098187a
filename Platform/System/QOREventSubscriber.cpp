/*
 * Gives each publisher a callback manager on demand and passes subscriptions and removals on to
 * it. The add and remove calls go through the virtual GetCallbackManager, so even a removal makes
 * a manager where there was none. The destructor and GetExistingCallbackManager read the pointer
 * and make nothing.
 */
#include "System/QOREventSubscriber.h"

#include "System/QORCallbackManager.h"

QORImplementClass(QOREventSubscriber, QORBaseUnknown);

QOREventSubscriber::~QOREventSubscriber() {
  QORCallbackManager* const manager = m_manager.load(std::memory_order_relaxed);
  // A manager holds itself here and must not release itself while it is being destroyed.
  if (!manager || manager == this) return;
  manager->RemoveAllCallbacks();  // a dispatch that is under way keeps the manager
  manager->Release();
}

int QOREventSubscriber::AddCallback(void* subscriber, const char* event, const QORCallbackMethod& method,
                                    void* data) {
  QORCallbackManager* const manager = GetCallbackManager();
  return manager ? manager->AddCallback(subscriber, event, method, data) : 0;
}

void QOREventSubscriber::RemoveCallback(int id) {
  if (QORCallbackManager* const manager = GetCallbackManager()) manager->RemoveCallback(id);
}

void QOREventSubscriber::RemoveCallbacksOn(void* subscriber, const char* event, void* data) {
  if (QORCallbackManager* const manager = GetCallbackManager())
    manager->RemoveCallbacksOn(subscriber, event, data);
}

void QOREventSubscriber::RemoveSubscriberCallbacks(void* subscriber) {
  if (QORCallbackManager* const manager = GetCallbackManager())
    manager->RemoveSubscriberCallbacks(subscriber);
}

QORCallbackManager* QOREventSubscriber::GetCallbackManager() {
  QORCallbackManager* manager = m_manager.load(std::memory_order_acquire);
  if (manager) return manager;
  auto* const made = new QORCallbackManager;
  // Two threads may both have made a manager, but one exchange succeeds. The loser finds the
  // winner's pointer in `manager`, which a failed exchange fills in, and releases its own.
  if (m_manager.compare_exchange_strong(manager, made, std::memory_order_acq_rel)) return made;
  if (made) made->Release();
  return manager;
}

QORCallbackManager* QOREventSubscriber::GetExistingCallbackManager() const {
  return m_manager.load(std::memory_order_acquire);
}

// Accepted without effect, like the five functions after it.
void QOREventSubscriber::AddSubscription(const IID&, const char*) {}
void QOREventSubscriber::AddSubscription(const char*, const char*) {}
void QOREventSubscriber::RemoveSubscriptionsOn(const IID&, const char*) {}
void QOREventSubscriber::RemoveSubscriptionsOn(const char*, const char*) {}
void QOREventSubscriber::RemoveInterfaceSubscriptions(const IID&) {}
void QOREventSubscriber::RemoveInterfaceSubscriptions(const char*) {}
