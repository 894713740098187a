#pragma once

#include "System/QOREventSubscriber.h"
#include "System/QORString.h"

// An object that answers notifications on the main thread.
class QOR_EXPORT QORCommand : public QOREventSubscriber {
  QORDeclareClass;

  QORCommand(QORCommand* parent, const QORString& name) : _parent(parent), _name(name) {}

  QORCommand* GetParent() const { return _parent; }
  const QORString& GetName() const { return _name; }

  // Has this command call its method for each notification of this class that the publisher sends, or that
  // reaches the command itself when the publisher is null. Answers the id of the callback, 0 when it failed.
  template <class S>
  int AddAnalyseNotificationCB(QOREventSubscriber* publisher, const char* notificationClass,
                               void (S::*method)(const char*, void*, QORNotification*, void*, int),
                               void* data = nullptr) {
    return ::AddCallback(static_cast<S*>(this), publisher ? publisher : this, notificationClass, method,
                         data);
  }

 private:
  QORCommand* _parent;
  QORString _name;
};
