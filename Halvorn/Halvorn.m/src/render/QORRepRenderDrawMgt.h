#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Small numbers for the draws that run at the same time in the process. A host takes one before each draw and
// gives it back afterwards, from any thread.
class QOR_EXPORT QORRepRenderDrawMgt {
 public:
  static constexpr unsigned MaxDraws = 50;

  QORRepRenderDrawMgt() = delete;

  // The smallest free one, from 1; 0 when all are taken.
  static unsigned PushDraw();
  static void PopDraw(unsigned id);
  // How often it has been taken: the lowest bit tells alternate uses apart.
  static int32_t IsUsedOddTimes(unsigned id);
};
