/*
 * Records a drawn face when one of its vertices lies in the window. DrawQORViz3DFace resets
 * _distance, lets the base run through the triangles, and adds a path if PickTriangle3D has left a
 * vertex in _nearest. What the two share holds for one face only.
 */
#include "picking/QORDecodeFacesInSelectionTrapRender.h"

#include <cmath>
#include <limits>

#include "picking/QORPickPath.h"

QORImplementClass(QORDecodeFacesInSelectionTrapRender, QORPickingNoOutsideRender);

QORDecodeFacesInSelectionTrapRender::QORDecodeFacesInSelectionTrapRender(const QORSupport& support, float x,
                                                                         float y, float dx, float dy,
                                                                         QORPickPathList& hits)
    : QORPickingNoOutsideRender(support, x, y, dx, dy, hits) {
  SetTraverseDrawPath(true);
}

bool QORDecodeFacesInSelectionTrapRender::IsPickable(const QORGraphicAttributeSet& attributes) {
  return !attributes.Has(QORGraphicAttributeSet::NotPickable);
}

void QORDecodeFacesInSelectionTrapRender::DrawQORViz3DFace(QORViz3DFace* face) {
  _distance = std::numeric_limits<double>::infinity();
  QORPickingNoOutsideRender::DrawQORViz3DFace(face);
  if (std::isinf(_distance)) return;
  GetCurrentPath().SetIntersection(_nearest);
  AddPickPath();
}

int QORDecodeFacesInSelectionTrapRender::PickTriangle3D(const float* a, const float* b, const float* c,
                                                        const float*, int) {
  for (const float* const corner : {a, b, c}) {
    const QORMathPoint point = Locate(corner, 3);
    const double distance = point.SquareDistanceTo(GetTrap()._pickOrigin);
    // Neighbouring triangles offer their shared vertices again; those fall out at the first test,
    // as equal is not nearer, and skip the window test.
    if (!(distance < _distance) || !GetTrap().window.IsInside(point, 0)) continue;
    _nearest = point;
    _distance = distance;
  }
  return 0;
}
