/*
 * Carries the corners and normals of a triangle into the frame of the eye and sets them up for a
 * row of pixels.
 */
#include "SoftLighting.h"

using namespace SoftLanes;

SoftTriangle::Run SoftSight::GetPoints(const SoftTriangle& triangle, int x, int y) const {
  return triangle.GetPoints(toEye, x, y);
}

SoftTriangle::Run SoftSight::GetNormals(const SoftTriangle& triangle, int x, int y) const {
  Floats normals[3] = {};
  for (int i = 0; i < 3; ++i) {
    const float* const normal = triangle.corners[i].normal;
    for (int j = 0; j < 3; ++j)
      normals[i][j] = static_cast<float>(normal[0] * normalToEye[0][j] + normal[1] * normalToEye[1][j] +
                                         normal[2] * normalToEye[2][j]);
    // Uneven scaling stretches normals by different amounts; equal lengths let the corners weigh
    // alike.
    normals[i] = Normalize(normals[i]);
  }
  return {triangle, x, y, normals};
}
