#pragma once

#include "System/QORExport.h"

class QORGraphicPrimitive;

// For owners that share primitives with others: what several hold is not edited in place. Every decrease
// follows an increase.
class QOR_EXPORT QORGPShareCountHandler {
 public:
  static void IncreaseShareCount(QORGraphicPrimitive& gp);
  static void DecreaseShareCount(QORGraphicPrimitive& gp);
  // The same for each place that a primitive has in a custom rep. It only counts from the second one on: most
  // have one place, and are edited without naming the rep.
  static void EnterSlot(QORGraphicPrimitive& gp);
  static void LeaveSlot(QORGraphicPrimitive& gp);
  // With the first place in a custom rep.
  static unsigned CountHolders(const QORGraphicPrimitive& gp);
};
