#pragma once

#include <vector>

struct SoftContours;

// Polygon triangulation: the area within closed contours, cut into triangles (kind 4), strips (5) and fans
// (6). Their indices start at 1 and lie back to back. Points that are no numbers are left out. None, after a
// report, where so many lines cross that it would take more than about a second.
class SoftTessellation {
 public:
  enum Rule { EvenOdd, NonZero };

  // Two floats a point, contour after contour.
  SoftTessellation(const float* points, int contourCount, const int* counts, Rule rule);

  // The given points, then those where contours cross, or where large areas were cut.
  const std::vector<float>& GetPoints() const { return _points; }
  const std::vector<int>& GetKinds() const { return _kinds; }
  const std::vector<int>& GetLengths() const { return _lengths; }
  const std::vector<int>& GetIndices() const { return _indices; }

 private:
  struct Callbacks;
  void Add(const SoftContours& area, Rule rule);

  std::vector<float> _points;
  std::vector<int> _kinds, _lengths, _indices;
  bool _lacksMemory = false;
};
