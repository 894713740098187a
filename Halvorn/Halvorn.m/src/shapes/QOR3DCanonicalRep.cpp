#include "shapes/QOR3DCanonicalRep.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

QORImplementClass(QOR3DCanonicalRep, QOR3DRep);

namespace QOR3DCanonical {

HRESULT Mesh::GetVertices(const float*& vertices, int& floatCount) const {
  vertices = _arrays.vertices.data();
  floatCount = static_cast<int>(_arrays.vertices.size());
  return S_OK;
}

HRESULT Mesh::GetNormals(const float*& normals, int& floatCount) const {
  normals = _arrays.normals.data();
  floatCount = static_cast<int>(_arrays.normals.size());
  return S_OK;
}

HRESULT Mesh::GetTriangles(const int*& triangles, int& triangleCount, const int*& strips, int& stripCount,
                           const int*& stripLengths, const int*& fans, int& fanCount,
                           const int*& fanLengths) const {
  triangles = fans = fanLengths = nullptr;
  triangleCount = fanCount = 0;
  strips = _arrays.strips.data();
  stripLengths = _arrays.stripLengths.data();
  stripCount = static_cast<int>(_arrays.stripLengths.size());
  return S_OK;
}

HRESULT ConvertToCoordIndices(int count, const int* indices, const int*& offsets) {
  offsets = nullptr;
  if (count <= 0) return S_OK;
  auto* const converted = static_cast<int*>(std::malloc(count * sizeof(int)));
  if (!converted) return E_OUTOFMEMORY;
  std::transform(indices, indices + count, converted, [](int index) { return 3 * index; });
  offsets = converted;
  return S_OK;
}

HRESULT ConvertToCoordIndices(int groupCount, const int* groupSizes, const int* indices,
                              const int*& offsets) {
  return ConvertToCoordIndices(std::accumulate(groupSizes, groupSizes + std::max(groupCount, 0), 0), indices,
                               offsets);
}

}  // namespace QOR3DCanonical

QOR3DCanonicalRep::~QOR3DCanonicalRep() = default;

HRESULT QOR3DCanonicalRep::GetMesh(QOR3DCanonical::Mesh*& mesh) {
  mesh = nullptr;
  if (!m_mesh) {
    QOR3DCanonical::Mesh::Arrays arrays;
    const HRESULT result = BuildMesh(arrays);
    if (FAILED(result)) return result;
    m_mesh.reset(new QOR3DCanonical::Mesh(std::move(arrays)));
  }
  mesh = QORHold(m_mesh.get()).release();
  return S_OK;
}
