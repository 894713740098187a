#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "SoftMesh.h"

class SoftShader;
class SoftTessellation;

// Areas in the plane of the model's first two axes. Their points have two floats.
class SoftAreas {
 public:
  // Areas come in thousands, and may all use the same arrays.
  struct Triangles {
    // What a closed contour winds around an odd number of times.
    void Set(const float* contour, int count);
    void Set(const SoftTessellation& area);
    // Triangles, strips and fans as a tessellation has them.
    void Set(const float* points, int primitiveCount, const int* kinds, const int* lengths,
             const int* indices);

    std::vector<float> points;  // three floats each
    std::vector<uint32_t> corners;
  };

  using Mesh = std::shared_ptr<const SoftMesh>;
  static Mesh MakeMesh(const SoftTessellation& area);
  // The colours, three floats a point, run from pair to pair of points.
  static std::pair<Mesh, std::shared_ptr<const SoftShader>> MakeQuadStrip(const float* points, int count,
                                                                          const float* colors, float alpha);
};
