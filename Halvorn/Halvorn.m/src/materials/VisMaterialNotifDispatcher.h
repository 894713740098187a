#pragma once

#include <unordered_set>

#include "System/QORExport.h"
#include "base/VisSubscribers.h"

class QORGraphicMaterial;
class QORNotification;
class VisMaterialApplication;

// Tells subscribers of the creation, the changes and the end of materials and material applications, in the
// order of their registration and on the thread where it happens. Subscribers may do anything meanwhile but
// wait for a thread that reads scenes, as a linked file may bring the material. Each frame makes materials of
// its own: whoever draws for every new one never ends.
class QOR_EXPORT VisMaterialNotifDispatcher {
 public:
  // Registered from its construction to its end, but hears nothing until it subscribes. A copy is not
  // registered. Where other threads change materials, the derived class calls UnregisterSubscriber before it
  // ends.
  class QOR_EXPORT Subscriber {
   public:
    Subscriber() { GetInstance().RegisterSubscriber(this); }
    Subscriber(const Subscriber&) {}
    Subscriber& operator=(const Subscriber&) { return *this; }

    // A new material of a derived class is not complete yet: keep the pointer, don't ask it.
    virtual void OnMaterialCreated(QORGraphicMaterial*) {}
    virtual void OnMaterialApplicationCreated(VisMaterialApplication*) {}
    virtual void OnMaterialUpdated(QORGraphicMaterial*, const QORNotification*) {}
    virtual void OnMaterialApplicationUpdated(VisMaterialApplication*, const QORNotification*) {}
    virtual void OnMaterialDeleted(QORGraphicMaterial*) {}
    virtual void OnMaterialApplicationDeleted(VisMaterialApplication*) {}

    void SubscribeForAllMaterialUpdates() const { GetInstance().SubscribeForAllMaterialUpdates(this); }
    void SubscribeForAllMaterialApplicationUpdates() const {
      GetInstance().SubscribeForAllMaterialApplicationUpdates(this);
    }
    void SubscribeForMaterialUpdates(const QORGraphicMaterial* material) const {
      GetInstance().SubscribeForMaterialUpdates(this, material);
    }
    void SubscribeForMaterialApplicationUpdates(const VisMaterialApplication* application) const {
      GetInstance().SubscribeForMaterialApplicationUpdates(this, application);
    }
    // These two don't take back a subscription for all.
    void UnsubscribeForMaterialUpdates(const QORGraphicMaterial* material) const {
      GetInstance().UnsubscribeForMaterialUpdates(this, material);
    }
    void UnsubscribeForMaterialApplicationUpdates(const VisMaterialApplication* application) const {
      GetInstance().UnsubscribeForMaterialApplicationUpdates(this, application);
    }
    void UnsubscribeForAllUpdates() const { GetInstance().UnsubscribeForAllUpdates(this); }

   protected:
    ~Subscriber() { GetInstance().UnregisterSubscriber(this); }
  };

  static VisMaterialNotifDispatcher& GetInstance();

  void RegisterSubscriber(Subscriber* subscriber);
  // Afterwards the subscriber may end: calls that other threads are making to it are waited for.
  void UnregisterSubscriber(const Subscriber* subscriber);
  // They ignore a subscriber that is not registered.
  void SubscribeForAllMaterialUpdates(const Subscriber* subscriber);
  void SubscribeForAllMaterialApplicationUpdates(const Subscriber* subscriber);
  void SubscribeForMaterialUpdates(const Subscriber* subscriber, const QORGraphicMaterial* material);
  void SubscribeForMaterialApplicationUpdates(const Subscriber* subscriber,
                                              const VisMaterialApplication* application);
  void UnsubscribeForMaterialUpdates(const Subscriber* subscriber, const QORGraphicMaterial* material);
  void UnsubscribeForMaterialApplicationUpdates(const Subscriber* subscriber,
                                                const VisMaterialApplication* application);
  void UnsubscribeForAllUpdates(const Subscriber* subscriber);

  void MaterialCreated(QORGraphicMaterial* material);
  void MaterialUpdated(QORGraphicMaterial* material, const QORNotification* notification);
  void MaterialDeleted(QORGraphicMaterial* material);
  void MaterialApplicationCreated(VisMaterialApplication* application);
  void MaterialApplicationUpdated(VisMaterialApplication* application, const QORNotification* notification);
  void MaterialApplicationDeleted(VisMaterialApplication* application);

 private:
  struct Interest {
    bool all = false;
    std::unordered_set<const void*> some;
  };
  struct Interests {
    Interest materials, applications;
  };
  using Kind = Interest Interests::*;

  VisMaterialNotifDispatcher() = default;
  void Tell(Kind kind, const void* object, auto&& call);
  void Forget(Kind kind, const void* object);

  VisSubscribers<Subscriber, Interests> _subscribers;
};
