#include "materials/VisMaterialNotifDispatcher.h"

#include <algorithm>

using Dispatcher = VisMaterialNotifDispatcher;

Dispatcher& Dispatcher::GetInstance() {
  static auto& instance = *new Dispatcher;
  return instance;
}

void Dispatcher::RegisterSubscriber(Subscriber* subscriber) {
  if (!subscriber) return;
  const std::lock_guard lock(_mutex);
  _subscribers.push_back({subscriber, ++_lastSerial, {}, {}});
  _isEmpty = false;
}

void Dispatcher::UnregisterSubscriber(const Subscriber* subscriber) {
  const std::lock_guard lock(_mutex);
  const auto entry = std::ranges::find(_subscribers, subscriber, &RegisteredSubscriber::subscriber);
  if (entry != _subscribers.end()) _subscribers.erase(entry);
  _isEmpty = _subscribers.empty();
}

void Dispatcher::ApplyToRegisteredSubscriber(const Subscriber* subscriber, auto&& modification) {
  const std::lock_guard lock(_mutex);
  const auto entry = std::ranges::find(_subscribers, subscriber, &RegisteredSubscriber::subscriber);
  if (entry != _subscribers.end()) modification(*entry);
}

// Nobody is called under the lock, so the list is searched anew for each: for the next one after the last.
void Dispatcher::ApplyToSubscribers(Kind kind, const void* object, bool ends, auto&& action) {
  if (_isEmpty) return;
  std::unique_lock lock(_mutex);
  const uint64_t last = _lastSerial;
  for (uint64_t told = 0;;) {
    const auto next = std::ranges::find_if(_subscribers, [&](const RegisteredSubscriber& entry) {
      return entry.serial > told && ((entry.*kind).all || (entry.*kind).some.contains(object));
    });
    if (next == _subscribers.end() || next->serial > last) break;
    told = next->serial;
    Subscriber& subscriber = *next->subscriber;
    lock.unlock();
    action(subscriber);
    lock.lock();
  }
  if (!ends) return;
  for (RegisteredSubscriber& entry : _subscribers) (entry.*kind).some.erase(object);
}

void Dispatcher::MaterialCreated(QORGraphicMaterial* material) {
  ApplyToSubscribers(&RegisteredSubscriber::materials, material, false,
                     [&](Subscriber& to) { to.OnMaterialCreated(material); });
}

void Dispatcher::MaterialUpdated(QORGraphicMaterial* material, const QORNotification* notification) {
  ApplyToSubscribers(&RegisteredSubscriber::materials, material, false,
                     [&](Subscriber& to) { to.OnMaterialUpdated(material, notification); });
}

void Dispatcher::MaterialDeleted(QORGraphicMaterial* material) {
  ApplyToSubscribers(&RegisteredSubscriber::materials, material, true,
                     [&](Subscriber& to) { to.OnMaterialDeleted(material); });
}

void Dispatcher::MaterialApplicationCreated(VisMaterialApplication* application) {
  ApplyToSubscribers(&RegisteredSubscriber::applications, application, false,
                     [&](Subscriber& to) { to.OnMaterialApplicationCreated(application); });
}

void Dispatcher::MaterialApplicationUpdated(VisMaterialApplication* application,
                                            const QORNotification* notification) {
  ApplyToSubscribers(&RegisteredSubscriber::applications, application, false,
                     [&](Subscriber& to) { to.OnMaterialApplicationUpdated(application, notification); });
}

void Dispatcher::MaterialApplicationDeleted(VisMaterialApplication* application) {
  ApplyToSubscribers(&RegisteredSubscriber::applications, application, true,
                     [&](Subscriber& to) { to.OnMaterialApplicationDeleted(application); });
}

void Dispatcher::SubscribeForAllMaterialUpdates(const Subscriber* subscriber) {
  ApplyToRegisteredSubscriber(subscriber, [](auto& entry) { entry.materials = {true, {}}; });
}

void Dispatcher::SubscribeForAllMaterialApplicationUpdates(const Subscriber* subscriber) {
  ApplyToRegisteredSubscriber(subscriber, [](auto& entry) { entry.applications = {true, {}}; });
}

void Dispatcher::SubscribeForMaterialUpdates(const Subscriber* subscriber,
                                             const QORGraphicMaterial* material) {
  ApplyToRegisteredSubscriber(subscriber, [&](auto& entry) { entry.materials.some.insert(material); });
}

void Dispatcher::SubscribeForMaterialApplicationUpdates(const Subscriber* subscriber,
                                                        const VisMaterialApplication* application) {
  ApplyToRegisteredSubscriber(subscriber, [&](auto& entry) { entry.applications.some.insert(application); });
}

void Dispatcher::UnsubscribeForMaterialUpdates(const Subscriber* subscriber,
                                               const QORGraphicMaterial* material) {
  ApplyToRegisteredSubscriber(subscriber, [&](auto& entry) { entry.materials.some.erase(material); });
}

void Dispatcher::UnsubscribeForMaterialApplicationUpdates(const Subscriber* subscriber,
                                                          const VisMaterialApplication* application) {
  ApplyToRegisteredSubscriber(subscriber, [&](auto& entry) { entry.applications.some.erase(application); });
}

void Dispatcher::UnsubscribeForAllUpdates(const Subscriber* subscriber) {
  ApplyToRegisteredSubscriber(subscriber, [](auto& entry) { entry.materials = entry.applications = {}; });
}
