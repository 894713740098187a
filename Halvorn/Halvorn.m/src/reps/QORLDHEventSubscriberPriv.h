/*
 * Declares an extension that holds no data and reaches the publisher of its bag on each call.
 */
#pragma once

#include "reps/QORILDHEventSubscriber.h"

// How a QOR3DLDHBagRep answers QORILDHEventSubscriber.
class QOR_EXPORT QORLDHEventSubscriberPriv : public QORILDHEventSubscriber {
  QORDeclareClass;

  int AddLDHCallback(void* subscriber, Event event, const QORCallbackMethod& method, void* data) override;
  void RemoveLDHCallback(void* subscriber, int id) override;
  // Null when the extension stands alone.
  QOREventSubscriber* _GetEventSubscriber();

  // These name the events for the publisher; AddLDHCallback picks one by its Event value.
  static const char* LDH_START_LOAD();
  static const char* LDH_END_LOAD();
  static const char* LDH_START_UNLOAD();
  static const char* LDH_END_UNLOAD();
};

QORBaseUnknown* CreateBOAQORILDHEventSubscriberQORLDHEventSubscriberPriv(QORBaseUnknown* bag);
