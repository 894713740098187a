#pragma once

#include <cstdint>

// Triangulated surface that an application hands over. Nothing is owned. Indices are offsets into the floats
// of the points (vertex x 3), as in every face.
struct QORMathPolyBuffers {
  const float* points = nullptr;
  int32_t pointCount = 0;

  const float* normals = nullptr;
  bool oneNormal = false;  // one for all points

  const float* surfaceParameters = nullptr;  // two for each point

  const int32_t* triangles = nullptr;  // three indices for each triangle
  int32_t triangleCount = 0;

  const int32_t* strips = nullptr;  // the indices of all strips, one after the other
  const int32_t* stripLengths = nullptr;
  int32_t stripCount = 0;

  const int32_t* fans = nullptr;
  const int32_t* fanLengths = nullptr;
  int32_t fanCount = 0;
};
