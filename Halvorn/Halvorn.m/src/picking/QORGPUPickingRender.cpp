#include "picking/QORGPUPickingRender.h"

#include "viewpoint/QORViewpoint.h"

QORImplementClass(QORGPUPickingRender, QORPickingRender);

void QORGPUPickingRender::BeginDraw(QORViewpoint& viewpoint) {
  _showSpace = viewpoint.IsShowSpace();
  QORPickingRender::BeginDraw(viewpoint);
}
