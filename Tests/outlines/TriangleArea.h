/*
 * Adds up the areas of flat triangles that are given as lists, strips and fans, each with its own
 * run of indices.
 */
#pragma once

#include <cmath>

#include "fonts/QOR2DGeomText.h"

inline double GetArea(const QOR2DGeomTextTriPrimitiveList& list) {
  double area = 0;
  const int* index = list.indices;
  for (int i = 0; i < list.primitiveCount; ++i) {
    constexpr int triangles = 4, fan = 6;
    const int count = list.primitiveIndexCounts[i], step = list.primitiveKinds[i] == triangles ? 3 : 1;
    for (int k = 0; k + 2 < count; k += step) {
      const float* corners[3];
      for (int c = 0; c < 3; ++c) {
        /* A fan keeps its first point: five indices give 0 1 2, 0 2 3 and 0 3 4. */
        const int place = list.primitiveKinds[i] == fan && c == 0 ? 0 : k + c;
        /* Indices count from 1. */
        corners[c] = list.vertices + 2 * (index[place] - 1);
      }
      /* Without abs the alternating turns of a strip would cancel out. */
      area += std::abs((corners[1][0] - corners[0][0]) * (corners[2][1] - corners[0][1]) -
                       (corners[2][0] - corners[0][0]) * (corners[1][1] - corners[0][1])) /
              2;
    }
    index += count;
  }
  return area;
}
