/*
 * Turns one ring of points into a planar face without adding or reordering vertices. The summed
 * area vector gives the normal and tells whether a fan around the first point covers the ring. If
 * it does, the face is a fan; otherwise the ring is filled with triangles that index the same
 * points.
 */
#include "citygml/CityGMLFace.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "mesh/QORFillRings.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "primitives/QOR3DPlanarFaceGP.h"

namespace {

using Vector = std::array<double, 3>;

// Twice the area of a triangle, along its normal. Corners are offsets into the points.
Vector GetArea(const float* points, int a, int b, int c) {
  // Widening to double before subtracting keeps small edges exact when the coordinates are large.
  Vector u, v;
  for (int k = 0; k < 3; ++k) {
    u[k] = double{points[b + k]} - points[a + k];
    v[k] = double{points[c + k]} - points[a + k];
  }
  return {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
}

double Dot(const Vector& a, const Vector& b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

// Triangles that fold back count negatively, so the sum is right for concave rings too. Five
// points give three triangles.
Vector GetArea(std::span<const float> points) {
  Vector sum{};
  for (int at = 3; at + 3 < std::ssize(points); at += 3) {
    const Vector area = GetArea(points.data(), 0, at, at + 3);
    for (int k = 0; k < 3; ++k) sum[k] += area[k];
  }
  return sum;
}

// Whether no triangle of the fan around the first point folds back.
bool IsCoveredByFan(std::span<const float> points, const Vector& area) {
  // The tolerance is relative to the ring's area, so it works at any scale. A ring with zero area
  // counts as covered and never reaches the filling.
  constexpr double Noise = 1e-7;
  for (int at = 3; at + 3 < std::ssize(points); at += 3) {
    if (Dot(GetArea(points.data(), 0, at, at + 3), area) < -Noise * Dot(area, area)) return false;
  }
  return true;
}

}  // namespace

QOR3DPlanarFaceGP* CityGMLBuildPlanarFace(std::span<const float> points,
                                          std::span<const float> textureCoordinates, bool needsTexture) {
  const int count = static_cast<int>(points.size() / 3);
  const Vector area = GetArea(points);
  // Stays in use for a ring without area, which has no direction of its own.
  float normal[] = {0, 0, 1};
  if (const double length = std::sqrt(Dot(area, area)); length > 0) {
    for (int k = 0; k < 3; ++k) normal[k] = static_cast<float>(area[k] / length);
  }

  std::vector<int> offsets;
  if (!IsCoveredByFan(points, area)) {
    offsets = QORFillRings(points, {&count, 1}, area, QORFillRule::WindingNumber);
    // The filling numbers points, while the face wants offsets into the floats: point 2 becomes 6.
    for (int& offset : offsets) offset *= 3;
  }
  // A ring of three points is passed as a single triangle, with offsets 0, 3 and 6. An empty
  // filling falls back to the fan.
  const bool isFan = offsets.empty() && count > 3;
  if (offsets.empty()) {
    offsets.resize(count);
    for (int i = 0; i < count; ++i) offsets[i] = 3 * i;
  }

  const bool isTextured = std::ssize(textureCoordinates) >= 2 * count;
  // Zeros would paint a plain face in the colour of the picture's corner.
  const std::vector<float> nowhere(needsTexture && !isTextured ? points.size() : 0,
                                   *QORVisTextureCoordinateSet::Nowhere);
  // The offsets and filler coordinates are locals, so the face must copy its arrays. The filler
  // has three values a point, real texture coordinates two. The caller receives the new face.
  auto* const face =
      new QOR3DPlanarFaceGP(points.data(), 3 * count, normal, isFan ? nullptr : offsets.data(),
                            isFan ? 0 : static_cast<int>(offsets.size() / 3), nullptr, 0, nullptr,
                            isFan ? offsets.data() : nullptr, isFan, isFan ? &count : nullptr,
                            isTextured     ? textureCoordinates.data()
                            : needsTexture ? nowhere.data()
                                           : nullptr,
                            isTextured ? 2 : 3, QORCopyArrays, nullptr, nullptr);
  if (face) face->ComputeBox();
  return face;
}
