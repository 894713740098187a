#pragma once

#include "System/QORExport.h"
#include "base/VisSubscribers.h"

class VisRawBuffer;

// Tells subscribers of every raw buffer that is made, updated or deleted, on the thread where that happens.
// Subscribers may do anything meanwhile.
class QOR_EXPORT VisRawBufferNotifDispatcher {
 public:
  // Registered while it lives, but not as a copy. It hears nothing until it subscribes; where other threads
  // use buffers, the derived class calls UnregisterSubscriber before it ends.
  class QOR_EXPORT Subscriber {
   public:
    Subscriber() { GetInstance()->RegisterSubscriber(this); }
    Subscriber(const Subscriber&) {}
    Subscriber& operator=(const Subscriber&) { return *this; }

    void SubscribeForAllUpdates() { GetInstance()->SubscribeForAllUpdates(this); }
    void UnsubscribeForAllUpdates() { GetInstance()->UnsubscribeForAllUpdates(this); }

    virtual void OnVisRawBufferCreated(VisRawBuffer*) {}
    virtual void OnVisRawBufferUpdated(VisRawBuffer*) {}
    virtual void OnVisRawBufferDeleted(VisRawBuffer*) {}

   protected:
    ~Subscriber() { GetInstance()->UnregisterSubscriber(this); }
  };

  static VisRawBufferNotifDispatcher* GetInstance();

  void RegisterSubscriber(Subscriber* subscriber) { _subscribers.Add(subscriber); }
  // Afterwards the subscriber may end: calls that other threads are making to it are waited for.
  void UnregisterSubscriber(const Subscriber* subscriber) { _subscribers.Remove(subscriber); }
  void SubscribeForAllUpdates(const Subscriber* subscriber) { SetAllUpdates(subscriber, true); }
  void UnsubscribeForAllUpdates(const Subscriber* subscriber) { SetAllUpdates(subscriber, false); }

  void VisRawBufferCreated(VisRawBuffer* buffer) { Tell(&Subscriber::OnVisRawBufferCreated, buffer); }
  void VisRawBufferUpdated(VisRawBuffer* buffer) { Tell(&Subscriber::OnVisRawBufferUpdated, buffer); }
  void VisRawBufferDeleted(VisRawBuffer* buffer) { Tell(&Subscriber::OnVisRawBufferDeleted, buffer); }

 private:
  VisRawBufferNotifDispatcher() = default;
  void SetAllUpdates(const Subscriber* subscriber, bool on);
  void Tell(void (Subscriber::*callback)(VisRawBuffer*), VisRawBuffer* buffer);

  VisSubscribers<Subscriber, bool> _subscribers;  // whether it wants all updates
};
