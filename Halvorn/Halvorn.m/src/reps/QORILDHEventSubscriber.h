#pragma once

#include "System/QOREventSubscriber.h"
#include "System/QORHandler.h"

// Tells when a bag that loads on demand begins and ends to load and to unload.
class QOR_EXPORT QORILDHEventSubscriber : public QORBaseUnknown {
  QORDeclareClass;

  enum Event : int32_t { StartLoad = 0, EndLoad = 1, StartUnload = 2, EndUnload = 3 };

  // The id of the callback; 0 when it is refused.
  virtual int AddLDHCallback(void* subscriber, Event event, const QORCallbackMethod& method, void* data) = 0;
  virtual void RemoveLDHCallback(void* subscriber, int id) = 0;
};
using QORILDHEventSubscriber_var = QORHandler<QORILDHEventSubscriber>;
