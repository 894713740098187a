#include "citygml/CityGMLFace.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "drawing/QORGraphicsDriver.h"
#include "primitives/QOR3DPlanarFaceGP.h"

namespace {

using Vector = std::array<double, 3>;

// Twice the area of a triangle, along its normal. Corners are offsets into the points.
Vector GetArea(const float* points, int a, int b, int c) {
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
  constexpr double Noise = 1e-7;
  for (int at = 3; at + 3 < std::ssize(points); at += 3) {
    if (Dot(GetArea(points.data(), 0, at, at + 3), area) < -Noise * Dot(area, area)) return false;
  }
  return true;
}

// Offsets of the triangles within a concave ring; none without a tessellator, and for a ring that crosses
// itself.
std::vector<int> Tessellate(std::span<const float> points, const Vector& area) {
  enum Kind { Triangles = 4, Strip = 5, Fan = 6 };
  constexpr int ByWindingNumber = 2;
  const int count = static_cast<int>(points.size() / 3);
  const auto along = std::ranges::max_element(area, {}, [](double c) { return std::fabs(c); }) - area.begin();
  std::vector<float> own(2 * count);
  for (int i = 0; i < 2 * count; ++i) own[i] = points[i / 2 * 3 + (along + 1 + i % 2) % 3];
  float* flat = own.data();
  int primitiveCount = 0, *sizes = nullptr, *kinds = nullptr, *indices = nullptr;
  TesselationOpt(&flat, 1, &count, &primitiveCount, &sizes, &kinds, &indices, ByWindingNumber);

  std::vector<int> triangles;
  const int* corners = indices;
  for (int p = 0; p < primitiveCount; corners += sizes[p++]) {
    for (int i = 2; i < sizes[p]; i += kinds[p] == Triangles ? 3 : 1) {
      for (const int corner : {kinds[p] == Fan ? 0 : i - 2, i - 1, i})
        triangles.push_back(3 * (corners[corner] - 1));
    }
  }
  for (void* const array : std::initializer_list<void*>{sizes, kinds, indices}) std::free(array);
  // Where the ring crosses itself there are more points than before, in an array of their own.
  if (flat != own.data()) std::free(flat);
  if (std::ranges::any_of(triangles, [&](int offset) { return offset >= 3 * count; })) return {};
  for (auto t = triangles.begin(); t != triangles.end(); t += 3) {
    if (Dot(GetArea(points.data(), t[0], t[1], t[2]), area) < 0) std::swap(t[1], t[2]);
  }
  return triangles;
}

}  // namespace

QOR3DPlanarFaceGP* CityGMLBuildPlanarFace(std::span<const float> points,
                                          std::span<const float> textureCoordinates, bool needsTexture) {
  const int count = static_cast<int>(points.size() / 3);
  const Vector area = GetArea(points);
  float normal[] = {0, 0, 1};
  if (const double length = std::sqrt(Dot(area, area)); length > 0) {
    for (int k = 0; k < 3; ++k) normal[k] = static_cast<float>(area[k] / length);
  }

  std::vector<int> offsets = IsCoveredByFan(points, area) ? std::vector<int>() : Tessellate(points, area);
  const bool isFan = offsets.empty() && count > 3;
  if (offsets.empty()) {
    offsets.resize(count);
    for (int i = 0; i < count; ++i) offsets[i] = 3 * i;
  }

  const bool isTextured = std::ssize(textureCoordinates) >= 2 * count;
  const std::vector<float> zeros(needsTexture && !isTextured ? points.size() : 0);
  auto* const face =
      new QOR3DPlanarFaceGP(points.data(), 3 * count, normal, isFan ? nullptr : offsets.data(),
                            isFan ? 0 : static_cast<int>(offsets.size() / 3), nullptr, 0, nullptr,
                            isFan ? offsets.data() : nullptr, isFan, isFan ? &count : nullptr,
                            isTextured     ? textureCoordinates.data()
                            : needsTexture ? zeros.data()
                                           : nullptr,
                            isTextured ? 2 : 3, QORCopyArrays, nullptr, nullptr);
  if (face) face->ComputeBox();
  return face;
}
