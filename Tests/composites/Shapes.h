/*
 * Builds small faces and lines from plain arrays and gives reps an owning pointer that ends them
 * through Destroy instead of delete. A test fills in a Face, or keeps its default triangle, and
 * passes it to Make.
 */
#pragma once

#include <memory>
#include <vector>

#include "graph/QORRep.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"

// Small primitives and reps for composites to work on.
namespace Shapes {

struct DestroyRep {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
template <class Rep>
using Owned = std::unique_ptr<Rep, DestroyRep>;

// Corners are vertex numbers.
struct Face {
  std::vector<float> vertices = {0, 0, 0, 1, 0, 0, 0, 1, 0};
  std::vector<float> normals = {0, 0, 1, 0, 0, 1, 0, 0, 1};
  std::vector<int> triangles = {0, 1, 2};
  std::vector<int> strips = {}, stripLengths = {}, fans = {}, fanLengths = {};
};

// The primitive wants offsets into the float array, so corners {0, 1, 2} become {0, 3, 6}. The
// face is taken by value, which keeps the caller's numbers unchanged.
inline QOR3DFaceGP* Make(Face face) {
  for (std::vector<int>* const corners : {&face.triangles, &face.strips, &face.fans}) {
    for (int& corner : *corners) corner *= 3;
  }
  const auto size = [](const auto& array) { return static_cast<int>(array.size()); };
  // The vectors of the parameter end with this call, so the primitive must hold copies of them.
  constexpr char CopyArrays = 0x15;
  return new QOR3DFaceGP(face.vertices.data(), size(face.vertices), face.normals.data(), size(face.normals),
                         face.triangles.data(), size(face.triangles) / 3, face.strips.data(),
                         size(face.stripLengths), face.stripLengths.data(), face.fans.data(),
                         size(face.fanLengths), face.fanLengths.data(), nullptr, 0, CopyArrays, nullptr,
                         nullptr);
}

// An open one through five points.
inline QOR3DLineGP* MakeLine() {
  const float points[15] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 2, 1, 0, 2, 2, 0};
  return new QOR3DLineGP(points, 5, 1, 1);
}

}  // namespace Shapes
