/*
 * Gives the iterators over single primitives their default behaviour. Each Accept hands the
 * iterator to the visitor method of its own kind, and meshes and faces then show their triangles
 * one by one if the visitor wants them. Bounds that a mesh doesn't keep are worked out here from
 * its triangles, through the same StartIteration, GetNext and EndIteration that a derived class
 * supplies. The remaining methods answer null, 0 or a failure code, so a derived class overrides
 * what it can tell.
 */
#include "iterators/QORVizPrimitiveIterator.h"

#include <algorithm>

#include "base/QORVizMetaClass.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "iterators/QORVizIteratorVisitor.h"

QORVizImplementIterator(QORVizPrimitiveIterator, QORVizIterator, QORVizMetaIteratorPrimitive);
QORVizImplementIterator(QORVizMeshIterator, QORVizPrimitiveIterator, QORVizMetaIteratorBounding);
QORVizImplementIterator(QORVizFaceIterator, QORVizMeshIterator, QORVizMetaIteratorFace);
QORVizImplementIterator(QORVizCurveIterator, QORVizPrimitiveIterator, QORVizMetaIteratorCurve);
QORVizImplementIterator(QORVizEdgeIterator, QORVizCurveIterator, QORVizMetaIteratorEdge);
QORVizImplementIterator(QORVizPointIterator, QORVizPrimitiveIterator, QORVizMetaIteratorPoint);

// Calls `take` with each corner of each triangle, and with how many came before it.
template <class Take>
static HRESULT ForEachCorner(QORVizMeshIterator& mesh, Take take) {
  void* handle;
  // A mesh that can't start, as with the E_NOTIMPL of the base class, hands its code on before
  // `take` is called even once. There is no iteration to end then.
  if (const HRESULT result = mesh.StartIteration(handle, QORVizIterateVertices); FAILED(result))
    return result;
  size_t count = 0;
  // The first GetNext that fails ends the loop, whatever its code, so the result tells only
  // whether starting and ending went well.
  for (QORVizMeshIterator::QORVizMeshItem item; SUCCEEDED(mesh.GetNext(handle, item));) {
    // The count goes up by 3 for each triangle: the corners of the second one come with 3, 4 and
    // 5.
    for (const float* const vertex : item.vertices) take(QORMathPointf(vertex), count++);
  }
  return mesh.EndIteration(handle);
}

void QORVizPrimitiveIterator::Accept(QORVizIteratorVisitor& visitor, void*) {
  visitor.VisitPrimitive(*this);
}

QORVizMeasurableIterator* QORVizPrimitiveIterator::GetMeasurableIterator() {
  return nullptr;
}
HRESULT QORVizPrimitiveIterator::IsOnPlaneSupport(const QORMathPointf&, const QORMathVectorf&) {
  return E_NOTIMPL;
}

void QORVizMeshIterator::Accept(QORVizIteratorVisitor& visitor, void*) {
  visitor.VisitMesh(*this);
  // Asked after VisitMesh, as the visitor may have stopped there.
  if (visitor.VisitTriangles() && !visitor.IsStopped()) AcceptTriangles(visitor);
}

void QORVizMeshIterator::AcceptTriangles(QORVizIteratorVisitor& visitor) {
  void* handle;
  if (FAILED(StartIteration(handle, visitor.GetIterationFlags()))) return;
  for (QORVizMeshItem item; !visitor.IsStopped() && SUCCEEDED(GetNext(handle, item));)
    visitor.VisitTriangle(item);
  // Also reached when the visitor stops halfway, so that an iteration that has started is ended
  // too.
  EndIteration(handle);
}

HRESULT QORVizMeshIterator::GetBoundingSphere(QOR3DBoundingSphere&) {
  return E_FAIL;
}
HRESULT QORVizMeshIterator::GetBoundingBox(float*, float*) {
  return E_FAIL;
}

