/*
 * Turns on path traversal in the base render and takes the show space state from the viewpoint
 * when drawing begins.
 */
#include "picking/QORGPUPickingRender.h"

#include "viewpoint/QORViewpoint.h"

QORImplementClass(QORGPUPickingRender, QORPickingRender);

QORGPUPickingRender::QORGPUPickingRender(const QORSupport& support, float x, float y, float dx, float dy,
                                         QORPickPathList& hits)
    : QORPickingRender(support, x, y, dx, dy, hits) {
  SetTraverseDrawPath(true);
}

void QORGPUPickingRender::BeginDraw(QORViewpoint& viewpoint) {
  // Set first, so that the base's BeginDraw already finds it.
  _showSpace = viewpoint.IsShowSpace();
  QORPickingRender::BeginDraw(viewpoint);
}
