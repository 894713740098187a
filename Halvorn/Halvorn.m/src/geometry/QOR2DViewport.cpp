/*
 * Tests 2D boxes and points against the visible rectangle, and moves or copies that rectangle.
 * IsInside and IsOutside are two separate questions: a box for which both answer 0 crosses the
 * border, or is of a kind that has no limits to compare. Comparisons rely on each minimum not
 * exceeding its maximum, which SetParameter leaves to its caller.
 */
#include "geometry/QOR2DViewport.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "System/QORNewOrThrow.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR3x3Matrix.h"

QORImplementClass(QOR2DViewport, QORViewport);

QOR2DViewport::QOR2DViewport(float x1, float x2, float y1, float y2)
    : _xmin(std::min(x1, x2)), _xmax(std::max(x1, x2)), _ymin(std::min(y1, y2)), _ymax(std::max(y1, y2)) {}

// Takes over the four limits alone; the base class part of this viewport stays as it is.
QOR2DViewport& QOR2DViewport::operator=(const QOR2DViewport& other) {
  SetParameter(other._xmin, other._xmax, other._ymin, other._ymax);
  return *this;
}

QOR2DViewport& QOR2DViewport::operator*=(const QOR3x3Matrix& matrix) {
  const QORMathPoint2Df corners[] = {
      matrix * QORMathPoint2Df(_xmin, _ymin), matrix * QORMathPoint2Df(_xmax, _ymin),
      matrix * QORMathPoint2Df(_xmin, _ymax), matrix * QORMathPoint2Df(_xmax, _ymax)};
  SetParameter(corners[0].x, corners[0].x, corners[0].y, corners[0].y);
  for (const QORMathPoint2Df& corner : corners) {
    _xmin = std::min(_xmin, corner.x);
    _xmax = std::max(_xmax, corner.x);
    _ymin = std::min(_ymin, corner.y);
    _ymax = std::max(_ymax, corner.y);
  }
  return *this;
}

void QOR2DViewport::SetParameter(float xmin, float xmax, float ymin, float ymax) {
  _xmin = xmin;
  _xmax = xmax;
  _ymin = ymin;
  _ymax = ymax;
}

void QOR2DViewport::GetParameter(float* xmin, float* xmax, float* ymin, float* ymax) const {
  *xmin = _xmin;
  *xmax = _xmax;
  *ymin = _ymin;
  *ymax = _ymax;
}

int QOR2DViewport::IsInside(const QOR2DBoundingBox& box, float mmScale) const {
  if (box.IsEmpty() || box.IsInfinite() || box.IsContain()) return 0;
  // The margin goes around the whole box. With limits 0..10, a box 2..9 of 2 mm at scale 0.25
  // reaches 9.5 and is inside; at scale 1 it reaches 11 and is neither inside nor outside.
  const float margin = mmScale * box.sizeMM;
  return _xmax >= box.xmax + margin && box.xmin - margin >= _xmin && _ymax >= box.ymax + margin &&
         box.ymin - margin >= _ymin;
}

int QOR2DViewport::IsOutside(const QOR2DBoundingBox& box, float mmScale) const {
  if (box.IsEmpty() || box.IsInfinite() || box.IsContain()) return 0;
  const float margin = mmScale * box.sizeMM;
  return _xmin > box.xmax + margin || box.xmin - margin > _xmax || _ymin > box.ymax + margin ||
         box.ymin - margin > _ymax;
}

int QOR2DViewport::CSoutcode(float x, float y) const {
  // The shifts bind tighter than the bars. A point beyond top and right gives 1 + 4 = 5; two
  // points that share a bit lie beyond the same side, so the segment between them stays out of
  // view.
  return (y > _ymax) | (y < _ymin) << 1 | (x > _xmax) << 2 | (x < _xmin) << 3;
}

QORViewport* QOR2DViewport::Clone(QORViewport** block) {
  // Any viewport may be copied over the block later.
  static_assert(sizeof(QOR2DViewport) <= sizeof(QOR3DViewport));
  // The flag belongs to the block, not to the viewport copied into it, so it is read before the
  // new object takes the place and put back afterwards.
  const int malloced = *block ? (*block)->IsMalloced() : 0;
  void* const place = *block ? static_cast<void*>(*block) : std::malloc(sizeof(QOR3DViewport));
  if (!place) return nullptr;
  *block = ::new (place) QOR2DViewport(*this);
  (*block)->IsMalloced(malloced);
  return *block;
}

QORViewport* QOR2DViewport::Clone() {
  return QORNewOrThrow<QOR2DViewport>(*this);
}

int QOR2DViewport::SizeOf() {
  return sizeof(QOR2DViewport);
}
