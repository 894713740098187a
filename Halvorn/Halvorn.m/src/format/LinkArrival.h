#pragma once

#include <atomic>
#include <memory>
#include <thread>

#include "System/QORMutex.h"
#include "System/list.h"

class BodySource;
class QORILockBytes2;
class QORRep;

// What a linked file holds, on its way into the scene. The thread that made it reads the file, without a
// lock, and others that come to the link wait for that. Then the first one that has the scene for itself
// hangs the parts in.
class LinkArrival {
 public:
  LinkArrival();
  LinkArrival(const LinkArrival&) = delete;
  LinkArrival& operator=(const LinkArrival&) = delete;
  // Parts without parents end with it.
  ~LinkArrival();

  // Both answer whether there are parts now. A link that is the root of its file takes the place of a plain
  // one in there.
  bool ReadFile(const QORRep& link, QORILockBytes2* store, const char* path, bool withProxies,
                bool isRootOfFile);
  bool Await();
  bool HasFailed() const { return _state == Failed; }
  // Once it has failed, or the parts have their place and nobody finds bounds without them.
  void End();

  // For whoever holds the mutex of culling.
  list<QORRep> parts;
  list<QORRep> room;                   // empty, with an array for all of them
  std::shared_ptr<BodySource> source;  // of proxies
  bool hasProxies = false;
  bool isHangingIn = false;

 private:
  enum State { BeingRead, Read, Failed };

  void TakeParts(bool isRootOfFile);

  bool _isUnderWay = true;
  QORRep* _root = nullptr;  // unless it is the only part
  const std::thread::id _reader = std::this_thread::get_id();
  std::atomic<State> _state{BeingRead};
};

// For those who look at bounds beside frames: while one lives, no parts take their place, and no bounds go
// out of date by them. Classes of a host may compute bounds, so these wait for each other only while a link
// is on its way.
class QORArrivalLock {
 public:
  QORArrivalLock();
  QORArrivalLock(const QORArrivalLock&) = delete;
  QORArrivalLock& operator=(const QORArrivalLock&) = delete;
  ~QORArrivalLock();

  // Whoever lets parts arrive holds this, and waits before for those that began when no link was on its way.
  static QORMutex& GetMutex();
  static void AwaitOthers();

 private:
  static void Leave();

  bool _isHeld;
};
