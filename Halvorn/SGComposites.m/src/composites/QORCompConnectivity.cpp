/*
 * Derives vertex neighbourhoods from a mesh's flat index array. A query goes from a vertex to its
 * triangles through _triangles, then from each triangle to its corners through _corners, so both
 * must describe the same mesh. The constructor fills both from the mesh; later, SetMesh replaces
 * the corners and SetConnectivity the lists and counts.
 */
#include "composites/QORCompConnectivity.h"

QORCompConnectivityDefaultImpl::QORCompConnectivityDefaultImpl(unsigned vertexCount,
                                                               const QORCompositeTPtr<QORCompMesh>& mesh)
    : _triangles(vertexCount) {
  QORCompConnectivityDefaultImpl::SetMesh(mesh);
  // Integer division drops an incomplete last triangle: 8 indices give 2 triangles, and corners 6
  // and 7 are ignored.
  _triangleCount = static_cast<unsigned>(_corners.size() / 3);
  for (unsigned corner = 0; corner < 3 * _triangleCount; ++corner) {
    // Corners 3 to 5 belong to triangle 1, for example.
    if (_corners[corner] < vertexCount) _triangles[_corners[corner]].push_back(corner / 3);
  }
}

void QORCompConnectivityDefaultImpl::SetConnectivity(unsigned vertexCount, unsigned triangleCount,
                                                     const Numbers* lists) {
  _triangleCount = triangleCount;
  // Copies the lists; the caller's array must hold vertexCount of them.
  _triangles.assign(lists, lists + vertexCount);
}

void QORCompConnectivityDefaultImpl::SetMesh(const QORCompositeTPtr<QORCompMesh>& mesh) {
  _mesh = mesh;
  _corners.assign(mesh ? mesh->GetIndexCount() : 0, 0);
  // The getter takes the pointer by reference, so it needs a variable.
  unsigned* corners = _corners.data();
  // Without corners, GetVerticesOfTriangle fails for every triangle.
  if (mesh && FAILED(mesh->GetIndicesAsUInt32(corners, static_cast<int>(_corners.size())))) _corners.clear();
}

HRESULT QORCompConnectivityDefaultImpl::GetTrianglesOfVertex(unsigned vertex, Numbers& triangles) const {
  if (vertex >= _triangles.size()) return E_FAIL;
  triangles = _triangles[vertex];
  return S_OK;
}

HRESULT QORCompConnectivityDefaultImpl::GetVertexValence(unsigned vertex, unsigned& valence) const {
  Numbers neighbors;
  if (FAILED(GetNeighborVerticesOfVertex(vertex, neighbors))) return E_FAIL;
  valence = static_cast<unsigned>(neighbors.size());
  return S_OK;
}

HRESULT QORCompConnectivityDefaultImpl::GetNeighborVerticesOfVertex(unsigned vertex,
                                                                    Numbers& neighbors) const {
  if (vertex >= _triangles.size()) return E_FAIL;
  neighbors.clear();
  for (const unsigned triangle : _triangles[vertex]) {
    unsigned corners[3];
    if (FAILED(GetVerticesOfTriangle(triangle, corners))) continue;
    for (const unsigned corner : corners) {
      // Triangles 0 1 2 and 0 2 3 give vertex 0 the neighbours 1, 2 and 3: the second 2 is found
      // and left out.
      if (corner != vertex && std::ranges::find(neighbors, corner) == neighbors.end())
        neighbors.push_back(corner);
    }
  }
  return S_OK;
}

HRESULT QORCompConnectivityDefaultImpl::GetVerticesOfTriangle(unsigned triangle, unsigned vertices[3]) const {
  if (triangle >= _triangleCount || size_t{triangle} * 3 + 3 > _corners.size()) return E_FAIL;
  std::copy_n(_corners.begin() + size_t{triangle} * 3, 3, vertices);
  return S_OK;
}
