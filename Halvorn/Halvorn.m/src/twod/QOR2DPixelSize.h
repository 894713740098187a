#pragma once

#include <span>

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
// The same for a curve within its control points.
QOR_EXPORT bool QORLiesBesideView(std::span<const QORMathPoint2Df> controls, const QORRender& render,
                                  const QORViewport& viewport);

// How many lines show an arc of a curve with these control points so that nobody sees their corners.
QOR_EXPORT int QORCountLinesOfArc(std::span<const QORMathPoint2Df> controls, float pixelSize);
