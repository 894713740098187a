#include "SoftTubes.h"

#include <cstdlib>

#include "Math/QORMathPoint.h"
#include "SoftCaps.h"
#include "SoftGeometry.h"
#include "SoftShading.h"
#include "mesh/QORViz3DFace.h"
#include "shapes/QOR3DTubeGP.h"

void SoftTubes::Draw(const QOR3DTubeGP& gp) {
  using View = QORViz3DFaceView;
  const float *points, *normals, *textures;
  const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
  int allocated, floats, normalFloats, triangleCount, stripCount, fanCount;
  gp.GetReadOnly(&allocated, &points, &floats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                 &stripCount, &stripLengths, &fans, &fanCount, &fanLengths, &textures, nullptr, nullptr);
  if (!allocated) return;
  // Those of the caps come in any length.
  for (int i = 0; i < fanLengths[0] + fanLengths[1]; ++i) {
    const QORMathDirectionf unit(normals + fans[i]);
    std::copy_n(&unit.x, 3, const_cast<float*>(normals) + fans[i]);
  }
  View face;
  face.indices[View::Strips] = strips, face.indices[View::Fans] = fans;
  face.count[View::Strips] = stripCount, face.count[View::Fans] = fanCount;
  face.lengths[View::Strips] = reinterpret_cast<const unsigned*>(stripLengths);
  face.lengths[View::Fans] = reinterpret_cast<const unsigned*>(fanLengths);
  const size_t count = floats / 3;
  const SoftCoordinates coordinates = textures ? SoftCoordinates{textures, 3, count} : SoftCoordinates();
  _geometry.DrawFace(points, count, normals, count, face, _shading.GetShader(coordinates).get());
  if (_caps.IsGathering()) _caps.AddFace(points, count, face);
  QOR3DBoundingGP::Clear(&allocated, &points, &floats, &normals, &normalFloats, &triangles, &triangleCount,
                         &strips, &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
  std::free(const_cast<float*>(textures));
}
