#pragma once

#include "System/QORExport.h"

class QORGraphicPrimitive;

// For owners that share primitives with others: what several hold is not edited in place. Every decrease
// follows an increase.
class QOR_EXPORT QORGPShareCountHandler {
 public:
  static void IncreaseShareCount(QORGraphicPrimitive& gp);
  static void DecreaseShareCount(QORGraphicPrimitive& gp);
};
