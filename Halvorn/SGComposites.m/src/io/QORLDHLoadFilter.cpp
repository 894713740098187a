/*
 * Decides for a rep at a given place whether it is loaded. The base takes everything; the box
 * filter moves the rep's bounding sphere into the world and compares it with the box.
 */
#include "io/QORLDHLoadFilter.h"

#include <algorithm>
#include <cmath>

#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DRep.h"

bool QORLDHBaseLoadFilter::operator()(QORRep*, const QOR4x4Matrix&) const {
  return true;
}

bool QORLDHAABoxLoadFilter::IsPointInsideAABox(const QORMathPoint& p) const {
  return p.x >= _min.x && p.x <= _max.x && p.y >= _min.y && p.y <= _max.y && p.z >= _min.z && p.z <= _max.z;
}

bool QORLDHAABoxLoadFilter::IsSphereInsideAABox(const QORMathPoint& center, double radius) const {
  const auto square = [](double value, double min, double max) {
    // Distance to the box along one axis, 0 within its range. For a box from 0 to 10, center (13,
    // 14, 5) gives 9 + 16 + 0 = 25, so radius 5 just touches.
    const double distance = value < min ? value - min : value > max ? value - max : 0;
    return distance * distance;
  };
  return radius * radius >= square(center.x, _min.x, _max.x) + square(center.y, _min.y, _max.y) +
                                square(center.z, _min.z, _max.z);
}

bool QORLDHInsideAABoxLoadFilter::operator()(QORRep* rep, const QOR4x4Matrix& matrix) const {
  if (!rep || !rep->IsA3DRep()) return false;
  const QOR3DBoundingSphere& sphere = static_cast<QOR3DRep*>(rep)->GetBoundingElement();
  double m[16];
  matrix.GetMatrix(m);
  // The longest axis counts: scales of 1, 2 and 3 turn radius 2 into 6.
  const double scale =
      std::max({std::hypot(m[0], m[1], m[2]), std::hypot(m[4], m[5], m[6]), std::hypot(m[8], m[9], m[10])});
  return IsSphereInsideAABox(matrix * QORMathPoint(sphere.GetCenter()), sphere.GetRadius() * scale);
}
