#pragma once

#include <shared_mutex>
#include <vector>

#include "System/QORExport.h"

class VisRawBuffer;

// Tells subscribers of every raw buffer that is made, updated or deleted, on the thread where that happens.
// A callback must neither register nor subscribe, nor undo either.
class QOR_EXPORT VisRawBufferNotifDispatcher {
 public:
  // Registered while it lives, but not as a copy. It hears nothing until it subscribes; where other threads
  // use buffers, the derived class unsubscribes before it ends.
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

  void RegisterSubscriber(Subscriber* subscriber);
  void UnregisterSubscriber(const Subscriber* subscriber);
  void SubscribeForAllUpdates(const Subscriber* subscriber) { SetAllUpdates(subscriber, true); }
  void UnsubscribeForAllUpdates(const Subscriber* subscriber) { SetAllUpdates(subscriber, false); }

  void VisRawBufferCreated(VisRawBuffer* buffer) { Tell(&Subscriber::OnVisRawBufferCreated, buffer); }
  void VisRawBufferUpdated(VisRawBuffer* buffer) { Tell(&Subscriber::OnVisRawBufferUpdated, buffer); }
  void VisRawBufferDeleted(VisRawBuffer* buffer) { Tell(&Subscriber::OnVisRawBufferDeleted, buffer); }

 private:
  struct Registration {
    Subscriber* subscriber;
    bool allUpdates;
  };

  VisRawBufferNotifDispatcher() = default;
  std::vector<Registration>::iterator FindSubscriber(const Subscriber* subscriber);
  void SetAllUpdates(const Subscriber* subscriber, bool on);
  void Tell(void (Subscriber::*callback)(VisRawBuffer*), VisRawBuffer* buffer);

  std::shared_mutex _mutex;
  std::vector<Registration> _registrations;
};
