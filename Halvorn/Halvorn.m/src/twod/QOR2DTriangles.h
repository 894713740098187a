#pragma once

#include <cstddef>

// Calls `visit` with the corners of triangles (4), strips (5) and fans (6), whose indices start at 1 and lie
// back to back, until it answers false. A corner that no point has is null; those who trust their indices, as
// fonts do, don't count their points.
void QORVisit2DTriangles(const float* points, int count, int primitiveCount, const int* kinds,
                         const int* lengths, const int* indices, auto&& visit) {
  constexpr int Triangles = 4, Fan = 6;
  if (!kinds || !lengths || !indices) return;
  const auto corner = [&](int index) {
    return index >= 1 && (index <= count || count == 0) ? points + 2 * size_t(index - 1) : nullptr;
  };
  for (int i = 0; i < primitiveCount && lengths[i] >= 0; indices += lengths[i++]) {
    if (kinds[i] < Triangles || kinds[i] > Fan) continue;
    for (int last = 2; last < lengths[i]; last += kinds[i] == Triangles ? 3 : 1) {
      const int first = kinds[i] == Fan ? 0 : last - 2;
      if (!visit(corner(indices[first]), corner(indices[last - 1]), corner(indices[last]))) return;
    }
  }
}
