/*
 * Sends a filter's changes to those who subscribed to its event sender. SendFilterNotification
 * wraps the type in a short-lived notification and dispatches it with the sender itself as the
 * source.
 */
#include "filters/QORFilterNotification.h"

#include "System/QORCallbackManager.h"
#include "System/QORNewOrThrow.h"

QORImplementClass(QORFilterNotification, QORNotification);
QORImplementClass(QORFilterEventSender, QOREventSubscriber);

QORFilterNotification::QORFilterNotification(QORFilterNotificationType type) : _type(type) {}

QORFilterNotification::~QORFilterNotification() = default;

QORFilterEventSender::QORFilterEventSender(QORVisFilter* filter) : _filter(filter) {}

QORFilterEventSender::~QORFilterEventSender() = default;

void QORFilterEventSender::SendFilterNotification(QORFilterNotificationType type) {
  QORCallbackManager* const manager = GetExistingCallbackManager();
  // Without a callback manager there is nobody to tell, so nothing is allocated.
  if (!manager) return;
  QORFilterNotification* const notification = QORNewOrThrow<QORFilterNotification>(type);
  manager->DispatchCallbacks(nullptr, notification, this);
  notification->Release();
}
