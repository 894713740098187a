#include "textures/VisRawBufferNotifDispatcher.h"

#include <algorithm>
#include <mutex>

#include "System/QORFatalError.h"

VisRawBufferNotifDispatcher* VisRawBufferNotifDispatcher::GetInstance() {
  static auto* const dispatcher = new VisRawBufferNotifDispatcher;
  return dispatcher;
}

auto VisRawBufferNotifDispatcher::FindSubscriber(const Subscriber* subscriber)
    -> std::vector<Registration>::iterator {
  return std::ranges::find(_registrations, subscriber, &Registration::subscriber);
}

void VisRawBufferNotifDispatcher::RegisterSubscriber(Subscriber* subscriber) {
  const std::lock_guard lock(_mutex);
  _registrations.push_back({subscriber, false});
}

void VisRawBufferNotifDispatcher::UnregisterSubscriber(const Subscriber* subscriber) {
  const std::lock_guard lock(_mutex);
  if (const auto found = FindSubscriber(subscriber); found != _registrations.end())
    _registrations.erase(found);
}

void VisRawBufferNotifDispatcher::SetAllUpdates(const Subscriber* subscriber, bool on) {
  const std::lock_guard lock(_mutex);
  if (const auto found = FindSubscriber(subscriber); found != _registrations.end()) found->allUpdates = on;
}

void VisRawBufferNotifDispatcher::Tell(void (Subscriber::*callback)(VisRawBuffer*), VisRawBuffer* buffer) {
  const std::shared_lock lock(_mutex);
  for (const Registration& r : _registrations) {
    QORAssertFatal(r.subscriber != nullptr);
    if (r.allUpdates) (r.subscriber->*callback)(buffer);
  }
}
