#pragma once

#include <mutex>
#include <shared_mutex>
#include <unordered_set>
#include <utility>
#include <vector>

#include "System/QORHolder.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"

// How the scene model remembers reps and gets from one to another.

// A rep that may be destroyed elsewhere, or leave its place to another one. Its address stays known, since
// tables are ordered by it.
class QORSGRepLink {
 public:
  explicit QORSGRepLink(QORRep* rep = nullptr) : _address(rep), _weak(rep) {}

  QORRep* GetAddress() const { return _address; }
  // Null, or another one, when the rep has left its address.
  QORRep* GetRep() const { return _weak.GiveRep(); }
  bool IsGone() const { return GetRep() != _address; }
  // To what has taken the rep's place. Others may end that meanwhile: it isn't looked at.
  bool Follow() {
    QORRep* const rep = GetRep();
    if (rep) _address = rep;
    return rep != nullptr;
  }
  // For what other threads may hold last, and end meanwhile.
  QORHolder<QORRep> Hold() const { return QORHolder<QORRep>(_weak.LockRep()); }

 private:
  QORRep* _address;
  QORRep_WR _weak;
};

// Tells a table that is ordered by addresses when reps have taken the places of others.
class QORSGSuccessions {
 public:
  bool HaveCome() const { return _followed != QORGraphRevision::Successions.Get(); }
  void Follow(auto&& putInOrder) {
    const uint64_t revision = QORGraphRevision::Successions.Get();
    if (std::exchange(_followed, revision) != revision) putInOrder();
  }

 private:
  uint64_t _followed = 0;
};

// Any number of threads may read a table at once, as long as each of them holds what this gives. Who finds
// that something must be made or tidied first does it, and reads, while the others wait. A reader calls
// nothing that may ask the same table.
class QORSGReaders {
 public:
  struct Lock {
    std::shared_lock<std::shared_mutex> together;
    std::unique_lock<std::shared_mutex> alone;
  };
  Lock Enter() { return {std::shared_lock(_mutex), {}}; }
  Lock Enter(auto&& isReady, auto&& prepare) {
    Lock lock = Enter();
    if (isReady()) return lock;
    lock.together.unlock();
    lock.alone = std::unique_lock(_mutex);
    prepare();
    return lock;
  }

 private:
  std::shared_mutex _mutex;
};

inline unsigned QORSGCountChildren(QORRep& rep) {
  const list<QORRep>* const children = rep.GetChildren();
  return children ? children->Size() : 0;
}

// Positions count as a bag's iteration does, from the child that was added last. Null beyond the children.
inline QORRep* QORSGGetChild(QORRep& rep, unsigned position) {
  const list<QORRep>* const children = rep.GetChildren();
  const unsigned count = children ? children->Size() : 0;
  return position < count ? (*children)[static_cast<int>(count - 1 - position)] : nullptr;
}

// Whether `ancestor` is the rep or lies above it. `nextParent(rep, cursor)` gives the parents of a rep one by
// one, for a cursor that starts at 0, and then null. No rep is met twice.
bool QORSGLeadsUpTo(QORRep* rep, const QORRep* ancestor, auto&& nextParent) {
  // Nearly always the first parents lead there.
  constexpr int UsualDepth = 1000;
  QORRep* above = rep;
  for (int depth = 0; above && depth < UsualDepth; ++depth) {
    if (above == ancestor) return true;
    int cursor = 0;
    above = nextParent(*above, cursor);
  }
  if (!rep) return false;
  std::vector<std::pair<QORRep*, int>> path{{rep, 0}};
  std::unordered_set<const QORRep*> seen;
  while (!path.empty()) {
    QORRep* const parent = nextParent(*path.back().first, path.back().second);
    if (!parent) {
      path.pop_back();
    } else if (parent == ancestor) {
      return true;
    } else if (seen.insert(parent).second) {
      path.emplace_back(parent, 0);
    }
  }
  return false;
}

// The parents of a part that is shared by thousands come scattered: where many of them have left the graph,
// one after the other, the next that is still there is soon found.
inline QORRep* QORSGGetScatteredParent(QORRep& rep, int& cursor) {
  constexpr uint64_t Stride = 2654435761;  // a prime, so that each comes once
  const uint64_t count = rep.QORRep::GetNbParents();
  const uint64_t index = cursor++;
  return index < count ? rep.QORRep::GetRepParents(static_cast<int>(index * Stride % count)) : nullptr;
}

inline bool QORSGLeadsUpTo(QORRep* rep, const QORRep* ancestor) {
  const QORParentsLock lock;  // other threads may be ending bags above it
  return QORSGLeadsUpTo(rep, ancestor, QORSGGetScatteredParent);
}
