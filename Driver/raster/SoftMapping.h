#pragma once

#include <cmath>

#include "SoftMatrix.h"
#include "SoftShader.h"
#include "materials/VisMaterialEnum.h"

// Texture coordinates of the vertices of a face.
struct SoftCoordinates {
  const float* values = nullptr;
  unsigned dimension = 0;  // 1 to 3
  size_t count = 0;
};

// Where the points of a face lie in a texture: at their own coordinates, or where a projection puts them.
//
// Projections look at the point in their own frame, with the third axis as that of spheres and cylinders.
// They answer lengths on the surface; normalised ones answer parts of a turn.
struct SoftMapping {
  // False when there is nothing to go by.
  bool Covers(size_t vertexCount) const {
    return projection != VisMaterialEnum::eMappingNone ||
           (coordinates.values && coordinates.count >= vertexCount);
  }
  // Vertices without a place lie beside others in streams.
  bool HasPlace(size_t vertex) const {
    return projection != VisMaterialEnum::eMappingNone ||
           !std::isnan(coordinates.values[vertex * coordinates.dimension]);
  }
  // The places of the pixels from (x, y) to the right, in their first two numbers.
  void Map(const SoftTriangle& triangle, int x, int y, int count, SoftTriangle::Sample* places) const;

  SoftCoordinates coordinates;
  VisMaterialEnum::MappingOperator projection = VisMaterialEnum::eMappingNone;
  SoftMatrix toProjector;  // from the model
  SoftMatrix toTexture;    // from what either gives
};
