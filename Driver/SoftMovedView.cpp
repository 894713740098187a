#include "SoftMovedView.h"

#include <cstdlib>

#include "SoftMatrix.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

SoftMovedView::~SoftMovedView() {
  // Raw copies are no objects to destroy.
  std::free(viewpoint);
  std::free(viewport);
}

bool SoftMovedView::Move(QORViewpoint& source, const SoftMatrix& model) {
  source.Clone(&viewpoint);
  if (source.GetViewport()) source.GetViewport()->Clone(&viewport);
  if (!viewpoint || !viewport) return false;
  if (source.Is3D()) {
    QOR4x4Matrix inverse;
    QOR4x4Matrix(&model.m[0][0]).GetInvertedMatrix(inverse);
    static_cast<QOR3DViewpoint&>(*viewpoint) *= inverse;
    static_cast<QOR3DViewport&>(*viewport) *= inverse;
  } else {
    const QOR3x3Matrix inverse = model.GetPlane().GetInvertedMatrix();
    static_cast<QOR2DViewpoint&>(*viewpoint) *= inverse;
    static_cast<QOR2DViewport&>(*viewport) *= inverse;
  }
  return true;
}
