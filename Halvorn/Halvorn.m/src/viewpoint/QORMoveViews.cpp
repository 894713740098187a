#include "viewpoint/QORMoveViews.h"

#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

template <class Matrix>
void Move(const Matrix& frame, auto* viewpoint, auto* viewport) {
  Matrix inverse;
  frame.GetInvertedMatrix(inverse);
  if (viewport) *viewport *= inverse;
  if (viewpoint) *viewpoint *= inverse;
}

}  // namespace

void QORMoveViewsInto(const QOR4x4Matrix& frame, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) {
  Move(frame, viewpoint, viewport);
}

void QORMoveViewsInto(const QOR3x3Matrix& frame, QOR2DViewpoint* viewpoint, QOR2DViewport* viewport) {
  Move(frame, viewpoint, viewport);
}
