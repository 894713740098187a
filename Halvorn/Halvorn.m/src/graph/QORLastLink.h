#pragma once

#include <utility>

#include "graph/QORRep.h"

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
