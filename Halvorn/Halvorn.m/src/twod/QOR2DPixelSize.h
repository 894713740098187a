#pragma once

#include "geometry/QOR2DBoundingBox.h"
#include "render/QORRender.h"

// Model units for a pixel at a point of a sheet, which may also stand in a 3D view.
inline float QORGet2DPixelSize(const QORRender& render, const QORMathPoint2Df& point) {
  return render.Get2DViewpoint() ? render.GetPixelFromModelRatio()
                                 : render.GetPixelFromModelRatio(QORMathPointf(point.x, point.y, 0));
}

// Whether the view shows nothing of this box, nor of thick lines along its border.
QOR_EXPORT bool QORLiesBesideView(QOR2DBoundingBox box, const QORRender& render, const QORViewport& viewport,
                                  float pixelSize);
