#include "SoftView.h"

#include <cmath>

#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Rectangle = SoftRaster::Rectangle;

// From the sheet to the clipping cube of the view. The viewpoint tells where points lie in a picture of the
// whole size, of which a smaller view shows the middle.
SoftMatrix GetProjection2D(QORViewpoint& viewpoint, const Rectangle& area, const SoftView::Screen& screen) {
  constexpr float Distance = 1000;  // pixels, so that rounding doesn't matter
  QORMathPointf center, unused;
  viewpoint.ComputeModelFromPixel(screen.width / 2, screen.height / 2, center, unused, screen.width,
                                  screen.height, screen.mmInUnit, screen.pixelRatio);
  const float length =
      Distance * viewpoint.GetScaleFactor(screen.width, screen.height, screen.mmInUnit, screen.pixelRatio);
  const auto project = [&](float x, float y) {
    QORMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel(QORMathPointf(center.x + x, center.y + y, 0), pixel, screen.width,
                                    screen.height, screen.mmInUnit, screen.pixelRatio);
    return pixel;
  };
  const QORMathPoint2Df origin = project(0, 0), right = project(length, 0), up = project(0, length);
  SoftMatrix matrix;
  if (!(length > 0)) return matrix;

  const double viewWidth = area.right - area.left, viewHeight = area.bottom - area.top;
  const double toClipX = 2 * viewHeight / (screen.height * viewWidth), toClipY = -2 / double{screen.height};
  matrix.m[0][0] = (right.x - origin.x) / length * toClipX;
  matrix.m[0][1] = (right.y - origin.y) / length * toClipY;
  matrix.m[1][0] = (up.x - origin.x) / length * toClipX;
  matrix.m[1][1] = (up.y - origin.y) / length * toClipY;
  matrix.m[3][0] =
      (origin.x - screen.width / 2) * toClipX - center.x * matrix.m[0][0] - center.y * matrix.m[1][0];
  matrix.m[3][1] =
      (origin.y - screen.height / 2) * toClipY - center.x * matrix.m[0][1] - center.y * matrix.m[1][1];
  return matrix;
}

// A clipped sheet shows only a rectangle, which the viewpoint gives in pixels of the whole picture.
Rectangle GetSheet(QOR2DViewpoint& viewpoint, const Rectangle& area, const SoftView::Screen& screen) {
  QORMathPoint2Df lowerLeft, upperRight;
  if (!viewpoint.GetClippedViewport(lowerLeft, upperRight)) return area;
  const float scale = static_cast<float>(area.bottom - area.top) / screen.height;
  const auto toX = [&](float x) {
    return static_cast<int>(std::lround((x - screen.width / 2) * scale) + (area.left + area.right) / 2);
  };
  const auto toY = [&](float y) { return static_cast<int>(std::lround(y * scale)) + area.top; };
  return area.Intersect({toX(lowerLeft.x), toY(upperRight.y), toX(upperRight.x), toY(lowerLeft.y)});
}

}  // namespace

SoftView::SoftView(QORViewpoint& viewpoint, const Rectangle& area, const Screen& screen)
    : area(area), shown(area) {
  if (!viewpoint.Is3D()) {
    toClip = GetProjection2D(viewpoint, area, screen);
    shown = GetSheet(static_cast<QOR2DViewpoint&>(viewpoint), area, screen);
    return;
  }
  QOR3DViewpoint& viewpoint3D = static_cast<QOR3DViewpoint&>(viewpoint);
  toEye = SoftMatrix(viewpoint3D.GetInverseMatrix());
  QOR4x4Matrix projection;  // stays when the viewpoint shows nothing
  viewpoint3D.ComputeProjectionMatrix(static_cast<float>(area.right - area.left),
                                      static_cast<float>(area.bottom - area.top), screen.pixelRatio,
                                      projection);
  toClip = SoftMatrix(projection);
}
