/*
 * Decides whether a curve can be left out of a view and how many straight lines replace an arc of
 * it. Both answers depend on the size of a pixel in model units. The control points stand in for
 * the curve, so for the view test the caller must know that they enclose it.
 */
#include "twod/QOR2DPixelSize.h"

#include <algorithm>
#include <cmath>

#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"

bool QORLiesBesideView(QOR2DBoundingBox box, const QORRender& render, const QORViewport& viewport,
                       float pixelSize) {
  constexpr float thickestLineInMM = 5;
  const float unitsPerMM = pixelSize * render.GetMMInSupportUnit();
  box.sizeMM = thickestLineInMM;
  return viewport.Is3D()
             ? static_cast<const QOR3DViewport&>(viewport).IsOutside(QOR3DBoundingSphere(box), unitsPerMM)
             : static_cast<const QOR2DViewport&>(viewport).IsOutside(box, unitsPerMM);
}

bool QORLiesBesideView(std::span<const QORMathPoint2Df> controls, const QORRender& render,
                       const QORViewport& viewport) {
  if (controls.empty()) return false;
  QOR2DBoundingBox box(controls[0].x, controls[0].x, controls[0].y, controls[0].y);
  for (const QORMathPoint2Df& point : controls) {
    box.xmin = std::min(box.xmin, point.x), box.xmax = std::max(box.xmax, point.x);
    box.ymin = std::min(box.ymin, point.y), box.ymax = std::max(box.ymax, point.y);
  }
  return QORLiesBesideView(box, render, viewport, QORGet2DPixelSize(render, controls[0]));
}

// From the largest second derivative that the control points allow.
int QORCountLinesOfArc(std::span<const QORMathPoint2Df> controls, float pixelSize) {
  constexpr double sag = 0.25;  // pixels
  constexpr double mostLines = 1000;
  double bend = 0;
  // Fewer than three control points skip the loop; bend stays 0 and the result is 2.
  for (size_t i = 2; i < controls.size(); ++i)
    bend = std::max(bend, std::hypot(double{controls[i - 2].x} - 2.0 * controls[i - 1].x + controls[i].x,
                                     double{controls[i - 2].y} - 2.0 * controls[i - 1].y + controls[i].y));
  const auto degree = static_cast<double>(controls.size()) - 1;
  // A line over 1/n of the arc strays from it by at most the second derivative / (8 * n * n), and
  // that derivative is at most degree * (degree - 1) * bend. A cubic with bend 10 and pixel size 1
  // gives the root of 0.75 * 10 / 0.25 = 30, about 5.5, which becomes 6.
  const double lines = std::sqrt(degree * (degree - 1) / 8 * bend / (sag * pixelSize));
  // An even number, which reaches the top of an arch.
  return lines > 2 ? 2 * static_cast<int>(std::ceil(std::min(lines, mostLines) / 2)) : 2;
}
