/*
 * Turns a viewpoint into the matrices and pixel rectangles that drawing needs. A 2D view gets its
 * matrix by projecting sample points through the viewpoint, relative to the part of the picture it
 * fills, and may then narrow what is shown. A 3D view takes the inverse of its own matrix and a
 * projection that fits the area.
 */
#include "SoftView.h"

#include <cmath>

#include "System/QORHandler.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Rectangle = SoftRaster::Rectangle;

// The part of the picture that the view fills, of which the raster may show a tile.
Rectangle GetPart(const QORViewpoint& viewpoint, const SoftView::Screen& screen) {
  const int pictureWidth = static_cast<int>(screen.width), pictureHeight = static_cast<int>(screen.height);
  int x, y, width, height;
  viewpoint.GetGLViewport(x, y, width, height);
  // An empty viewport stands for the whole picture.
  if (width == 0 || height == 0) return {0, 0, pictureWidth, pictureHeight};
  // The viewport counts y from the bottom, the rectangle from the top: in a picture 600 high, y
  // 100 and height 200 give rows 300 to 500.
  return {x, pictureHeight - y - height, x + width, pictureHeight - y};
}

// From the sheet to the clipping cube of the view.
SoftMatrix GetProjection2D(QORViewpoint& viewpoint, const Rectangle& part, const SoftView::Screen& screen) {
  constexpr float Distance = 1000;  // pixels, so that rounding doesn't matter
  const float middleX = static_cast<float>(part.left + part.right) / 2,
              middleY = static_cast<float>(part.top + part.bottom) / 2;
  QORMathPointf center, unused;
  viewpoint.ComputeModelFromPixel(middleX, middleY, center, unused, screen.width, screen.height,
                                  screen.mmInUnit, screen.pixelRatio);
  const float length =
      Distance * viewpoint.GetScaleFactor(screen.width, screen.height, screen.mmInUnit, screen.pixelRatio);
  const auto project = [&](float x, float y) {
    QORMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel(QORMathPointf(center.x + x, center.y + y, 0), pixel, screen.width,
                                    screen.height, screen.mmInUnit, screen.pixelRatio);
    return pixel;
  };
  // Three points give the whole map: the steps from origin to the other two, divided by length,
  // are pixels per model unit along each axis, even if the view is turned or mirrored.
  const QORMathPoint2Df origin = project(0, 0), right = project(length, 0), up = project(0, length);
  SoftMatrix matrix;
  // This also catches a NaN, before anything is divided by length.
  if (!(length > 0)) return matrix;

  // Clip space is 2 wide, so in a part of 800 pixels each takes 0.0025. The sign of y turns
  // because rows run downwards.
  const double toClipX = 2.0 / (part.right - part.left), toClipY = -2.0 / (part.bottom - part.top);
  matrix.m[0][0] = (right.x - origin.x) / length * toClipX;
  matrix.m[0][1] = (right.y - origin.y) / length * toClipY;
  matrix.m[1][0] = (up.x - origin.x) / length * toClipX;
  matrix.m[1][1] = (up.y - origin.y) / length * toClipY;
  // The last row is the shift. It takes off what the rows above make of the centre, so that the
  // centre lands where the viewpoint projected it.
  matrix.m[3][0] = (origin.x - middleX) * toClipX - center.x * matrix.m[0][0] - center.y * matrix.m[1][0];
  matrix.m[3][1] = (origin.y - middleY) * toClipY - center.x * matrix.m[0][1] - center.y * matrix.m[1][1];
  return matrix;
}

// Near and far planes that meet show no part of the scene, but the surroundings all the same.
SoftMatrix GetProjection3D(QOR3DViewpoint& viewpoint, const Rectangle& area, float pixelRatio) {
  const auto width = static_cast<float>(area.right - area.left),
             height = static_cast<float>(area.bottom - area.top);
  float left, right, bottom, top, near, far;
  viewpoint.GetFrustum(width, height, 1, pixelRatio, &left, &right, &bottom, &top, &near, &far);
  QORHandler<QOR3DViewpoint> shown(&viewpoint);
  if (near == far) {
    // The planes are parted on a clone, so the caller's viewpoint keeps its own. The smallest step
    // a float allows gives the projection a depth other than zero.
    shown = QORHandler<QOR3DViewpoint>::Adopt(viewpoint.Clone());
    shown->SetFrustum(left, right, bottom, top, near, std::nextafter(near, INFINITY), 1);
  }
  QOR4x4Matrix projection;
  shown->ComputeProjectionMatrix(width, height, pixelRatio, projection);
  return SoftMatrix(projection);
}

// A clipped sheet shows only a rectangle, which the viewpoint gives in pixels of the picture.
Rectangle GetSheet(QOR2DViewpoint& viewpoint, const Rectangle& area, const Rectangle& part) {
  QORMathPoint2Df lowerLeft, upperRight;
  if (!viewpoint.GetClippedViewport(lowerLeft, upperRight)) return area;
  // Moves pixels from the part to the area: with part.left 100 and area.left 0, x 150 becomes 50.
  const auto toX = [&](float x) { return static_cast<int>(std::lround(x)) + area.left - part.left; };
  const auto toY = [&](float y) { return static_cast<int>(std::lround(y)) + area.top - part.top; };
  return area.Intersect({toX(lowerLeft.x), toY(upperRight.y), toX(upperRight.x), toY(lowerLeft.y)});
}

}  // namespace

SoftView::SoftView(QORViewpoint& viewpoint, const Rectangle& area, const Screen& screen)
    : area(area), shown(area) {
  if (!viewpoint.Is3D()) {
    const Rectangle part = GetPart(viewpoint, screen);
    toClip = GetProjection2D(viewpoint, part, screen);
    shown = GetSheet(static_cast<QOR2DViewpoint&>(viewpoint), area, part);
    return;
  }
  QOR3DViewpoint& viewpoint3D = static_cast<QOR3DViewpoint&>(viewpoint);
  toEye = SoftMatrix(viewpoint3D.GetInverseMatrix());
  toClip = GetProjection3D(viewpoint3D, area, screen.pixelRatio);
}
