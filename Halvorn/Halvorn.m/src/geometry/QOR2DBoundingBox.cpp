/*
 * Keeps rectangles around 2D content, which grow by union, follow a matrix and pass through
 * streams. Constructors, union, matrix and UnStream check whether the numbers tell a place, and a
 * rectangle that fails turns infinite. Its kind, such as empty or infinite, sits in
 * QORBoundingElement, and the four limits count only while HasVolume() holds.
 */
#include "geometry/QOR2DBoundingBox.h"

#include <algorithm>

#include "geometry/QOR3x3Matrix.h"
#include "geometry/QORPlace.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR2DBoundingBox, QORBoundingElement);

static bool HasPlace(const QOR2DBoundingBox& box) {
  const float reach[] = {std::abs(box.xmin) + std::abs(box.xmax), std::abs(box.ymin) + std::abs(box.ymax),
                         box.sizeMM};
  return !box.HasVolume() || QORIsPlace(reach);
}

// A box whose numbers tell no place becomes infinite, so that what holds many still knows where the others
// are.
static void CheckExtent(QOR2DBoundingBox& box) {
  if (HasPlace(box)) return;
  const bool isInvalid = box.IsInvalid();
  box.SetInfinite();
  if (isInvalid) box.SetInvalid();
  // The union takes the larger sizeMM even from a box without volume, so a wild one left here
  // would spread to whatever holds this box.
  box.sizeMM = 0;
}

QOR2DBoundingBox::QOR2DBoundingBox(float x1, float x2, float y1, float y2)
    : QORBoundingElement(Finite),
      xmin(std::min(x1, x2)),
      xmax(std::max(x1, x2)),
      ymin(std::min(y1, y2)),
      ymax(std::max(y1, y2)) {
  CheckExtent(*this);
}

QOR2DBoundingBox::QOR2DBoundingBox(const QORMathPoint2Df& centre, float sizeMM)
    : QORBoundingElement(Finite),
      xmin(centre.x),
      xmax(centre.x),
      ymin(centre.y),
      ymax(centre.y),
      sizeMM(sizeMM) {
  CheckExtent(*this);
}

QOR2DBoundingBox& QOR2DBoundingBox::operator+=(const QOR2DBoundingBox& other) {
  if (!HasPlace(other)) {  // anybody may write its members
    QOR2DBoundingBox infinite = other;
    CheckExtent(infinite);
    return *this += infinite;
  }
  if (other.HasVolume()) {
    // Asked before the base class merges the kinds below, since that may change the answer.
    // Without a volume the old limits mean nothing: x from -0.5 to 0.5 joined with 1 to 5 must
    // then give 1 to 5.
    const bool both = HasVolume();
    xmin = both ? std::min(xmin, other.xmin) : other.xmin;
    xmax = both ? std::max(xmax, other.xmax) : other.xmax;
    ymin = both ? std::min(ymin, other.ymin) : other.ymin;
    ymax = both ? std::max(ymax, other.ymax) : other.ymax;
  }
  sizeMM = std::max(sizeMM, other.sizeMM);
  QORBoundingElement::operator+=(other);
  return *this;
}

QOR2DBoundingBox& QOR2DBoundingBox::operator*=(const QOR3x3Matrix& matrix) {
  if (!HasVolume()) return *this;
  // All corners are worked out before the limits are overwritten. A quarter turn that takes (x, y)
  // to (-y, x) makes 0..2 by 0..1 into -1..0 by 0..2.
  const QORMathPoint2Df corners[4] = {
      matrix * QORMathPoint2Df(xmin, ymin), matrix * QORMathPoint2Df(xmax, ymin),
      matrix * QORMathPoint2Df(xmin, ymax), matrix * QORMathPoint2Df(xmax, ymax)};
  xmin = xmax = corners[0].x;
  ymin = ymax = corners[0].y;
  for (const QORMathPoint2Df& corner : corners) {
    xmin = std::min(xmin, corner.x), xmax = std::max(xmax, corner.x);
    ymin = std::min(ymin, corner.y), ymax = std::max(ymax, corner.y);
  }
  CheckExtent(*this);
  return *this;
}

void QOR2DBoundingBox::Stream(QORStreamer& streamer, int) {
  QORBoundingElement::Stream(streamer, 0);
  const float values[5] = {xmin, xmax, ymin, ymax, sizeMM};
  streamer.WriteFloat(values, 5);
}

void QOR2DBoundingBox::UnStream(QORStreamer& streamer) {
  QORBoundingElement::UnStream(streamer);
  // The order must stay that of Stream.
  for (float* value : {&xmin, &xmax, &ymin, &ymax, &sizeMM}) streamer.ReadFloat(*value);
  CheckExtent(*this);
}
