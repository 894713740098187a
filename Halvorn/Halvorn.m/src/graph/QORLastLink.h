#pragma once

#include <utility>

#include "System/QORHolder.h"
#include "base/QORVisBaseEnv.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRep.h"

// Whether nothing else holds the rep. Other threads may give it parents meanwhile, and take them away.
inline bool QORHasOnlyLinks(const QORRep& rep) {
  const auto links = [&rep] { return static_cast<uint32_t>(rep.GetNbParents()); };
  if (rep.GetRefCount() != links()) return false;
  const QORParentsLock lock;
  // Each link comes behind its reference, and goes before it.
  const uint32_t count = links();
  return rep.GetRefCount() == count;
}

// Whether a deletion ends the rep, as nobody else holds it.
inline bool QOREndsWhenDestroyed(const QORRep& rep) {
  if (!QORVisBaseEnv::IsQORRepAddRefReleaseMode()) return true;
  const QORParentsLock lock;  // as above
  const uint32_t count = static_cast<uint32_t>(rep.GetNbParents()) + rep.BelongsToGraph();
  return rep.GetRefCount() <= count;  // that of its creation may have been given back
}

// For the deletion of a rep. Where that ends the rep, its content goes before it: a host's own primitives may
// know a rep of his own class, which must still be whole. False if they have deleted it themselves.
inline bool QOREndContent(QORRep& rep, auto&& end) {
  if (!QOREndsWhenDestroyed(rep)) return true;
  rep.AddRef();
  end();
  return rep.Release() != 0;
}

// For whoever takes a rep out of its bags and goes on with it. Null where the reference of its creation is
// still there. Once that was given back, as by a deletion that was undone, whoever holds the rep last ends
// it, on any thread.
inline QORHolder<QORRep> QORHoldLeaving(QORRep& rep) {
  if (!QORVisBaseEnv::IsQORRepAddRefReleaseMode()) return nullptr;
  // Whoever gave that back by Release told nobody.
  if (QORHasOnlyLinks(rep)) rep.SetBelongsToGraph(false);
  return QORHold(rep.BelongsToGraph() ? nullptr : &rep);
}

// While it lives, tells whether this thread takes the last parent from the rep. Bags on several threads may
// let go of one at once; only one of them ends it, and the others must not look at it again.
class QORLastLink {
 public:
  explicit QORLastLink(const QORRep& rep) : _rep(&rep), _outer(std::exchange(innermost, this)) {}
  QORLastLink(const QORLastLink&) = delete;
  QORLastLink& operator=(const QORLastLink&) = delete;
  ~QORLastLink() { innermost = _outer; }

  // Not when an observer that heard of it has given the rep another one.
  bool IsGone() const { return _isGone && _rep->GetNbParents() == 0; }
  // By the rep, before anybody can give it another parent.
  static void TellGone(const QORRep& rep) {
    if (innermost && innermost->_rep == &rep) innermost->_isGone = true;
  }

 private:
  static inline constinit thread_local QORLastLink* innermost = nullptr;

  const QORRep* const _rep;
  QORLastLink* const _outer;
  bool _isGone = false;
};
