#pragma once

#include "System/QORCommand.h"

// The one copy of this text that the process keeps for ever: equal texts have equal addresses.
QOR_EXPORT const char* AddStringInDico(const char* text, int = 1);

// A counted message to the main thread. The one who posts it releases his own reference.
class QOR_EXPORT QORThrMessage : public QORBaseUnknown {
  QORDeclareClass;

  explicit QORThrMessage(const char* name = "");
  // Interned: compare it with AddStringInDico of a name, or its text.
  const char* GetName() const { return _name; }

 private:
  const char* _name;
};

// Tells a command that messages have come.
class QOR_EXPORT QORMsgQMultipleMsgsNotif : public QORNotification {
  QORDeclareClass;
};

// Wakes a command on the main thread: after any number of posts it receives one QORMsgQMultipleMsgsNotif.
// The host delivers with ZMOSysMainThreadMsgQ::DispatchPending. The queue may end on any thread, before its
// command.
class QOR_EXPORT QORMainThreadMessageQueue {
 public:
  QORMainThreadMessageQueue(const char* name, QORCommand* destination);
  ~QORMainThreadMessageQueue();
  QORMainThreadMessageQueue(const QORMainThreadMessageQueue&) = delete;
  QORMainThreadMessageQueue& operator=(const QORMainThreadMessageQueue&) = delete;

  // From any thread. The message is only a signal: its content is not kept.
  void Post(QORThrMessage* message);

 private:
  friend class ZMOSysMainThreadMsgQ;

  QORCommand* const _destination;
};

// What other threads have for the main thread. The library has no main loop: its host calls DispatchPending
// from its own, and installs a handler when it wants the messages that are meant for the host.
class QOR_EXPORT ZMOSysMainThreadMsgQ {
 public:
  using Handler = void (*)(const QORThrMessage& message, void* data);

  // Null until the host has installed its handler: messages would pile up unread.
  static ZMOSysMainThreadMsgQ* Instance();
  static void Install(Handler handler, void* data = nullptr);

  // From any thread; keeps a reference until the message is delivered.
  void Post(QORThrMessage* message);

  // Delivers what was posted before the call and answers how many deliveries that were. Does nothing on
  // another thread than the main one.
  static int DispatchPending();
  // A file descriptor that is readable while something waits, for poll and its kin; -1 when there is none.
  static int GetWaitDescriptor();
};
