#pragma once

#include <span>
#include <vector>

#include "picking/QORPickPath.h"

class QORSupport;
template <class T>
class list;

struct QORPixelWindow {
  float left, top, right, bottom;  // from the upper left corner
};

// Whether an ordinary frame shows some pixel of each path in the window: a frame is drawn where the path is
// the colour, or else rays look through its pixels. Empty without a graphics driver.
std::vector<bool> QORFindSeenPaths(const QORSupport& support, const list<QORViewpoint>& viewpoints,
                                   std::span<QORPickPath* const> paths, const QORPixelWindow& window);
