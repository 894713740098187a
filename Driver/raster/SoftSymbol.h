#pragma once

#include <memory>
#include <vector>

#include "primitives/QORGPTypes.h"

// The pixels of the symbols that mark points, as runs around the point. Rows count down.
class SoftSymbol {
 public:
  struct Run {
    int x, y, count;
    bool blank;  // in the colour of the background
  };

  using Runs = std::shared_ptr<const std::vector<Run>>;

  static const Runs& Get(QORSymbolType symbol);
  // A disc for round symbols, else a square, of so many pixels across.
  static Runs GetSized(QORSymbolType symbol, float size);
  // What the attributes of a primitive say: a symbol or none, and a size or 0.
  static Runs GetPoint(unsigned type, float size);

 private:
  enum Pixel { Off, On, Blank };
  static Pixel GetPixel(int symbol, int x, int y);
};
