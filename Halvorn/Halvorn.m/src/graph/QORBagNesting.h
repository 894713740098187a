#pragma once

#include "System/QORExport.h"

#ifdef __SANITIZE_ADDRESS__
inline constexpr int QORMaxBagDepth = 2000;  // the check takes much more of the stack for each
#else
inline constexpr int QORMaxBagDepth = 4000;
#endif

// Counts the bags that this thread is within, so that no graph overflows the stack. Whatever calls itself for
// the children of a bag holds one, and leaves them out where that is too deep:
//   const QORBagNesting nesting;
//   if (nesting.IsTooDeep()) return;
class QOR_EXPORT QORBagNesting {
 public:
  static constexpr int MaxDepth = QORMaxBagDepth;

  // Reports when it is too deep.
  QORBagNesting();
  ~QORBagNesting() { --_depth; }
  QORBagNesting(const QORBagNesting&) = delete;
  QORBagNesting& operator=(const QORBagNesting&) = delete;

  bool IsTooDeep() const { return _depth > MaxDepth; }

 private:
  int& _depth;
};
