#pragma once

#include <array>
#include <span>
#include <vector>

#include "System/QORExport.h"

// What lies within several rings of a plane.
enum class QORFillRule : int { EvenOdd = 0, WindingNumber = 2 };

// The area within closed rings of a plane as triangles of point numbers, which turn around its normal. None
// without a graphics driver, and for rings that cross. The points have three floats each, ring after ring.
QOR_EXPORT std::vector<int> QORFillRings(std::span<const float> points, std::span<const int> pointCounts,
                                         const std::array<double, 3>& normal, QORFillRule rule);
