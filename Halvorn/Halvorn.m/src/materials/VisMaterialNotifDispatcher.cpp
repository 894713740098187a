/*
 * Passes events of materials and material applications to the subscribers that want them. Each
 * subscriber has two interests, one for each kind of object, made of a flag for all and a set of
 * single addresses. The public methods either change these interests or call Tell, which selects
 * the subscribers by them. Objects are only compared by address here and never asked anything, so
 * events may concern objects that are not complete.
 */
#include "materials/VisMaterialNotifDispatcher.h"

#include "graph/QORGraphRevision.h"

using Dispatcher = VisMaterialNotifDispatcher;

Dispatcher& Dispatcher::GetInstance() {
  // Never destroyed, so that subscribers with static lifetime can still unregister while the
  // process ends.
  static auto& instance = *new Dispatcher;
  return instance;
}

void Dispatcher::RegisterSubscriber(Subscriber* subscriber) {
  _subscribers.Add(subscriber);
}

void Dispatcher::UnregisterSubscriber(const Subscriber* subscriber) {
  _subscribers.Remove(subscriber);
}

// The member pointer chooses the interest in materials or in applications, so one method serves
// both. The address must come from the same pointer type as in the subscription, since a
// conversion to another base may change it.
void Dispatcher::Tell(Kind kind, const void* object, auto&& call) {
  _subscribers.Tell(
      [&](const Interests& wanted) { return (wanted.*kind).all || (wanted.*kind).some.contains(object); },
      call);
}

// Removes the address from the sets of all subscribers but leaves their flag for all.
void Dispatcher::Forget(Kind kind, const void* object) {
  _subscribers.ChangeAll([&](Interests& wanted) { (wanted.*kind).some.erase(object); });
}

void Dispatcher::MaterialCreated(QORGraphicMaterial* material) {
  // In practice this reaches those who subscribed for all, since others need the address of an
  // existing material first.
  Tell(&Interests::materials, material, [&](Subscriber& to) { to.OnMaterialCreated(material); });
}

void Dispatcher::MaterialUpdated(QORGraphicMaterial* material, const QORNotification* notification) {
  // Changed before the subscribers are told, so that one who compares revisions during the call
  // already sees the new one.
  QORGraphRevision::Materials.Change();
  Tell(&Interests::materials, material,
       [&](Subscriber& to) { to.OnMaterialUpdated(material, notification); });
}

void Dispatcher::MaterialDeleted(QORGraphicMaterial* material) {
  Tell(&Interests::materials, material, [&](Subscriber& to) { to.OnMaterialDeleted(material); });
  // Only after the call, or those who subscribed for this material alone would not hear of its
  // end. Without it, a new material at the same address would inherit their subscriptions.
  Forget(&Interests::materials, material);
}

void Dispatcher::MaterialApplicationCreated(VisMaterialApplication* application) {
  Tell(&Interests::applications, application,
       [&](Subscriber& to) { to.OnMaterialApplicationCreated(application); });
}

void Dispatcher::MaterialApplicationUpdated(VisMaterialApplication* application,
                                            const QORNotification* notification) {
  Tell(&Interests::applications, application,
       [&](Subscriber& to) { to.OnMaterialApplicationUpdated(application, notification); });
}

void Dispatcher::MaterialApplicationDeleted(VisMaterialApplication* application) {
  Tell(&Interests::applications, application,
       [&](Subscriber& to) { to.OnMaterialApplicationDeleted(application); });
  Forget(&Interests::applications, application);
}

void Dispatcher::SubscribeForAllMaterialUpdates(const Subscriber* subscriber) {
  // The flag covers every address, so the set is emptied. Single subscriptions made before are
  // lost and don't return when the flag is cleared.
  _subscribers.Change(subscriber, [](auto& wanted) { wanted.materials = {true, {}}; });
}

void Dispatcher::SubscribeForAllMaterialApplicationUpdates(const Subscriber* subscriber) {
  _subscribers.Change(subscriber, [](auto& wanted) { wanted.applications = {true, {}}; });
}

void Dispatcher::SubscribeForMaterialUpdates(const Subscriber* subscriber,
                                             const QORGraphicMaterial* material) {
  _subscribers.Change(subscriber, [&](auto& wanted) { wanted.materials.some.insert(material); });
}

void Dispatcher::SubscribeForMaterialApplicationUpdates(const Subscriber* subscriber,
                                                        const VisMaterialApplication* application) {
  _subscribers.Change(subscriber, [&](auto& wanted) { wanted.applications.some.insert(application); });
}

void Dispatcher::UnsubscribeForMaterialUpdates(const Subscriber* subscriber,
                                               const QORGraphicMaterial* material) {
  // Has no effect on what the subscriber hears while its flag for all is set.
  _subscribers.Change(subscriber, [&](auto& wanted) { wanted.materials.some.erase(material); });
}

void Dispatcher::UnsubscribeForMaterialApplicationUpdates(const Subscriber* subscriber,
                                                          const VisMaterialApplication* application) {
  _subscribers.Change(subscriber, [&](auto& wanted) { wanted.applications.some.erase(application); });
}

void Dispatcher::UnsubscribeForAllUpdates(const Subscriber* subscriber) {
  // Clears both kinds, flags and sets, but the subscriber stays registered and can subscribe
  // again.
  _subscribers.Change(subscriber, [](auto& wanted) { wanted = {}; });
}
