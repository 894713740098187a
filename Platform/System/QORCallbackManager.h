#pragma once

#include <memory>

#include "System/QOREventSubscriber.h"

// Keeps the callbacks of one publisher and calls them. Where a publisher is no event subscriber, its manager
// stands in for it.
class QOR_EXPORT QORCallbackManager : public QOREventSubscriber {
  QORDeclareClass;

  QORCallbackManager();
  ~QORCallbackManager() override;

  // Whether anybody listens to this event.
  int HasClients(const char* event) const;
  // Calls those who listen to this event, in the order in which they subscribed, on this thread. Without an
  // event name the notification's class is the event, and listeners to its base classes hear it too. The
  // handlers may subscribe, unsubscribe and destroy the publisher; the notification stays the caller's.
  void DispatchCallbacks(const char* event, QORNotification* notification, void* sender);
  void RemoveAllCallbacks();

  using QOREventSubscriber::AddCallback;
  using QOREventSubscriber::RemoveCallback;
  using QOREventSubscriber::RemoveCallbacksOn;
  using QOREventSubscriber::RemoveSubscriberCallbacks;
  int AddCallback(void* subscriber, const char* event, const QORCallbackMethod& method, void* data) override;
  void RemoveCallback(int id) override;  // this and the next two wait for its calls on other threads
  void RemoveCallbacksOn(void* subscriber, const char* event, void* data) override;
  void RemoveSubscriberCallbacks(void* subscriber) override;

 private:
  struct Callbacks;
  const std::unique_ptr<Callbacks> m_callbacks;
};
