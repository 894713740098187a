/*
 * Turns the symbols that mark points into horizontal runs of pixels around the point. GetPixel
 * decides for a single pixel by simple tests of shape, and Get joins equal neighbours to runs, for
 * all symbols at once on the first call. GetSized makes plain discs and squares of a given width
 * instead, and GetPoint chooses between the two.
 */
#include "SoftSymbol.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace {

constexpr int Small = 4, Large = 6;  // pixels from the middle to the rim
constexpr int SymbolCount = MANIPULATOR_TRIANGLE + 1;

enum Shape { Circle, Square, Diamond, Triangle, Arrow };

bool IsWithin(Shape shape, int radius, int x, int y) {
  switch (shape) {
    case Circle:
      // The limit lies a little above radius * radius, which would leave single pixels sticking
      // out at the four ends. For radius 4 it is 20, so that (4, 2) still belongs to the disc.
      return x * x + y * y <= radius * (radius + 1);
    case Square:
      return std::max(std::abs(x), std::abs(y)) <= radius;
    case Diamond:
      return std::abs(x) + std::abs(y) <= radius;
    case Triangle:  // stands on its side
      // Rows count down, so the tip is on top: for radius 4 it is (0, -4), and the base is row 4
      // with x from -4 to 4.
      return y <= radius && 2 * std::abs(x) <= y + radius;
    case Arrow:  // points to the right
      return x >= -radius && 2 * std::abs(y) <= radius - x;
  }
  return false;
}

// A pixel is on the rim when one of its four direct neighbours is outside. Diagonal neighbours
// don't count, which keeps slanting rims thin.
bool IsOnRim(Shape shape, int radius, int x, int y) {
  return IsWithin(shape, radius, x, y) &&
         !(IsWithin(shape, radius, x - 1, y) && IsWithin(shape, radius, x + 1, y) &&
           IsWithin(shape, radius, x, y - 1) && IsWithin(shape, radius, x, y + 1));
}

}  // namespace

SoftSymbol::Pixel SoftSymbol::GetPixel(int symbol, int x, int y) {
  const bool isPlus = (x == 0 || y == 0) && IsWithin(Square, Small, x, y);
  const bool isCross = std::abs(x) == std::abs(y) && IsWithin(Square, Small, x, y);
  const auto draw = [](bool on) { return on ? On : Off; };
  const auto rim = [=](Shape shape, int radius) { return draw(IsOnRim(shape, radius, x, y)); };
  const auto fill = [=](Shape shape, int radius) { return draw(IsWithin(shape, radius, x, y)); };
  const auto blank = [=](Shape shape) {
    return IsOnRim(shape, Small, x, y) ? On : IsWithin(shape, Small, x, y) ? Blank : Off;
  };
  // What can be dragged has an eye.
  const auto handle = [=](Shape shape) {
    // The eye is five pixels in the form of a plus. In a triangle it sits one row lower, where
    // there is more width around it.
    return IsWithin(Diamond, 1, x, shape == Triangle ? y - 1 : y) ? Blank : fill(shape, Small);
  };
  switch (symbol) {
    case CROSS:
      return draw(isCross);
    case CONCENTRIC:
      return draw(IsOnRim(Circle, Small, x, y) || IsOnRim(Circle, 2, x, y));
    case COINCIDENT:
      return draw(IsOnRim(Square, Small, x, y) || IsOnRim(Square, 2, x, y));
    case FULLCIRCLE:
    case FILLED_CIRCLE:
      return fill(Circle, Small);
    case FULLSQUARE:
    case FILLED_SQUARE:
      return fill(Square, Small);
    case STAR:
      return draw(isPlus || isCross);
    case DOT:
      return fill(Square, 1);
    case SMALLDOT:
      return fill(Square, 0);
    case MISC1:
      return rim(Diamond, Small);
    case MISC2:
      return draw(IsOnRim(Square, Small, x, y) || isCross);
    case FULLCIRCLE2:
      return fill(Circle, Large);
    case FULLSQUARE2:
      return fill(Square, Large);
    case OPEN_ARROW:
      // Without the column at the back, just the two slanting sides are left.
      return draw(IsOnRim(Arrow, Small, x, y) && x > -Small);
    case UNFILLED_ARROW:
      return rim(Arrow, Small);
    case BLANKED_ARROW:
      return blank(Arrow);
    case FILLED_ARROW:
      return fill(Arrow, Small);
    case UNFILLED_CIRCLE:
      return rim(Circle, Small);
    case BLANKED_CIRCLE:
      return blank(Circle);
    case CROSSED_CIRCLE:
      // The cross is cut off at the disc: (3, 3) has 18 and stays, (4, 4) has 32 and goes.
      return draw(IsOnRim(Circle, Small, x, y) || (isCross && IsWithin(Circle, Small, x, y)));
    case BLANKED_SQUARE:
      return blank(Square);
    case BLANKED_TRIANGLE:
      return blank(Triangle);
    case FILLED_TRIANGLE:
      return fill(Triangle, Small);
    case MANIPULATOR_SQUARE:
      return handle(Square);
    case MANIPULATOR_DIAMOND:
      return handle(Diamond);
    case MANIPULATOR_CIRCLE:
      return handle(Circle);
    case MANIPULATOR_TRIANGLE:
      return handle(Triangle);
    default:
      // Whatever has no case of its own becomes a plus, nine pixels across.
      return draw(isPlus);
  }
}

