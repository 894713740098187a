/*
 * Does the shared work of filters that cut geometry themselves: it brings spheres and corners into
 * global coordinates and leaves the verdict to the subclass's IsSphereFiltered and
 * IsElementFiltered. Whole reps and nodes go through IsWholeFiltered, the points, lines and
 * triangles of visitors through TestElement. HandOver works the other way and takes what a cut
 * left back to the frame of the caller.
 */
#include "filters/l_QORVisCuttingFilter.h"

#include <cstdlib>

#include "bounds/QOR3DBoundingBoxRender.h"
#include "filters/QORVisVisitorQueries.h"
#include "reps/QOR3DRep.h"

QOR3DBoundingBoxRender* l_QORVisCuttingFilter::AsMeasuring(QORRender& render) {
  // The type is checked before the cast, which itself checks nothing. IsFiltered reads null as not
  // filtered, so other renders keep their reps.
  if (!render.GetMetaObject()->IsAKindOf(QOR3DBoundingBoxRender::MetaObject())) return nullptr;
  auto* const measuring = static_cast<QOR3DBoundingBoxRender*>(&render);
  return measuring->GetFiltersApply() ? measuring : nullptr;
}

QOR4x4Matrix l_QORVisCuttingFilter::GetCurrentMatrix(QORRender& render) {
  QOR4x4Matrix matrix;
  render.GetCurrentMatrix(matrix);
  return matrix;
}

QOR4x4Matrix l_QORVisCuttingFilter::Inverse(const QOR4x4Matrix& matrix) {
  QOR4x4Matrix inverse;
  matrix.GetInvertedMatrix(inverse);
  return inverse;
}

int l_QORVisCuttingFilter::HandOver(std::span<const QORMathPoint> points, int corners,
                                    const QOR4x4Matrix& toCaller, QORMathPointf*& cutPoints, int& cutCount) {
  // No points left means that the cut took everything, so the caller gets Filtered and no block.
  if (points.empty()) return VisFilterResult_Filtered;
  cutPoints = static_cast<QORMathPointf*>(std::malloc(points.size() * sizeof(QORMathPointf)));
  // Without memory the piece stays whole rather than vanishing.
  if (!cutPoints) return VisFilterResult_Kept;
  for (size_t i = 0; i < points.size(); ++i) cutPoints[i] = QORMathPointf(toCaller * points[i]);
  // Counts pieces, not points: 6 points at 3 corners each make 2 triangles.
  cutCount = static_cast<int>(points.size()) / corners;
  return VisFilterResult_Cut;
}

// What keeps its size on the screen may reach farther than its sphere: its elements tell.
bool l_QORVisCuttingFilter::IsWholeFiltered(const QOR3DBoundingSphere& bounds,
                                            const QOR4x4Matrix& matrix) const {
  // Infinite bounds are never filtered as a whole. The radius has to follow the scale of the
  // matrix: 2 under a scale of 3 is tested as 6.
  return !bounds.IsInfinite() && bounds.GetRadiusMM() <= 0 &&
         IsSphereFiltered(matrix * QORMathPoint(bounds.GetCenter()),
                          matrix.GetScaling() * bounds.GetRadius());
}

int l_QORVisCuttingFilter::IsFiltered(QORRep& rep, QORRender& render) {
  // The order matters: the cast to QOR3DRep holds only after IsA3DRep, and the bounds are fetched
  // only for a render that measures.
  return rep.IsA3DRep() && AsMeasuring(render) &&
         IsWholeFiltered(static_cast<QOR3DRep&>(rep).GetBoundsFor(render), GetCurrentMatrix(render));
}

HRESULT l_QORVisCuttingFilter::IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered) {
  void* found = nullptr;
  if (FAILED(node.QueryInterface(IID_IVisSG3DNode, &found))) return S_OK;
  const QORHolder<IVisSG3DNode> node3D(static_cast<IVisSG3DNode*>(found));
  QOR3DBoundingSphere sphere;
  filtered =
      SUCCEEDED(node3D->GetBoundingElement(sphere)) && IsWholeFiltered(sphere, QORVisLocalToGlobal(visitor));
  return S_OK;
}

HRESULT l_QORVisCuttingFilter::TestElement(_VisDataType type, std::initializer_list<const void*> points,
                                           VisSGVisitor& visitor, int& filtered) const {
  // Checked before any point is read, since the type alone tells how wide the coordinates are.
  if (type != VisDataType_Floatx3 && type != VisDataType_Doublex3) return E_FAIL;
  const QOR4x4Matrix matrix = QORVisLocalToGlobal(visitor);
  // Room for a triangle, the largest element that the three callers pass; the span below covers
  // just the corners filled in.
  QORMathPoint corners[3];
  size_t count = 0;
  for (const void* const point : points) {
    corners[count++] =
        matrix * (type == VisDataType_Floatx3 ? QORMathPoint(static_cast<const float*>(point))
                                              : QORMathPoint(static_cast<const double*>(point)));
  }
  filtered = IsElementFiltered({corners, count});
  return S_OK;
}

HRESULT l_QORVisCuttingFilter::IsSGPointFiltered(_VisDataType type, const void* point, VisSGVisitor& visitor,
                                                 int& filtered) {
  return TestElement(type, {point}, visitor, filtered);
}

HRESULT l_QORVisCuttingFilter::IsSGLineFiltered(_VisDataType type, const void* p1, const void* p2,
                                                VisSGVisitor& visitor, int& filtered) {
  return TestElement(type, {p1, p2}, visitor, filtered);
}

HRESULT l_QORVisCuttingFilter::IsSGTriangleFiltered(_VisDataType type, const void* p1, const void* p2,
                                                    const void* p3, VisSGVisitor& visitor, int& filtered) {
  return TestElement(type, {p1, p2, p3}, visitor, filtered);
}
