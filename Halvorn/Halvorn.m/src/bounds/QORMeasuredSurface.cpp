/*
 * Brings faces, cylinders, curved pipes and canonical shapes to one form: float vertices and a
 * view of the indices into them. Faces go through SetFace and are read where they lie; the others
 * list strips of their own and end in ViewOwnStrips. Where a source gives nothing, the vertex
 * count stays 0 and the loops over the surface find nothing.
 */
#include "bounds/QORMeasuredSurface.h"

#include <numeric>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"

QORMeasuredSurface::QORMeasuredSurface(const QORViz3DFace* face, const QORVizVertexBuffer* buffer) {
  SetFace(face, buffer);
}

QORMeasuredSurface::QORMeasuredSurface(const QOR3DFaceGP& face) {
  int isOwned;
  QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
  // A buffer with other holders may carry vertices of other faces, which would widen the box, so
  // only an unshared one is read whole.
  SetFace(face.GetVizPrimitive(isOwned), buffer);
  // Each vertex once is several times less work than each index.
  _hasAllVertices =
      buffer && face.HasVertices() && buffer->GetRefCount() == 1 && _view.GetIndexCount() >= _vertexCount;
}

QORMeasuredSurface::QORMeasuredSurface(QOR3DCylinderGP& cylinder) {
  float *base, *normals, axis[3], unitAxis[3];
  int count;
  cylinder.Get(&base, &count, &normals, axis, unitAxis);
  if (!base || count <= 0) return;
  _ownVertices.assign(base, base + 3 * count);
  // The second ring is the first moved by the axis; i % 3 picks the matching coordinate. SetTube
  // gets the pointer only after the vector has stopped growing, as growth would move it.
  for (int i = 0; i < 3 * count; ++i) _ownVertices.push_back(base[i] + axis[i % 3]);
  SetTube(_ownVertices.data(), 2, count);
}

QORMeasuredSurface::QORMeasuredSurface(QOR3DCurvedPipeGP& pipe) {
  float *centreLine, *rings, *startNormal, *endNormal, inverseRadius;
  int ringCount, pointsPerRing;
  pipe.Get(&centreLine, &ringCount, &rings, &pointsPerRing, &startNormal, &endNormal, &inverseRadius);
  if (rings && ringCount > 0 && pointsPerRing > 0) SetTube(rings, ringCount, pointsPerRing);
}

QORMeasuredSurface::QORMeasuredSurface(QOR3DCanonicalRep& shape) {
  QOR3DCanonical::Mesh* mesh = nullptr;
  if (FAILED(shape.GetMesh(mesh)) || !mesh) return;
  const QORHolder<QOR3DCanonical::Mesh> hold(mesh);
  const float* vertices;
  const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
  int floatCount, triangleCount, stripCount, fanCount;
  if (FAILED(mesh->GetVertices(vertices, floatCount)) ||
      FAILED(mesh->GetTriangles(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount,
                                fanLengths)))
    return;
  _ownVertices.assign(vertices, vertices + floatCount);
  _ownStripLengths.assign(stripLengths, stripLengths + stripCount);
  _ownStrips.assign(strips, strips + std::reduce(stripLengths, stripLengths + stripCount));
  _vertices = _ownVertices.data();
  _vertexCount = _ownVertices.size() / 3;
  ViewOwnStrips();
}

QORExtent QORMeasuredSurface::GetExtent(const QOR4x4Matrix& matrix) const {
  QORExtent all, finite;
  ForEachVertex([&](const float* vertex) { all.Add(matrix * QORMathPoint(vertex)); });
  // One infinite vertex spoils the whole box, so only then does a second pass test vertices one by
  // one. With no finite vertex the result stays empty.
  if (all.IsFinite()) return all;
  ForEachVertex([&](const float* vertex) {
    if (const QORExtent placed = QORExtent::Of(matrix * QORMathPoint(vertex)); placed.IsFinite())
      finite.Add(placed);
  });
  return finite;
}

void QORMeasuredSurface::SetFace(const QORViz3DFace* face, const QORVizVertexBuffer* buffer) {
  if (!face || !buffer || !face->GetView(_view)) return;
  _vertices = buffer->GetVerticesReadOnly();
  _vertexCount = _vertices ? buffer->GetNumberOfVertices() : 0;
}

// A strip around each pair of rings, and one across each end.
void QORMeasuredSurface::SetTube(const float* rings, int ringCount, int pointsPerRing) {
  // Three rings of 4 points give lastRing 8 and 12 vertices.
  const unsigned n = pointsPerRing, lastRing = (ringCount - 1) * n;
  _vertices = rings;
  _vertexCount = lastRing + n;
  for (unsigned ring = 0; ring < lastRing; ring += n) {
    // i % n closes the strip: with n = 4 the first is 0 4 1 5 2 6 3 7 0 4, which is 2 * n + 2
    // indices.
    for (unsigned i = 0; i <= n; ++i) _ownStrips.insert(_ownStrips.end(), {ring + i % n, ring + n + i % n});
    _ownStripLengths.push_back(2 * n + 2);
  }
  for (const unsigned ring : {0u, lastRing}) {
    // Zigzags between both sides of the ring: 6 points give 0 5 1 4 2 3.
    for (unsigned i = 0; i < n; ++i) _ownStrips.push_back(ring + (i % 2 ? n - 1 - i / 2 : i / 2));
    _ownStripLengths.push_back(n);
  }
  ViewOwnStrips();
}

// The view points into the vectors, so neither may grow after this.
void QORMeasuredSurface::ViewOwnStrips() {
  _hasAllVertices = true;
  _view.packed = true;
  _view.indices[_view.Strips] = _ownStrips.data();
  _view.lengths[_view.Strips] = _ownStripLengths.data();
  _view.count[_view.Strips] = static_cast<unsigned>(_ownStripLengths.size());
}

int QORGetMeasuredViewMode(int viewMode) {
  constexpr int ByInstances = QORViewOutlines | QORViewHiddenLines;
  // Edges with outlines become edges with faces; a mode with none of the three comes back
  // unchanged.
  return viewMode & (QORViewEdges | ByInstances) ? (viewMode & ~ByInstances) | QORViewFaces : viewMode;
}
