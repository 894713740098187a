#pragma once

#include "System/QORExport.h"

// Counts the bags that this thread is within, so that no graph overflows the stack. Whatever calls itself for
// the children of a bag holds one, and leaves them out where that is too deep:
//   const QORBagNesting nesting;
//   if (nesting.IsTooDeep()) return;
class QOR_EXPORT QORBagNesting {
 public:
  static constexpr int MaxDepth = 4000;

  // Reports when it is too deep.
  QORBagNesting();
  ~QORBagNesting() { --_depth; }
  QORBagNesting(const QORBagNesting&) = delete;
  QORBagNesting& operator=(const QORBagNesting&) = delete;

  bool IsTooDeep() const { return _depth > MaxDepth; }

 private:
  int& _depth;
};
