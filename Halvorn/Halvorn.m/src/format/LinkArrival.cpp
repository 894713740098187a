#include "format/LinkArrival.h"

#include <utility>

#include "System/QORCheck.h"
#include "format/BodySource.h"
#include "format/HeldFile.h"
#include "format/RepSubstitutes.h"
#include "graph/QORBagChildren.h"
#include "graph/QORRepWeakRef.h"
#include "reps/QOR3DBagRep.h"

static constinit thread_local bool isReading = false;

// Those that are under way, and who looks at bounds without the mutex.
static constinit std::atomic<int> arrivals{0}, lookers{0};
static constinit thread_local int ownLooks = 0;

QORMutex& QORArrivalLock::GetMutex() {
  static constinit QORMutex mutex;
  return mutex;
}

QORArrivalLock::QORArrivalLock() {
  ++lookers;
  ++ownLooks;
  _isHeld = arrivals != 0;
  if (!_isHeld) return;
  Leave();
  GetMutex().Lock();
}

QORArrivalLock::~QORArrivalLock() {
  _isHeld ? static_cast<void>(GetMutex().Unlock()) : Leave();
}

void QORArrivalLock::Leave() {
  --ownLooks;
  --lookers;
  lookers.notify_all();
}

void QORArrivalLock::AwaitOthers() {
  // None is under way any more once another thread has hung the parts in.
  for (int count; arrivals != 0 && (count = lookers) != ownLooks;) lookers.wait(count);
}

LinkArrival::LinkArrival() {
  ++arrivals;
}

void LinkArrival::End() {
  if (std::exchange(_isUnderWay, false)) --arrivals;
}

LinkArrival::~LinkArrival() {
  End();
  for (QORRep* const part : parts)
    if (part->GetNbParents() == 0) part->Destroy();
  if (_root) _root->Destroy();
}

bool LinkArrival::ReadFile(const QORRep& link, QORILockBytes2* store, const char* path, bool withProxies,
                           bool isRootOfFile) {
  struct Reading {  // ends also when there is no memory
    explicit Reading(LinkArrival& arrival) : arrival(arrival) {}
    ~Reading() {
      isReading = wasReading;
      if (result == Failed) arrival.End();
      arrival._state = result;
      arrival._state.notify_all();
    }
    LinkArrival& arrival;
    const bool wasReading = std::exchange(isReading, true);  // when a host hears of something in there
    State result = Failed;
  } reading(*this);
  auto file = std::make_shared<HeldFile>(store, path);
  _root = QORReadHeldFile(*file);
  if (!_root) return false;
  if (!_root->IsA3DRep()) {
    QORBagChildren::Tell(E_FAIL, link, _root);
    std::exchange(_root, nullptr)->Destroy();
    return false;
  }
  hasProxies = withProxies;
  if (withProxies) {
    const QORRep_WR root(_root);  // which may be a body itself
    source = BodySource::MakeProxies(std::move(file), RepSubstitutes::FindBodies(*_root), nullptr);
    _root = root.GiveRep();
  }
  TakeParts(isRootOfFile);
  reading.result = Read;
  return true;
}

void LinkArrival::TakeParts(bool isRootOfFile) {
  if (isRootOfFile && _root->GetMetaObject() == QOR3DBagRep::MetaObject()) {
    parts = *_root->GetChildren();
    _root->Empty();
  } else {
    parts.Append(_root);
    _root = nullptr;
  }
  room = parts;
  while (room.Size() != 0) room.RemoveAt(room.Size() - 1);
}

bool LinkArrival::Await() {
  // The other one may come to wait for what this thread reads.
  if (isReading && _state == BeingRead) {
    if (_reader != std::this_thread::get_id())
      CheckFailure__("A linked file is left out that another thread reads, as this one reads a file, too",
                     __FILE__, __LINE__);
    return false;
  }
  _state.wait(BeingRead);
  return _state == Read;
}
