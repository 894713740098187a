#pragma once

#include "System/QOREventSubscriber.h"
#include "System/QORNotification.h"

class QORVisFilter;

// What has changed in a filter. All but the first concern annotations.
enum QORFilterNotificationType : int {
  QORFilterModified = 0,
  QORFilterCleared = 1,
  QORFilterAddedToBag = 2,
  QORFilterRemovedFromBag = 3,
  QORFilterPathAdded = 4,
  QORFilterAllPathsAdded = 5,
  QORFilterPathRemoved = 6,
  QORFilterAllPathsRemoved = 7,
  QORFilterPathModified = 8,
  QORFilterInvalidated = 9
};

class QOR_EXPORT QORFilterNotification : public QORNotification {
  QORDeclareClass;

  explicit QORFilterNotification(QORFilterNotificationType type);

  QORFilterNotificationType GetFilterNotificationType() const { return _type; }

 protected:
  ~QORFilterNotification() override;

 private:
  QORFilterNotificationType _type;
};

// Tells the bags that hold a filter of its changes.
class QOR_EXPORT QORFilterEventSender : public QOREventSubscriber {
  QORDeclareClass;

  explicit QORFilterEventSender(QORVisFilter* filter);

  QORVisFilter* GetFilter() const { return _filter; }
  void SendFilterNotification(QORFilterNotificationType type);

 protected:
  ~QORFilterEventSender() override;

 private:
  QORVisFilter* _filter;
};
