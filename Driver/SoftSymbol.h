#pragma once

#include <algorithm>
#include <cstdlib>

#include "primitives/QORGPTypes.h"

// The pixels of the symbols that mark points.
struct SoftSymbol {
  static int GetRadius(QORSymbolType symbol) {
    switch (symbol) {
      case SMALLDOT:
        return 0;
      case DOT:
        return 1;
      case FULLCIRCLE2:
      case FULLSQUARE2:
        return 6;
      default:
        return 4;
    }
  }

  // For a pixel at this distance from the centre, within the radius.
  static bool IsSet(QORSymbolType symbol, int x, int y) {
    const int square = x * x + y * y, side = std::max(std::abs(x), std::abs(y));
    const bool isPlus = x == 0 || y == 0, isCross = std::abs(x) == std::abs(y);
    switch (symbol) {
      case CROSS:
        return isCross;
      case CONCENTRIC:
        return (square >= 13 && square <= 20) || (square >= 3 && square <= 5);
      case COINCIDENT:
        return side == 4 || side == 2;
      case FULLCIRCLE:
        return square <= 20;
      case FULLCIRCLE2:
        return square <= 42;
      case STAR:
        return isPlus || isCross;
      case DOT:
      case SMALLDOT:
      case FULLSQUARE:
      case FULLSQUARE2:
        return true;
      default:
        return isPlus;
    }
  }
};
