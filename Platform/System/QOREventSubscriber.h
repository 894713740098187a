#pragma once

#include <cstring>

#include "System/QORNotification.h"

class QORCallbackManager;

// A subscriber's member function without its type.
struct QORCallbackMethod {
  using Method = void (QORCallbackMethod::*)();

  void (*call)(const QORCallbackMethod& self, void* subscriber, const char* event, void* publisher,
               QORNotification* notification, void* data, int cookie);
  alignas(Method) unsigned char method[sizeof(Method)];
};

// An object that publishes events. Anything can subscribe: subscribers are known by their address only.
// An event is known by its name, the class name of a notification; see QORCallbackManager for the dispatch.
class QOR_EXPORT QOREventSubscriber : public QORBaseUnknown {
  QORDeclareClass;

  QOREventSubscriber() = default;
  // Subscriptions belong to each object: they are not copied.
  QOREventSubscriber(const QOREventSubscriber& other) : QORBaseUnknown(other) {}
  QOREventSubscriber& operator=(const QOREventSubscriber&) { return *this; }
  ~QOREventSubscriber() override;

  // The operations on this publisher; the functions of the same names below are what subscribers call.
  virtual int AddCallback(void* subscriber, const char* event, const QORCallbackMethod& method, void* data);
  virtual void RemoveCallback(int id);
  virtual void RemoveCallbacksOn(void* subscriber, const char* event, void* data);
  virtual void RemoveSubscriberCallbacks(void* subscriber);
  // The object's manager, made at the first call.
  virtual QORCallbackManager* GetCallbackManager();

  // Subscriptions by interface are not used.
  virtual void AddSubscription(const IID& interfaceId, const char* event);
  virtual void AddSubscription(const char* interfaceName, const char* event);
  virtual void RemoveSubscriptionsOn(const IID& interfaceId, const char* event);
  virtual void RemoveSubscriptionsOn(const char* interfaceName, const char* event);
  virtual void RemoveInterfaceSubscriptions(const IID& interfaceId);
  virtual void RemoveInterfaceSubscriptions(const char* interfaceName);

  // Null until somebody subscribed or asked for the manager: nothing needs to be sent then.
  QORCallbackManager* GetExistingCallbackManager() const;

  // The functions below once more, for calls from inside classes that derive from this one.
  template <class S, class M>
  static int AddCallback(S* subscriber, QOREventSubscriber* publisher, const char* event,
                         void (M::*method)(const char*, void*, QORNotification*, void*, int),
                         void* data = nullptr);
  static void RemoveCallback(QOREventSubscriber* publisher, int id);
  static void RemoveCallbacksOn(void* subscriber, QOREventSubscriber* publisher, const char* event,
                                void* data);
  static void RemoveSubscriberCallbacks(void* subscriber, QOREventSubscriber* publisher);

 protected:
  // Owned, but for a manager, which is its own.
  std::atomic<QORCallbackManager*> m_manager{nullptr};
};

// Has the publisher call `subscriber->method(event, sender, notification, data, id)` at every such event.
// Answers the id of the callback, 0 when it failed. A subscriber removes its callbacks before it dies.
template <class S, class M>
int AddCallback(S* subscriber, QOREventSubscriber* publisher, const char* event,
                void (M::*method)(const char*, void*, QORNotification*, void*, int), void* data = nullptr) {
  static_assert(sizeof(method) == sizeof(QORCallbackMethod::method));
  if (!subscriber || !publisher || !method) return 0;
  QORCallbackMethod erased;
  erased.call = [](const QORCallbackMethod& self, void* to, const char* name, void* sender,
                   QORNotification* notification, void* with, int cookie) {
    void (M::*member)(const char*, void*, QORNotification*, void*, int);
    std::memcpy(&member, self.method, sizeof(member));
    (static_cast<S*>(to)->*member)(name, sender, notification, with, cookie);
  };
  std::memcpy(erased.method, &method, sizeof(method));
  return publisher->AddCallback(subscriber, event, erased, data);
}

inline void RemoveCallback(QOREventSubscriber* publisher, int id) {
  if (publisher) publisher->RemoveCallback(id);
}

// Removes the subscriber's callbacks on this event that were registered with this data.
inline void RemoveCallbacksOn(void* subscriber, QOREventSubscriber* publisher, const char* event,
                              void* data) {
  if (publisher) publisher->RemoveCallbacksOn(subscriber, event, data);
}

inline void RemoveSubscriberCallbacks(void* subscriber, QOREventSubscriber* publisher) {
  if (publisher) publisher->RemoveSubscriberCallbacks(subscriber);
}

// The publisher's manager, made at the first call.
inline QORCallbackManager* GetDefaultCallbackManager(QOREventSubscriber* publisher) {
  return publisher ? publisher->GetCallbackManager() : nullptr;
}

template <class S, class M>
int QOREventSubscriber::AddCallback(S* subscriber, QOREventSubscriber* publisher, const char* event,
                                    void (M::*method)(const char*, void*, QORNotification*, void*, int),
                                    void* data) {
  return ::AddCallback(subscriber, publisher, event, method, data);
}
inline void QOREventSubscriber::RemoveCallback(QOREventSubscriber* publisher, int id) {
  ::RemoveCallback(publisher, id);
}
inline void QOREventSubscriber::RemoveCallbacksOn(void* subscriber, QOREventSubscriber* publisher,
                                                  const char* event, void* data) {
  ::RemoveCallbacksOn(subscriber, publisher, event, data);
}
inline void QOREventSubscriber::RemoveSubscriberCallbacks(void* subscriber, QOREventSubscriber* publisher) {
  ::RemoveSubscriberCallbacks(subscriber, publisher);
}
