#pragma once

#include <memory>
#include <utility>

#include "SoftMesh.h"

class SoftShader;
class SoftTessellation;

// Areas in the plane of the model's first two axes. Their points have two floats.
class SoftAreas {
 public:
  using Mesh = std::shared_ptr<const SoftMesh>;
  static Mesh MakeMesh(const SoftTessellation& area);
  // Triangles, strips and fans as a tessellation has them.
  static Mesh MakeMesh(const float* points, int primitiveCount, const int* kinds, const int* lengths,
                       const int* indices);
  // The colours, three floats a point, run from pair to pair of points.
  static std::pair<Mesh, std::shared_ptr<const SoftShader>> MakeQuadStrip(const float* points, int count,
                                                                          const float* colors, float alpha);
};
