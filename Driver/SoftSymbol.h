#pragma once

#include <vector>

#include "primitives/QORGPTypes.h"

// The pixels of the symbols that mark points, as runs around the point. Rows count down.
class SoftSymbol {
 public:
  struct Run {
    int x, y, count;
    bool blank;  // in the colour of the background
  };

  static const std::vector<Run>& Get(QORSymbolType symbol);
  // A disc for round symbols, else a square, of so many pixels across.
  static std::vector<Run> GetSized(QORSymbolType symbol, float size);
  // What the attributes of a primitive say: a symbol or none, and a size or 0.
  static std::vector<Run> GetPoint(unsigned type, float size);

 private:
  enum Pixel { Off, On, Blank };
  static Pixel GetPixel(int symbol, int x, int y);
};
