#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "SoftLanes.h"
#include "SoftRaster.h"

// Which pixels a triangle covers: those whose centres it holds. Edge functions are 0 or more inside, at the
// centre of the first pixel and with their steps.
struct SoftCoverage {
  using Vertex = SoftRaster::Vertex;

  // False when there is nothing to draw. What can't be drawn four pixels at a time is never small.
  bool Find(const Vertex& a, const Vertex& b, const Vertex& c, const SoftRaster::Rectangle& clip,
            SoftRaster::Rows rows, int width, bool takesBlocks);
  // For a small triangle: calls `visit` with each row, the first of four columns in it, and those that it
  // covers there from x on.
  template <class Visit>
  void ForEachRow(int x, Visit visit) const;
  // Calls `visit` with each row, and the first and the last column in it.
  template <class Visit>
  void ForEachSpan(Visit visit) const;
  // Of the longest side, in square pixels.
  double GetSquareLength() const {
    const int64_t bcX = acX - abX, bcY = acY - abY;
    const int64_t square = std::max({abX * abX + abY * abY, acX * acX + acY * acY, bcX * bcX + bcY * bcY});
    return static_cast<double>(square) / (SoftRaster::Subpixels * SoftRaster::Subpixels);
  }

  int left, top, right, bottom;  // the last two are outside
  int firstRow, lastRow;         // to be drawn; the last one is outside
  int lastBlock;                 // where the last four pixels of a row begin
  int64_t edge[3], edgeX[3], edgeY[3];
  int64_t abX, abY, acX, acY, area;
  bool isSmall;  // its edge functions fit in 32 bits
  bool isTiny;   // and four columns hold it

 private:
  class Bound;
};

// Bound of a row on one edge, stepped from row to row without rounding.
class SoftCoverage::Bound {
 public:
  // ceil(numerator / divisor), where the numerator grows by `step` with each row.
  Bound(int64_t numerator, int64_t step, int64_t divisor) : _divisor(divisor) {
    Divide(numerator, divisor, _value, _rest);
    Divide(step, divisor, _valueStep, _restStep);
  }

  int64_t Get() const { return _value; }
  void Step() {
    _value += _valueStep;
    _rest += _restStep;
    if (_rest >= _divisor) {
      _rest -= _divisor;
      --_value;
    }
  }

 private:
  // numerator = value * divisor - rest, with a rest from 0 up to the divisor.
  static void Divide(int64_t numerator, int64_t divisor, int64_t& value, int64_t& rest) {
    value = numerator / divisor;
    if (numerator % divisor > 0) ++value;
    rest = value * divisor - numerator;
  }

  int64_t _value, _rest;
  int64_t _valueStep, _restStep;
  int64_t _divisor;
};

inline bool SoftCoverage::Find(const Vertex& a, const Vertex& b, const Vertex& c,
                               const SoftRaster::Rectangle& clip, SoftRaster::Rows rows, int width,
                               bool takesBlocks) {
  constexpr int Subpixels = SoftRaster::Subpixels, Half = Subpixels / 2, Lanes = SoftLanes::Lanes;
  left = std::max(SoftRaster::GetFirstPixel(std::min({a.x, b.x, c.x})), clip.left);
  right = std::min(SoftRaster::GetFirstPixel(std::max({a.x, b.x, c.x})), clip.right);
  top = std::max(SoftRaster::GetFirstPixel(std::min({a.y, b.y, c.y})), clip.top);
  bottom = std::min(SoftRaster::GetFirstPixel(std::max({a.y, b.y, c.y})), clip.bottom);
  firstRow = std::max(top, rows.top);
  lastRow = std::min(bottom, rows.bottom);
  if (left >= right || firstRow >= lastRow) return false;  // also all between the centres of pixels

  abX = int64_t{b.x} - a.x, abY = int64_t{b.y} - a.y;
  acX = int64_t{c.x} - a.x, acY = int64_t{c.y} - a.y;
  area = abX * acY - acX * abY;
  if (area == 0) return false;

  const Vertex* corners[4] = {&a, &b, &c, &a};
  if (area < 0) std::swap(corners[1], corners[2]);
  const int64_t x = int64_t{left} * Subpixels + Half, y = int64_t{top} * Subpixels + Half;
  for (int i = 0; i < 3; ++i) {
    const Vertex& from = *corners[i];
    const int64_t dx = int64_t{corners[i + 1]->x} - from.x, dy = int64_t{corners[i + 1]->y} - from.y;
    // A centre on an edge belongs to the triangle to the right of it or below it.
    const int64_t excluded = dy < 0 || (dy == 0 && dx > 0) ? 0 : 1;
    edge[i] = dx * (y - from.y) - dy * (x - from.x) - excluded;
    edgeX[i] = -dy * Subpixels;
    edgeY[i] = dx * Subpixels;
  }

  constexpr int64_t SmallSize = 64 * Subpixels;
  lastBlock = std::max(width - Lanes, 0);
  isSmall = takesBlocks && right - left <= 4 * Lanes &&
            std::max({std::abs(abX), std::abs(abY), std::abs(acX), std::abs(acY)}) <= SmallSize;
  isTiny = isSmall && right - left <= Lanes;
  return true;
}

template <class Visit>
inline void SoftCoverage::ForEachRow(int from, Visit visit) const {
  using namespace SoftLanes;
  const int x = std::min(from, lastBlock);
  const Ints isInBox = (Lane + x < right) & (Lane + x >= from);
  const auto start = [&](int i) {
    const int32_t step = static_cast<int32_t>(edgeX[i]);
    const auto first = static_cast<int32_t>(edge[i] + edgeY[i] * (firstRow - top));
    return first + step * (x - left) + Lane * step;
  };
  const auto getStep = [&](int i) { return Ints{} + static_cast<int32_t>(edgeY[i]); };
  const Ints stepA = getStep(0), stepB = getStep(1), stepC = getStep(2);
  Ints a = start(0), b = start(1), c = start(2);
  for (int y = firstRow; y < lastRow; ++y) {
    visit(x, y, isInBox & ~((a | b | c) >> 31));
    a += stepA, b += stepB, c += stepC;
  }
}

template <class Visit>
inline void SoftCoverage::ForEachSpan(Visit visit) const {
  // An edge bounds a row on the left where its function rises, else on the right. Level edges bound no row:
  // the box does.
  const int64_t skipped = firstRow - top;
  Bound lefts[2] = {{0, 0, 1}, {0, 0, 1}};
  Bound rights[2] = {{right - left, 0, 1}, {right - left, 0, 1}};
  int leftCount = 0, rightCount = 0;
  for (int i = 0; i < 3; ++i) {
    const int64_t first = edge[i] + edgeY[i] * skipped;
    if (edgeX[i] > 0) lefts[leftCount++] = Bound(-first, -edgeY[i], edgeX[i]);
    if (edgeX[i] < 0) rights[rightCount++] = Bound(first + 1, edgeY[i], -edgeX[i]);
  }
  for (int y = firstRow; y < lastRow; ++y) {
    const int64_t from = std::max({lefts[0].Get(), lefts[1].Get(), int64_t{0}});
    const int64_t to = std::min({rights[0].Get(), rights[1].Get(), int64_t{right - left}});
    if (from < to) visit(y, left + static_cast<int>(from), left + static_cast<int>(to));
    for (Bound& bound : lefts) bound.Step();
    for (Bound& bound : rights) bound.Step();
  }
}
