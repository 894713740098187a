#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Closed lines around an area, as numbers of points that have two floats each.
struct SoftContours {
  using Contour = std::vector<uint32_t>;

  SoftContours() = default;
  // Points that are no numbers are left out.
  SoftContours(const std::vector<float>& points, int contourCount, const int* counts);

  // Of what lies inside by the even-odd rule. The tessellator goes around a contour again and again, so that
  // long ones take it the square of their length: large areas are cut into pieces that meet along whole
  // sides. The points grow by those on the cuts.
  std::vector<SoftContours> CutToPieces(std::vector<float>& points) const;

  // Calls with the numbers of both ends.
  void ForEachEdge(auto&& take) const {
    for (const Contour& contour : contours)
      for (size_t i = 0; i < contour.size(); ++i)
        take(contour[i], contour[i + 1 == contour.size() ? 0 : i + 1]);
  }

  std::vector<Contour> contours;
};
