/*
 * Hands out places by best fit from a list of free rectangles, which Reset starts with a single
 * one and Pack cuts up until the next Reset, as pieces are never joined again.
 */
#include "texturefonts/QORVisRectPacker.h"

#include <algorithm>
#include <climits>

void QORVisRectPacker::Reset(int width, int height) {
  _free.assign(1, {0, 0, width, height});
}

bool QORVisRectPacker::Pack(int width, int height, int* place) {
  const auto answer = [&](int x, int y) {
    const int values[] = {x, y, width, height};
    std::copy_n(values, 4, place);
    return true;
  };
  if (width == 0 || height == 0) return answer(0, 0);

  // The one whose width or height is matched best.
  Rectangle* best = nullptr;
  int bestRest = INT_MAX;
  for (Rectangle& free : _free) {
    const int rest = std::min(free.width - width, free.height - height);
    if (rest < 0 || rest >= bestRest) continue;
    best = &free;
    bestRest = rest;
    if (rest == 0) break;
  }
  if (!best) return false;

  const Rectangle taken = *best;
  const bool isWide = taken.width > taken.height;
  // The cut runs so that a wide place keeps its full height beside: 30 by 20 taken from 100 by 50
  // leaves 70 by 50 beside and 30 by 30 behind.
  const Rectangle beside = {taken.x + width, taken.y, taken.width - width, isWide ? taken.height : height};
  const Rectangle behind = {taken.x, taken.y + height, isWide ? width : taken.width, taken.height - height};
  const auto isEmpty = [](const Rectangle& r) { return r.width == 0 || r.height == 0; };
  *best = isEmpty(behind) ? beside : behind;
  if (!isEmpty(beside) && !isEmpty(behind)) _free.push_back(beside);
  return answer(taken.x, taken.y);
}
