/*
 * Passes each buffer event to the subscribers whose flag asks for all updates.
 */
#include "textures/VisRawBufferNotifDispatcher.h"

VisRawBufferNotifDispatcher* VisRawBufferNotifDispatcher::GetInstance() {
  // Never deleted, so that subscribers with static lifetime can still unregister while the program
  // ends.
  static auto* const dispatcher = new VisRawBufferNotifDispatcher;
  return dispatcher;
}

void VisRawBufferNotifDispatcher::SetAllUpdates(const Subscriber* subscriber, bool on) {
  _subscribers.Change(subscriber, [on](bool& wantsAll) { wantsAll = on; });
}

void VisRawBufferNotifDispatcher::Tell(void (Subscriber::*callback)(VisRawBuffer*), VisRawBuffer* buffer) {
  _subscribers.Tell([](bool wantsAll) { return wantsAll; },
                    [&](Subscriber& subscriber) { (subscriber.*callback)(buffer); });
}
