/*
 * Holds the mesh of a clipping volume under a reference count. The creator owns the first
 * reference, and the Release that brings the count to zero deletes the object. The setters refuse
 * an index out of range, so the corners of a triangle stay inside the vertex array.
 */
#include "filters/l_QORVisClippingVolume.h"

#include <algorithm>

#include "Math/QORTolerance.h"
#include "filters/QORVisDataBlock.h"

void l_QORVisClippingVolume::Release() {
  if (--_references == 0) delete this;
}

void l_QORVisClippingVolume::SetVerticesCount(unsigned count) {
  // Old corners could point past the end of a shorter array.
  if (count < _vertices.size()) _triangles.clear();
  _vertices.assign(count, {});
}

bool l_QORVisClippingVolume::SetVertex(unsigned index, const QORMathPoint& vertex) {
  if (index >= _vertices.size()) return false;
  _vertices[index] = vertex;
  return true;
}

bool l_QORVisClippingVolume::SetTrianglesCount(unsigned count) {
  if (_vertices.empty()) return count == 0;
  _triangles.assign(count, {});
  return true;
}

bool l_QORVisClippingVolume::SetTriangle(unsigned index, const unsigned corners[3]) {
  const unsigned a = corners[0], b = corners[1], c = corners[2];
  if (index >= _triangles.size() || std::max({a, b, c}) >= _vertices.size()) return false;
  // For corners at (0,0,0), (1,0,0) and (0,1,0) this order of factors gives (0,0,-1). The length
  // is twice the area, so repeated corners and corners on one line fail the test below.
  const QORMathVector normal = (_vertices[c] - _vertices[a]) ^ (_vertices[b] - _vertices[a]);
  const double length = normal.Norm();
  if (!std::isfinite(length) || length < QORGetDefaultTolerance().GetEpsilon()) return false;
  _triangles[index] = {QORMathDirection(normal), {a, b, c}};
  return true;
}

uint32_t l_QORVisClippingVolume::BinarySum32(const void* data, size_t size) {
  QORVisBlockReader words(static_cast<const unsigned char*>(data), size);
  uint32_t sum = 0;
  for (uint32_t word; words.Read(word);) sum += word;
  return sum;
}
