/*
 * Turns a cylinder into a tube of two rings, the base circle and its copy at the top, and leaves
 * the silhouette to the base builder.
 */
#include "silhouettes/QOR3DCylinderOutlineBuilder.h"

#include <utility>

#include "shapes/QOR3DCylinderGP.h"

void QOR3DCylinderOutlineBuilder::AddTesselation(const float* vertices, int count, const float* normals,
                                                 const float* axis, const float* capDirection) {
  if (HasRings() || count <= 0 || !vertices || !normals || !axis || !capDirection) return;
  std::vector<float> rings(vertices, vertices + 3 * count);
  // The remainder picks x, y or z of the axis, which must have the cylinder's full length.
  for (int i = 0; i < 3 * count; ++i) rings.push_back(vertices[i] + axis[i % 3]);
  // The base faces away from the top.
  const float base[] = {-capDirection[0], -capDirection[1], -capDirection[2]};
  SetRings(std::move(rings), count, base, capDirection);
}

void QOR3DCylinderOutlineBuilder::AddTesselation(QOR3DCylinderGP& cylinder) {
  float *points, *normals, axis[3], unitAxis[3];
  int count;
  cylinder.Get(&points, &count, &normals, axis, unitAxis);
  AddTesselation(points, count, normals, axis, unitAxis);
}
