/*
 * Splits numbers into clusters by repeated averaging over a sorted copy. A cluster is a run of
 * sorted values, so only the run ends move, to the midpoints between neighbouring centres.
 */
#include "batching/KMeans1D.h"

#include <algorithm>
#include <cmath>
#include <utility>

std::vector<KMeansCluster> KMeans1D(std::span<const float> values, unsigned count) {
  constexpr int MaxPasses = 20;
  constexpr double Tolerance = 1e-5;
  std::vector<float> sorted(values.begin(), values.end());
  // A NaN would break the order that the sort and upper_bound need.
  std::erase_if(sorted, [](float value) { return !std::isfinite(value); });
  std::ranges::sort(sorted);

  // Where each cluster ends. At first all have as many values.
  std::vector<size_t> ends(std::min<size_t>(count, sorted.size()));
  std::vector<double> centers(ends.size());
  // Five values in two clusters end at 2 and 5.
  for (size_t i = 0; i < ends.size(); ++i) ends[i] = (i + 1) * sorted.size() / ends.size();
  double move = 2 * Tolerance;
  for (int pass = 0; pass < MaxPasses && move >= Tolerance; ++pass) {
    move = 0;
    for (size_t i = 0, first = 0; i < ends.size(); first = ends[i++]) {
      // An empty run keeps its last centre, as it has no mean.
      if (first == ends[i]) continue;
      double sum = 0;
      for (size_t k = first; k < ends[i]; ++k) sum += sorted[k];
      const double center = sum / static_cast<double>(ends[i] - first);
      move = std::max(move, std::abs(center - std::exchange(centers[i], center)));
    }
    for (size_t i = 0; i + 1 < ends.size(); ++i) {
      const auto end = std::ranges::upper_bound(sorted, (centers[i] + centers[i + 1]) / 2);
      // A value on the midpoint stays in the lower run. The maximum keeps the ends from falling.
      ends[i] = std::max(static_cast<size_t>(end - sorted.begin()), i == 0 ? 0 : ends[i - 1]);
    }
  }

  std::vector<KMeansCluster> clusters;
  for (size_t i = 0, first = 0; i < ends.size(); first = ends[i++]) {
    if (first != ends[i]) clusters.push_back({static_cast<float>(centers[i]), sorted[ends[i] - 1]});
  }
  return clusters;
}
