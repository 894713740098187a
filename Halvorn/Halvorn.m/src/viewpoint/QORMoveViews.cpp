/*
 * Moves a camera and its viewport into a frame by multiplying both with the inverse of the frame's
 * matrix. One template does so for space and for sheets, and the two public functions only supply
 * the types and a starting matrix.
 */
#include "viewpoint/QORMoveViews.h"

#include <cfloat>

#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

void Open(QOR3DViewport& viewport) {
  viewport = QOR3DViewport();
}
void Open(QOR2DViewport& viewport) {
  viewport.SetParameter(-FLT_MAX, FLT_MAX, -FLT_MAX, FLT_MAX);
}

// The last matrix is singular, and stays so without an inverse.
template <class Matrix>
void Move(const Matrix& frame, auto* viewpoint, auto* viewport, Matrix inverse) {
  frame.GetInvertedMatrix(inverse);
  if (inverse.GetDeterminant() == 0) {
    if (viewport) Open(*viewport);
    return;
  }
  if (viewport) *viewport *= inverse;
  if (viewpoint) *viewpoint *= inverse;
}

}  // namespace

void QORMoveViewsInto(const QOR4x4Matrix& frame, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) {
  constexpr QORMathVectorf none;
  // Four equal vectors give a determinant of 0, which Move takes as the sign that nothing was
  // inverted.
  Move(frame, viewpoint, viewport, QOR4x4Matrix(none, none, none, none));
}

void QORMoveViewsInto(const QOR3x3Matrix& frame, QOR2DViewpoint* viewpoint, QOR2DViewport* viewport) {
  Move(frame, viewpoint, viewport, QOR3x3Matrix(QORMathVector2Df(), QORMathVector2Df(), {}));
}