const SoftSymbol::Runs& SoftSymbol::Get(QORSymbolType symbol) {
  static const auto& symbols = *[] {
    auto* const all = new std::array<Runs, SymbolCount>;
    for (int number = 0; number < SymbolCount; ++number) {
      std::vector<Run> runs;
      for (int y = -Large; y <= Large; ++y) {
        // Starting each row with Off makes its first visible pixel open a new run, so a run
        // doesn't continue from the row before.
        Pixel previous = Off;
        for (int x = -Large; x <= Large; ++x) {
          const Pixel pixel = GetPixel(number, x, y);
          if (pixel != Off && pixel == previous)
            ++runs.back().count;
          else if (pixel != Off)
            runs.push_back({x, y, 1, pixel == Blank});
          previous = pixel;
        }
      }
      (*all)[number] = std::make_shared<std::vector<Run>>(std::move(runs));
    }
    return all;
  }();
  // Numbers beyond the table get the entry of NOTUSED.
  return symbols[symbol < SymbolCount ? symbol : NOTUSED];
}

SoftSymbol::Runs SoftSymbol::GetSized(QORSymbolType symbol, float size) {
  constexpr float Largest = 4096;
  // Rounds to the nearest width, at least one pixel. A width of 5 covers -2 to 2, but 4 covers -2
  // to 1, so even widths reach farther to the left and upwards.
  const int width = static_cast<int>(std::clamp(size + 0.5f, 1.0f, Largest)), first = -(width / 2);
  const bool isRound = symbol == FULLCIRCLE || symbol == FULLCIRCLE2 || symbol == FILLED_CIRCLE;
  std::vector<Run> runs;
  for (int row = 0; row < width; ++row) {
    const double fromMiddle = row + 0.5 - width / 2.0;
    const double half = std::sqrt(width * width / 4.0 - fromMiddle * fromMiddle);
    // Leaves out pixels whose centre is outside the circle. For width 5, the first row is 2 from
    // the middle, half is 1.5 and the indent 1, which leaves three pixels; the second row has all
    // five.
    const int indent = isRound ? static_cast<int>(std::ceil(width / 2.0 - half - 0.5)) : 0;
    runs.push_back({first + indent, first + row, width - 2 * indent, false});
  }
  return std::make_shared<std::vector<Run>>(std::move(runs));
}

SoftSymbol::Runs SoftSymbol::GetPoint(unsigned type, float size) {
  const bool isSymbol = type > NOTUSED && type <= MANIPULATOR_TRIANGLE;
  const QORSymbolType symbol = isSymbol ? static_cast<QORSymbolType>(type) : NOTUSED;
  // A size above 0 replaces the drawing of the symbol, of which just round or square remains. With
  // neither symbol nor size this is a single pixel.
  return isSymbol && !(size > 0) ? Get(symbol) : GetSized(symbol, size);
}
