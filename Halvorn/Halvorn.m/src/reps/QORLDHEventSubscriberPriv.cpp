/*
 * Passes requests for load and unload callbacks on to the event subscriber that the extended bag
 * keeps. Both methods fetch it anew through _GetEventSubscriber, so the extension has no state of
 * its own.
 */
#include "reps/QORLDHEventSubscriberPriv.h"

#include "System/QORTie.h"
#include "reps/QOR3DLDHReps.h"

QORImplementClass(QORLDHEventSubscriberPriv, QORILDHEventSubscriber, QORMetaClass::DataExtension,
                  "QOR3DLDHBagRep");
QORImplementEvent(QORLDHEventSubscriberPriv, LDH_START_LOAD);
QORImplementEvent(QORLDHEventSubscriberPriv, LDH_END_LOAD);
QORImplementEvent(QORLDHEventSubscriberPriv, LDH_START_UNLOAD);
QORImplementEvent(QORLDHEventSubscriberPriv, LDH_END_UNLOAD);

QORBaseUnknown* CreateBOAQORILDHEventSubscriberQORLDHEventSubscriberPriv(QORBaseUnknown* bag) {
  return QORCreateBOA<QORLDHEventSubscriberPriv>(bag);
}

// The bag may create its subscriber only now, on the first request.
QOREventSubscriber* QORLDHEventSubscriberPriv::_GetEventSubscriber() {
  auto* const bag = dynamic_cast<QOR3DLDHBagRep*>(GetImpl());
  return bag ? bag->GetAndInitializeEventSubscriber() : nullptr;
}

int QORLDHEventSubscriberPriv::AddLDHCallback(void* subscriber, Event event, const QORCallbackMethod& method,
                                              void* data) {
  // In the order of Event.
  constexpr const char* (*Names[])() = {LDH_START_LOAD, LDH_END_LOAD, LDH_START_UNLOAD, LDH_END_UNLOAD};
  // The range is checked before the event serves as an index: EndLoad, which is 1, picks
  // LDH_END_LOAD, and 4 gives 0.
  QOREventSubscriber* const publisher = _GetEventSubscriber();
  return publisher && event >= StartLoad && event <= EndUnload
             ? publisher->AddCallback(subscriber, Names[event](), method, data)
             : 0;
}

// The id alone finds the callback; the subscriber is ignored.
void QORLDHEventSubscriberPriv::RemoveLDHCallback(void*, int id) {
  RemoveCallback(_GetEventSubscriber(), id);
}
