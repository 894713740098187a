#pragma once

#include <span>
#include <vector>

#include "System/QORExport.h"

struct KMeansCluster {
  float center = 0, largest = 0;
};

// The values in at most so many clusters, by rising centre. The same values always give the same clusters.
QOR_EXPORT std::vector<KMeansCluster> KMeans1D(std::span<const float> values, unsigned count);
