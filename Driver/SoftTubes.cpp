#include "SoftTubes.h"

#include <numeric>

#include "SoftGeometry.h"
#include "mesh/QORViz3DFace.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"

void SoftTubes::Draw(QOR3DCylinderGP& gp, const SoftShader* shader) {
  float *base, *baseNormals, axis[3], unitAxis[3];
  int count;
  gp.Get(&base, &count, &baseNormals, axis, unitAxis);
  std::vector<float> points(base, base + 3 * count), normals(baseNormals, baseNormals + 3 * count);
  for (int i = 0; i < 3 * count; ++i) {
    points.push_back(base[i] + axis[i % 3]);
    normals.push_back(baseNormals[i]);
  }
  DrawTube(points.data(), normals.data(), 2, count, shader);
}

void SoftTubes::Draw(QOR3DCurvedPipeGP& gp, const SoftShader* shader) {
  float *centers, *rings, *startNormal, *endNormal, inverseRadius;
  int ringCount, ringSize;
  gp.Get(&centers, &ringCount, &rings, &ringSize, &startNormal, &endNormal, &inverseRadius);
  if (!centers || !rings) return;
  std::vector<float> normals;
  for (int i = 0; i < 3 * ringCount * ringSize; ++i)
    normals.push_back((rings[i] - centers[i / (3 * ringSize) * 3 + i % 3]) * inverseRadius);
  DrawTube(rings, normals.data(), ringCount, ringSize, shader);
}

void SoftTubes::DrawTube(const float* points, const float* normals, int ringCount, int ringSize,
                         const SoftShader* shader) {
  using View = QORViz3DFaceView;
  if (ringCount < 2 || ringSize < 3) return;
  const unsigned size = ringSize, pointCount = ringCount * size;
  std::vector<uint32_t> indices;
  for (unsigned ring = size; ring < pointCount; ring += size) {
    for (unsigned i = 0; i <= size; ++i)
      indices.insert(indices.end(), {ring + i % size, ring - size + i % size});
  }
  const std::vector<unsigned> stripLengths(ringCount - 1, 2 * size + 2);
  View wall;
  wall.packed = true;
  wall.indices[View::Strips] = indices.data();
  wall.count[View::Strips] = ringCount - 1;
  wall.lengths[View::Strips] = stripLengths.data();
  _geometry.DrawFace(points, pointCount, normals, pointCount, wall, shader);

  indices.resize(2 * size);
  std::iota(indices.rend() - size, indices.rend(), 0);
  std::iota(indices.begin() + size, indices.end(), pointCount - size);
  const unsigned fanLengths[] = {size, size};
  View caps;
  caps.packed = true;
  caps.indices[View::Fans] = indices.data();
  caps.count[View::Fans] = 2;
  caps.lengths[View::Fans] = fanLengths;
  _geometry.DrawFace(points, pointCount, nullptr, 0, caps, shader);
}
