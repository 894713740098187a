#include "filters/QORVisClippingVolume.h"

#include <algorithm>

#include "Math/QORTolerance.h"

QORVisClippingVolume::~QORVisClippingVolume() = default;

QORVisClippingVolume* QORVisClippingVolume::Create(const QORMathPoint* points, unsigned pointCount,
                                                   const TriangleIndices* triangles, unsigned triangleCount) {
  if (!points || !triangles || triangleCount == 0) return nullptr;
  QORVisClippingVolume* const volume = new QORVisClippingVolume;
  volume->_vertices.assign(points, points + pointCount);
  for (unsigned i = 0; i < triangleCount; ++i) {
    if (volume->AddTriangle(triangles[i].indices)) continue;
    volume->Release();
    return nullptr;
  }
  return volume;
}

void QORVisClippingVolume::Release() {
  if (--_references == 0) delete this;
}

bool QORVisClippingVolume::AddTriangle(const unsigned (&indices)[3]) {
  const auto [a, b, c] = indices;
  if (std::max({a, b, c}) >= _vertices.size()) return false;
  const QORMathVector normal = (_vertices[c] - _vertices[a]) ^ (_vertices[b] - _vertices[a]);
  if (!(normal.Norm() >= QORGetDefaultTolerance().GetEpsilon())) return false;
  _triangles.push_back({QORMathDirection(normal), {a, b, c}});
  return true;
}
