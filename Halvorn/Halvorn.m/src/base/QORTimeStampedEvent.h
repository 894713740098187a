#pragma once

#include <cstdint>

#include "System/QORNotification.h"

// Tells of something that happened at a certain time; 0 when nobody looked at the clock.
class QOR_EXPORT QORTimeStampedEvent : public QORNotification {
  QORDeclareClass;

  int64_t GetTimeStamp() const { return _timeStamp; }
  void SetTimeStamp(int64_t timeStamp) { _timeStamp = timeStamp; }

 private:
  int64_t _timeStamp = 0;
};

// The end of an action on a viewpoint.
class QOR_EXPORT QORTimeStampedActionEvent : public QORTimeStampedEvent {
  QORDeclareClass;

  enum ContextAction : int32_t { NoAction = 0, Reframed = 1, ProjectionTypeChanged = 2 };

  explicit QORTimeStampedActionEvent(ContextAction action) : _action(action) {}
  ContextAction GetAction() const { return _action; }

 private:
  ContextAction _action;
};
