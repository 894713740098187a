#pragma once

#include <utility>

// While it lives, this thread links bags only to children that they don't have yet, and nobody looks for
// them. Where many bags share many reps, that would take longer than everything else.
class QORDistinctChildren {
 public:
  QORDistinctChildren() : _former(std::exchange(areCertain, true)) {}
  QORDistinctChildren(const QORDistinctChildren&) = delete;
  QORDistinctChildren& operator=(const QORDistinctChildren&) = delete;
  ~QORDistinctChildren() { areCertain = _former; }

  static bool AreCertain() { return areCertain; }

 private:
  static inline constinit thread_local bool areCertain = false;

  const bool _former;
};