HRESULT QORVizMeshIterator::ComputeBoundingSphere(QOR3DBoundingSphere& sphere) {
  if (const HRESULT kept = GetBoundingSphere(sphere); SUCCEEDED(kept)) return kept;
  QORMathPointf center;
  float radius = 0;
  // Grows a sphere corner by corner. With corners at 0, 4 and 6 on one axis it starts at 0 with
  // radius 0, goes to centre 2 and radius 2, then to centre 3 and radius 3. The result depends on
  // the order of the corners and needn't be the smallest sphere.
  const HRESULT result = ForEachCorner(*this, [&](const QORMathPointf& corner, size_t before) {
    if (before == 0) center = corner;
    const float distance = center.DistanceTo(corner);
    // The first corner leaves here as well, with distance 0 and radius 0, so the division below
    // never has a zero distance.
    if (distance <= radius) return;
    // The new sphere touches the corner, and the old one from outside.
    radius = (radius + distance) / 2;
    center = corner + (center - corner) * (radius / distance);
  });
  if (SUCCEEDED(result)) sphere = QOR3DBoundingSphere(center, radius);
  return result;
}

HRESULT QORVizMeshIterator::ComputeBoundingBox(float* center, float* halfSize) {
  if (const HRESULT kept = GetBoundingBox(center, halfSize); SUCCEEDED(kept)) return kept;
  QORMathPointf low, high;
  const HRESULT result = ForEachCorner(*this, [&](const QORMathPointf& corner, size_t before) {
    // Starting from the first corner, not from zeros, keeps the origin out of a box that doesn't
    // reach it.
    if (before == 0) low = high = corner;
    for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], corner[k]), high[k] = std::max(high[k], corner[k]);
  });
  // On failure the loop doesn't run, and nothing is written from corners that were never seen.
  // With low 1 and high 5 the centre is 3 and the half size 2.
  for (int k = 0; k < 3 && SUCCEEDED(result); ++k) {
    center[k] = (high[k] + low[k]) / 2;
    halfSize[k] = (high[k] - low[k]) / 2;
  }
  return result;
}

HRESULT QORVizMeshIterator::StartIteration(void*&, unsigned) {
  return E_NOTIMPL;
}
HRESULT QORVizMeshIterator::GetNext(void*, QORVizMeshItem&) {
  return E_NOTIMPL;
}
HRESULT QORVizMeshIterator::EndIteration(void*) {
  return E_NOTIMPL;
}
QORVizMeshData* QORVizMeshIterator::GetPrivateCopy() {
  return nullptr;
}

void QORVizFaceIterator::Accept(QORVizIteratorVisitor& visitor, void*) {
  // Doesn't go through QORVizMeshIterator::Accept, which would call VisitMesh for the face too;
  // hence the triangle step is repeated here.
  visitor.VisitFace(*this);
  if (visitor.VisitTriangles() && !visitor.IsStopped()) AcceptTriangles(visitor);
}

HRESULT QORVizFaceIterator::GetPlane(QORMathPointf&, QORMathVectorf&) {
  return E_NOTIMPL;
}

void QORVizCurveIterator::Accept(QORVizIteratorVisitor& visitor, void*) {
  visitor.VisitCurve(*this);
}

HRESULT QORVizCurveIterator::GetTopologicalType(QORVizCurveType&) {
  return E_NOTIMPL;
}
HRESULT QORVizCurveIterator::GetLineStyle(QORVizLineStyle&) {
  return E_NOTIMPL;
}
HRESULT QORVizCurveIterator::StartIteration(void*&, unsigned) {
  return E_NOTIMPL;
}
HRESULT QORVizCurveIterator::GetNext(void*, QORVizCurveItem&) {
  return E_NOTIMPL;
}
HRESULT QORVizCurveIterator::EndIteration(void*) {
  return E_NOTIMPL;
}

void QORVizEdgeIterator::Accept(QORVizIteratorVisitor& visitor, void*) {
  // An edge is shown as an edge only; VisitCurve isn't called for it from here.
  visitor.VisitEdge(*this);
}

unsigned QORVizEdgeIterator::GetNbBorderFaces() {
  return 0;
}
QORVizMeshIterator* QORVizEdgeIterator::GetBorderFace(unsigned) {
  return nullptr;
}

void QORVizPointIterator::Accept(QORVizIteratorVisitor& visitor, void*) {
  visitor.VisitPoint(*this);
}

unsigned QORVizPointIterator::GetNbPoints() {
  return 0;
}
const float* QORVizPointIterator::GetVertex(unsigned) {
  return nullptr;
}
