#pragma once

#include "silhouettes/QORTubeOutlineBuilder.h"

class QOR3DCurvedPipeGP;

// The silhouette of a pipe: lines from ring to ring along its sides, and what is seen of its ends.
class QOR_EXPORT QOR3DCurvedPipeOutlineBuilder : public QORTubeOutlineBuilder {
 public:
  // The centres of the rings, the rings one after the other, and the normals of both ends. Only the first
  // pipe counts.
  void AddTesselation(const float* centers, int ringCount, const float* rings, int pointsPerRing,
                      const float* startNormal, const float* endNormal);
  void AddTesselation(QOR3DCurvedPipeGP& pipe);
};
