#include "geometry/QORAABox.h"

#include <cmath>
#include <limits>

#include "System/QORFatalError.h"

namespace {

// One corner coordinate. When a half size vanishes in the rounding, the next number in its direction.
float Corner(float centre, float halfSize, float direction) {
  const float corner = centre + direction * halfSize;
  if (corner != centre || !(halfSize > 0)) return corner;
  return std::nextafterf(centre, direction * std::numeric_limits<float>::max());
}

QORMathPointf Corner(const QORMathPointf& centre, const QORMathVectorf& halfSize, float direction) {
  return QORMathPointf(Corner(centre.x, halfSize.x, direction), Corner(centre.y, halfSize.y, direction),
                       Corner(centre.z, halfSize.z, direction));
}

// Reversed on all axes is allowed, on some of them a fault of the caller.
void Normalize(QORMathVectorf& _halfSize) {
  if (_halfSize.x < 0 && _halfSize.y < 0 && _halfSize.z < 0) _halfSize = -_halfSize;
  QORAssertFatal(_halfSize.x >= 0);
  QORAssertFatal(_halfSize.y >= 0);
  QORAssertFatal(_halfSize.z >= 0);
}

}  // namespace

QORAABox::QORAABox(const QORMathPointf& min, const QORMathPointf& max, int) {
  Set(min, max);
}

QORAABox::QORAABox(const QORMathPointf& centre, const QORMathVectorf& halfSize)
    : _centre(centre), _halfSize(halfSize) {
  Normalize(_halfSize);
}

void QORAABox::Set(const QORMathPointf& min, const QORMathPointf& max, int) {
  _centre = QORMathPointf((min.x + max.x) * 0.5f, (min.y + max.y) * 0.5f, (min.z + max.z) * 0.5f);
  _halfSize = (max - min) * 0.5f;
  Normalize(_halfSize);
}

QORMathPointf QORAABox::GetMin() const {
  return Corner(_centre, _halfSize, -1);
}

QORMathPointf QORAABox::GetMax() const {
  return Corner(_centre, _halfSize, 1);
}

bool QORAABox::Overlap(const QORAABox& box) const {
  const QORMathPointf min = GetMin(), max = GetMax(), otherMin = box.GetMin(), otherMax = box.GetMax();
  for (int i = 0; i < 3; ++i) {
    if (otherMin[i] > max[i] || min[i] > otherMax[i]) return false;
  }
  return true;
}

bool QORAABox::Intersect(const QORAABox& box, QORAABox& common) const {
  if (!Overlap(box)) return false;
  QORMathPointf min = box.GetMin(), max = box.GetMax();
  for (int i = 0; i < 3; ++i) {
    min[i] = std::fmax(min[i], _centre[i] - _halfSize[i]);
    max[i] = std::fmax(min[i], std::fmin(max[i], _centre[i] + _halfSize[i]));  // a touch may round to below 0
  }
  common.Set(min, max);
  return true;
}

bool QORAABox::Contains(const QORAABox& box) const {
  QORAABox common;
  return Intersect(box, common) && common.IsSimilar(box);
}

void QORAABox::AddContent(const QORAABox& box) {
  QORMathPointf min = box.GetMin(), max = box.GetMax();
  for (int i = 0; i < 3; ++i) {
    max[i] = std::fmax(max[i], _centre[i] + _halfSize[i]);
    min[i] = std::fmin(min[i], _centre[i] - _halfSize[i]);
  }
  Set(min, max);
}
