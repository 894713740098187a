/*
 * Collects points from the facets of primitives: the vertices of a curve, of a face, of its
 * triangles or of a pipe's rings, and the plane at a face's first indexed vertex. The functions
 * that return points of a face find its indices through GetIndices and read the vertex buffer in
 * place through Array, copying only what they return. Without indices they fall back to all
 * vertices, whereas GetFirstVertexPlane fails. Unreadable vertices give an empty list.
 */
#include "sections/QORVisFacetPoints.h"

#include <memory>

#include "Engine/IVisSG.h"
#include "System/QORHolder.h"
#include "mesh/QORVizFaceVertices.h"
#include "primitives/QOR3DFaceGP.h"
#include "shapes/QOR3DCurvedPipeGP.h"

namespace QORVisFacetPoints {

namespace {

Points ToPoints(const float* coordinates, size_t count) {
  Points points;
  for (size_t i = 0; coordinates && i < count; ++i) points.emplace_back(coordinates + 3 * i);
  return points;
}

// The vertices of a primitive where they lie, so that a small face of a large buffer copies only its own.
class Array {
 public:
  explicit Array(const QORGraphicPrimitive& primitive) {
    if (const auto* const carrier = dynamic_cast<const QOR3DBoundingGP*>(&primitive))
      carrier->GetVerticesReadOnly(&_allocated, &_coordinates, &_floats);
  }
  // The destructor hands the array back with the flag it came with; a copy would do so twice.
  Array(const Array&) = delete;
  ~Array() { QOR3DBoundingGP::ClearVertices(&_allocated, &_coordinates, &_floats); }

  size_t Size() const { return _coordinates && _floats > 0 ? _floats / 3 : 0; }
  QORMathPoint operator[](size_t vertex) const { return QORMathPoint(_coordinates + 3 * vertex); }
  Points Copy(size_t first, size_t end) const {
    // All or nothing: a range that is empty or passes the end gives no points.
    return first < end && end <= Size() ? ToPoints(_coordinates + 3 * first, end - first) : Points();
  }

 private:
  const float* _coordinates = nullptr;
  int _allocated = 0, _floats = 0;
};

// Null unless it is a face with indices.
const QORViz3DFace* GetIndices(const QORGraphicPrimitive& primitive, QORViz3DFaceView& view) {
  const auto* const face = dynamic_cast<const QOR3DFaceGP*>(&primitive);
  int isOwned;
  const QORViz3DFace* const indices = face ? face->GetVizPrimitive(isOwned) : nullptr;
  return indices && indices->GetView(view) && view.GetIndexCount() > 0 ? indices : nullptr;
}

Points ReadPositions(VisSGPrimitiveItem& item) {
  Points points;
  for (unsigned i = 0; i < item.GetNumberOfVertices(); ++i) {
    double position[3];
    // One unreadable position drops the others too, so that no gap shifts the points.
    if (FAILED(item.GetVertexComponent(i, VisVertexComponent_Position, VisDataType_Doublex3, position)))
      return {};
    points.emplace_back(position);
  }
  return points;
}

}  // namespace

Points GetCurveVertices(QORGraphicPrimitive& primitive) {
  void *found = nullptr, *state = nullptr;
  if (FAILED(primitive.QueryInterface(IID_IVisSG3DCurve, &found))) return {};
  const QORHolder<IVisSG3DCurve> curve(static_cast<IVisSG3DCurve*>(found));
  if (!curve || FAILED(curve->StartIteration(state, VisDrawTypeMask_Lines))) return {};
  Points points;
  // Only the first item is read. It is deleted before EndIteration, which must follow each
  // successful StartIteration.
  if (VisSGPrimitiveItem* item = nullptr; SUCCEEDED(curve->GetNext(state, item)))
    points = ReadPositions(*std::unique_ptr<VisSGPrimitiveItem>(item));
  curve->EndIteration(state);
  return points;
}

Points GetPlainVertices(const QORGraphicPrimitive& primitive) {
  const Array array(primitive);
  return array.Copy(0, array.Size());
}

Points GetVerticesInRange(const QORGraphicPrimitive& primitive) {
  QORViz3DFaceView view;
  const QORViz3DFace* const indices = GetIndices(primitive, view);
  if (!indices) return GetPlainVertices(primitive);
  unsigned first, last;
  indices->GetIndicesRange(first, last);
  // The last index is included, so 4 to 7 becomes Copy(4, 8) with four points; the wider size_t
  // keeps the sum from wrapping.
  return Array(primitive).Copy(first, size_t{last} + 1);
}

Points GetTriangleCorners(const QORGraphicPrimitive& primitive) {
  QORViz3DFaceView view;
  if (!GetIndices(primitive, view)) return GetPlainVertices(primitive);
  const Array array(primitive);
  Points corners;
  // One point for each index, without splitting strips or fans: a strip of 4 indices gives 4
  // points, not the 6 corners of its two triangles.
  for (const auto section : {view.Triangles, view.Strips, view.Fans}) {
    for (unsigned i = 0, count = view.GetIndexCount(section); i < count; ++i) {
      if (view.At(section, i) >= array.Size()) return {};
      corners.push_back(array[view.At(section, i)]);
    }
  }
  return corners;
}

Points GetRingPoints(QORGraphicPrimitive& primitive) {
  auto* const pipe = dynamic_cast<QOR3DCurvedPipeGP*>(&primitive);
  if (!pipe) return GetVerticesInRange(primitive);
  float *centers, *rings, *startNormal, *endNormal, inverseRadius;
  int ringCount, ringSize;
  pipe->Get(&centers, &ringCount, &rings, &ringSize, &startNormal, &endNormal, &inverseRadius);
  // Multiplied as size_t, since the product of two ints might overflow. With 3 rings of 8 points,
  // 24 points are copied.
  return ToPoints(rings, ringCount > 0 && ringSize > 0 ? size_t(ringCount) * ringSize : 0);
}

// In place: the face's interface would widen its indices for good, and every plane that is set comes here.
HRESULT GetFirstVertexPlane(QORGraphicPrimitive* primitive, QORMathPoint& origin, QORMathVector& normal) {
  if (!primitive) return E_INVALIDARG;
  QORViz3DFaceView view;
  if (!GetIndices(*primitive, view)) return E_FAIL;
  // The cast holds because GetIndices succeeds only for a QOR3DFaceGP.
  const QORVizFaceVertices vertices(view, static_cast<const QOR3DFaceGP*>(primitive)->GetVertexBuffer());
  for (const auto section : {view.Triangles, view.Strips, view.Fans}) {
    if (view.GetIndexCount(section) == 0) continue;
    const unsigned vertex = view.At(section, 0);
    // A first vertex without position or normals ends the search; later sections aren't tried, and
    // origin and normal stay as they were.
    if (!vertices.GetPosition(vertex) || !vertices.HasNormals()) break;
    origin = QORMathPoint(vertices.GetPosition(vertex));
    normal = QORMathVector(vertices.GetNormal(vertex));
    return S_OK;
  }
  return E_FAIL;
}

}  // namespace QORVisFacetPoints
