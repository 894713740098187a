#include "geometry/QORSphereAroundAll.h"

#include <algorithm>
#include <cmath>
#include <limits>

void QORSphereAroundAll::AddAnother(const QOR3DBoundingSphere& sphere) {
  if (_balls.empty()) {
    constexpr size_t OfMost = 16;
    _balls.reserve(OfMost);
    _union.GetBox(_min, _max);
    Note(_union);
  }
  Note(sphere);
  _union.AddBall(sphere);
}

void QORSphereAroundAll::Note(const QOR3DBoundingSphere& sphere) {
  _balls.push_back({sphere.GetCenter(), sphere.GetRadius(), sphere._reach});
  QORMathPoint min, max;
  sphere.GetBox(min, max);
  for (int axis = 0; axis < 3; ++axis) {
    _min[axis] = std::min(_min[axis], min[axis]);
    _max[axis] = std::max(_max[axis], max[axis]);
  }
}

// The square of how far from the middle anything may lie that is within both the ball and its box.
double QORSphereAroundAll::GetSquareReach(const Ball& ball, const QORMathPoint& middle) {
  const QORMathVector way = QORMathPoint(ball.centre) - middle;
  const double radius = ball.radius, part = radius / QOR3DBoundingSphere::Whole, square = way * way;
  const double byBall = std::sqrt(square) + radius;
  if (ball.reach == QOR3DBoundingSphere::NoBox) return byBall * byBall;
  double byBoth = square + radius * radius, byBox = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const double down = way[axis] - ball.reach[axis] * part, up = way[axis] + ball.reach[3 + axis] * part;
    byBoth += 2 * std::max(way[axis] * (down - way[axis]), way[axis] * (up - way[axis]));
    byBox += std::max(down * down, up * up);
  }
  return std::min({byBall * byBall, byBoth, byBox});
}

void QORSphereAroundAll::Tighten() {
  const QORMathPointf centre(_min + (_max - _min) * 0.5);
  const QORMathPoint middle(centre);
  // Whichever is nearer: the end of the farthest ball, or the corners of the box around all.
  double farthest = 0;
  for (const Ball& ball : _balls) {
    // Few reach farther than those before, and only these cost a root.
    const double rest = farthest - ball.radius, square = middle.SquareDistanceTo(QORMathPoint(ball.centre));
    if (rest < 0 || square > rest * rest)
      farthest = std::max(farthest, std::sqrt(GetSquareReach(ball, middle)));
  }
  const QORMathVector down = middle - _min, up = _max - middle;
  const QORMathVector corner(std::max(down.x, up.x), std::max(down.y, up.y), std::max(down.z, up.z));
  const float radius = std::nextafter(static_cast<float>(std::min(farthest, corner.Norm())),
                                      std::numeric_limits<float>::infinity());
  if (radius < _union.GetRadius()) _union.SetExtent(centre, radius, _union.GetRadiusMM());
  _union.SetBox(_min, _max);
}
