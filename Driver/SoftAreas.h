#pragma once

#include <cstdint>
#include <memory>

#include "SoftMesh.h"

class SoftGeometry;
class SoftRaster;
class SoftTessellation;

// Areas in the plane of the model's first two axes. Their points have two floats.
class SoftAreas {
 public:
  SoftAreas(SoftRaster& raster, SoftGeometry& geometry) : _raster(raster), _geometry(geometry) {}

  using Mesh = std::shared_ptr<const SoftMesh>;
  static Mesh MakeMesh(const SoftTessellation& area);
  // Triangles, strips and fans as a tessellation has them.
  static Mesh MakeMesh(const float* points, int primitiveCount, const int* kinds, const int* lengths,
                       const int* indices);
  // The colours, three floats a point, run from pair to pair of points.
  void DrawQuadStrip(const float* points, int count, const float* colors, uint32_t alpha);

 private:
  SoftRaster& _raster;
  SoftGeometry& _geometry;
};
