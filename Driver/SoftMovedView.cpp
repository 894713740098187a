/*
 * Clones the viewpoint and viewport of a view and moves the copies by the matrix of a model, while
 * the source stays as it is. A 3D view takes the whole matrix, a 2D one what GetPlane makes of it.
 */
#include "SoftMovedView.h"

#include <cstdlib>

#include "SoftMatrix.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORMoveViews.h"

SoftMovedView::~SoftMovedView() {
  // Raw copies are no objects to destroy.
  std::free(viewpoint);
  std::free(viewport);
}

bool SoftMovedView::Move(QORViewpoint& source, const SoftMatrix& model) {
  source.Clone(&viewpoint);
  if (source.GetViewport()) source.GetViewport()->Clone(&viewport);
  // Without a viewport the viewpoint may be cloned already; the destructor frees it.
  if (!viewpoint || !viewport) return false;
  if (source.Is3D()) {
    QORMoveViewsInto(QOR4x4Matrix(&model.m[0][0]), static_cast<QOR3DViewpoint*>(viewpoint),
                     static_cast<QOR3DViewport*>(viewport));
  } else {
    QORMoveViewsInto(model.GetPlane(), static_cast<QOR2DViewpoint*>(viewpoint),
                     static_cast<QOR2DViewport*>(viewport));
  }
  return true;
}
