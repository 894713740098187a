/*
 * Turns tubes into meshes for the draw queue. A tube that lasts, needs no cap and has no shader is
 * queued as a recipe that builds its mesh later; any other is built at once, because the caps need
 * its points or the shader its texture coordinates. The mesh owns the arrays that the tube
 * allocates and releases them when its last user lets go.
 */
#include "SoftTubes.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "Math/QORMathPoint.h"
#include "SoftCaps.h"
#include "SoftDrawQueue.h"
#include "SoftShading.h"
#include "shapes/QOR3DTubeGP.h"

namespace {

// Keeps the arrays that a tube makes, as long as it lasts.
class TubeMesh : public SoftMesh {
 public:
  explicit TubeMesh(const QOR3DTubeGP& gp) {
    using View = QORViz3DFaceView;
    gp.GetReadOnly(&_allocated, &points, &_floats, &normals, &_normalFloats, &_triangles, &_triangleCount,
                   &_strips, &_stripCount, &_stripLengths, &_fans, &_fanCount, &_fanLengths, &_textures,
                   nullptr, nullptr);
    // Without arrays the mesh stays empty, and the lengths below must not be read.
    if (!_allocated) return;
    // Those of the caps come in any length.
    for (int i = 0; i < _fanLengths[0] + _fanLengths[1]; ++i) {
      // An index counts floats, not points: 6 stands for the third point, whose normal is in
      // floats 6 to 8.
      const QORMathDirectionf unit(normals + _fans[i]);
      std::copy_n(&unit.x, 3, const_cast<float*>(normals) + _fans[i]);
    }
    pointCount = normalCount = _floats / 3;
    face.indices[View::Strips] = _strips, face.indices[View::Fans] = _fans;
    face.count[View::Strips] = _stripCount, face.count[View::Fans] = _fanCount;
    face.lengths[View::Strips] = reinterpret_cast<const unsigned*>(_stripLengths);
    face.lengths[View::Fans] = reinterpret_cast<const unsigned*>(_fanLengths);
  }
  // A copy would release the same arrays a second time.
  TubeMesh(const TubeMesh&) = delete;
  ~TubeMesh() {
    QOR3DBoundingGP::Clear(&_allocated, &points, &_floats, &normals, &_normalFloats, &_triangles,
                           &_triangleCount, &_strips, &_stripCount, &_stripLengths, &_fans, &_fanCount,
                           &_fanLengths);
    // Clear isn't given the texture coordinates, so they are released on their own.
    std::free(const_cast<float*>(_textures));
  }

  SoftCoordinates GetCoordinates() const {
    return _textures ? SoftCoordinates{_textures, 3, pointCount} : SoftCoordinates();
  }

 private:
  int _allocated = 0;
  int _floats = 0, _normalFloats = 0, _triangleCount = 0, _stripCount = 0, _fanCount = 0;
  const int *_triangles = nullptr, *_strips = nullptr, *_stripLengths = nullptr;
  const int *_fans = nullptr, *_fanLengths = nullptr;
  const float* _textures = nullptr;
};

}  // namespace

// Whether a wall may pass through it; files round their boxes.
bool SoftTubes::IsCapped(const QOR3DTubeGP& gp) const {
  // Widens the box by a hundredth of its dimensions to each side: around a centre of 5 with a
  // dimension of 10, it reaches from -5.1 to 15.1.
  constexpr float Margin = 1.01f;
  float corners[6];
  for (int i = 0; i < 6; ++i)
    corners[i] = gp.GetBoxCenter()[i % 3] + (i < 3 ? -Margin : Margin) * gp.GetBoxDimensions()[i % 3];
  return _caps.IsGathering() && _caps.MayMeet(corners, 2);
}

void SoftTubes::Draw(const QOR3DTubeGP& gp, bool lasts) {
  const unsigned triangleCount = gp.GetTriangleCount();
  if (triangleCount == 0) return;
  const bool isCapped = IsCapped(gp);
  // The recipe keeps only a pointer to the tube, hence the need for it to last.
  if (lasts && !isCapped && !_shading.HasShaders()) {
    const auto make = [](const SoftDrawQueue::Source& source) -> SoftDrawQueue::Mesh {
      return std::make_shared<TubeMesh>(*static_cast<const QOR3DTubeGP*>(source.primitive));
    };
    return _queue.AddFace({make, &gp, gp.GetBoxCenter()}, triangleCount);
  }
  const auto mesh = std::make_shared<TubeMesh>(gp);
  if (isCapped) _caps.AddFace(mesh->points, mesh->pointCount, mesh->face);
  _queue.AddFace(mesh, _shading.GetShader(mesh->GetCoordinates()));
}
