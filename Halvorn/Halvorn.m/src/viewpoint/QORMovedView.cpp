/*
 * Copies a viewpoint and its viewport and moves the copies into another frame, so that the source
 * stays as it is. The copies belong to the struct until its destructor frees them.
 */
#include "viewpoint/QORMovedView.h"

#include <cstdlib>

#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORMoveViews.h"

QORMovedView::~QORMovedView() {
  // Raw copies are no objects to destroy.
  std::free(viewpoint);
  std::free(viewport);
}

bool QORMovedView::Move(QORViewpoint& sourceViewpoint, QORViewport* sourceViewport,
                        const QOR4x4Matrix& inSpace, const QOR3x3Matrix& onSheet) {
  sourceViewpoint.Clone(&viewpoint);
  if (sourceViewport) sourceViewport->Clone(&viewport);
  // When this fails, a copy already made stays in its member, for the destructor to free.
  if (!viewpoint || !viewport) return false;
  if (sourceViewpoint.Is3D())
    QORMoveViewsInto(inSpace, static_cast<QOR3DViewpoint*>(viewpoint), static_cast<QOR3DViewport*>(viewport));
  else
    QORMoveViewsInto(onSheet, static_cast<QOR2DViewpoint*>(viewpoint), static_cast<QOR2DViewport*>(viewport));
  return true;
}
