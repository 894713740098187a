#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"

class QORRep;

// What a scene holds, as numbers. Of shared objects each counts once. A new record is empty; minima have all
// bits set until something was seen. Memory is in bytes.
struct QORREPSTATS {
  struct PerRep {
    uint32_t sum = 0, min = ~0u, max = 0;
    float average = 0;
  };

  uint32_t triangles = 0, singleTriangles = 0, strips = 0, fans = 0, trianglesInStrips = 0,
           trianglesInFans = 0;
  uint32_t minPerStrip = ~0u, minPerFan = ~0u, maxPerStrip = 0, maxPerFan = 0;
  float averagePerStrip = 0, averagePerFan = 0;

  uint32_t repBytes = 0, vertexBytes = 0, normalBytes = 0, indexBytes = 0;

  uint32_t bags = 0, bagsWithoutMatrix = 0, bagsWithIdentity = 0, movedBags = 0;

  // Reps of modelled geometry. One is empty when it has neither faces, edges, isoparametric lines nor
  // elements.
  uint32_t bodies = 0, emptyBodies = 0, filledBodies = 0;
  uint32_t faces = 0;
  uint32_t edges = 0, typedEdges = 0, boundaryEdges = 0, sharpEdges = 0, smoothEdges = 0, wireEdges = 0;
  uint32_t points = 0, boundaryPoints = 0, sharpPoints = 0, smoothPoints = 0, surfacicPoints = 0,
           freePoints = 0;
  uint32_t isos = 0;

  // An empty surfacic rep with levels of detail counts as filled.
  uint32_t surfacicReps = 0, emptySurfacicReps = 0, filledSurfacicReps = 0;
  PerRep facesOfSurfacic, edgesOfSurfacic, typedEdgesOfSurfacic, wireEdgesOfSurfacic, pointsOfSurfacic,
      levelsOfSurfacic;

  uint32_t monoWires = 0, emptyMonoWires = 0, filledMonoWires = 0;
  PerRep wireEdgesOfMonoWires, pointsOfMonoWires;

  uint32_t primitiveGroups = 0;
  PerRep primitivesOfGroups;

  uint32_t canonicalReps = 0, canonicalRepsOfType[8] = {};  // types from 1 on; their triangles count nowhere
};
static_assert(sizeof(QORREPSTATS) == 89 * sizeof(uint32_t));  // applications read it as an array

class QOR_EXPORT QORSceneGraphStatHelper {
 public:
  // Adds what lies in the rep and below it. After a failure the record holds what was counted until then.
  static HRESULT QORGetSceneGraphRepStats(QORRep* root, QORREPSTATS& stats);
};
