/*
 * Checks the rings of a pipe and hands a copy to the base builder, which finds the silhouette from
 * them and the two end normals.
 */
#include "silhouettes/QOR3DCurvedPipeOutlineBuilder.h"

#include "shapes/QOR3DCurvedPipeGP.h"

void QOR3DCurvedPipeOutlineBuilder::AddTesselation(const float* centers, int ringCount, const float* rings,
                                                   int pointsPerRing, const float* startNormal,
                                                   const float* endNormal) {
  // Bad input leaves the builder without rings, so a later call may still supply them.
  if (HasRings() || !centers || ringCount <= 0 || !rings || pointsPerRing <= 0 || !startNormal || !endNormal)
    return;
  // Ten rings of 8 points take 240 floats.
  SetRings({rings, rings + size_t{3} * ringCount * pointsPerRing}, pointsPerRing, startNormal, endNormal);
}

void QOR3DCurvedPipeOutlineBuilder::AddTesselation(QOR3DCurvedPipeGP& pipe) {
  float *centers, *rings, *startNormal, *endNormal, inverseRadius;
  int ringCount, pointsPerRing;
  pipe.Get(&centers, &ringCount, &rings, &pointsPerRing, &startNormal, &endNormal, &inverseRadius);
  AddTesselation(centers, ringCount, rings, pointsPerRing, startNormal, endNormal);
}
