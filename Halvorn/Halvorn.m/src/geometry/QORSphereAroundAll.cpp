#include "geometry/QORSphereAroundAll.h"

#include <algorithm>
#include <cmath>
#include <limits>

void QORSphereAroundAll::NoteFirst() {
  constexpr size_t OfMost = 16;
  _balls.reserve(OfMost);
  Note(_all);
}

// How far from the middle anything may lie that is within both the ball and its box.
double QORSphereAroundAll::GetReach(const Ball& ball, const QORMathPoint& middle, double squareDistance) {
  const double radius = ball.radius, byBall = std::sqrt(squareDistance) + radius;
  if (!ball.HasBox()) return byBall;
  const QORMathVector way = QORMathPoint(ball.centre) - middle;
  const double part = radius / QOR3DBoundingSphere::Whole;
  double byBoth = squareDistance + radius * radius, byBox = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const double down = way[axis] - ball.reach[axis] * part, up = way[axis] + ball.reach[3 + axis] * part;
    byBoth += 2 * std::max(way[axis] * (down - way[axis]), way[axis] * (up - way[axis]));
    byBox += std::max(down * down, up * up);
  }
  return std::min(byBall, std::sqrt(std::min(byBoth, byBox)));
}

void QORSphereAroundAll::Measure() {
  constexpr double Infinity = std::numeric_limits<double>::infinity();
  QORMathPoint min(Infinity, Infinity, Infinity), max(-Infinity, -Infinity, -Infinity);
  for (const Ball& ball : _balls) {
    QORMathPoint low, high;
    QOR3DBoundingSphere::GetBox(ball.centre, ball.radius, ball.reach, low, high);
    min = {std::min(min.x, low.x), std::min(min.y, low.y), std::min(min.z, low.z)};
    max = {std::max(max.x, high.x), std::max(max.y, high.y), std::max(max.z, high.z)};
  }

  const QORMathPointf centre(min + (max - min) * 0.5);
  const QORMathPoint middle(centre);
  // Whichever is nearer: the end of the farthest ball, or the corners of the box around all.
  double farthest = 0;
  for (const Ball& ball : _balls) {
    // Few reach farther than those before, and only these cost a root.
    const double rest = farthest - ball.radius, square = middle.SquareDistanceTo(QORMathPoint(ball.centre));
    if (rest < 0 || square > rest * rest) farthest = std::max(farthest, GetReach(ball, middle, square));
  }
  const QORMathVector down = middle - min, up = max - middle;
  const QORMathVector corner(std::max(down.x, up.x), std::max(down.y, up.y), std::max(down.z, up.z));
  const float radius = std::nextafter(static_cast<float>(std::min(farthest, corner.Norm())),
                                      std::numeric_limits<float>::infinity());
  // The union one by one only grows. Most of it need not be known.
  QOR3DBoundingSphere oneByOne(_balls[0].centre, _balls[0].radius);
  for (size_t i = 1; i < _balls.size() && !(radius < oneByOne.GetRadius()); ++i)
    oneByOne.AddBall(_balls[i].centre, _balls[i].radius);
  if (radius < oneByOne.GetRadius())
    _all.SetExtent(centre, radius, _all.GetRadiusMM());
  else
    _all.SetExtent(oneByOne.GetCenter(), oneByOne.GetRadius(), _all.GetRadiusMM());
  _all.SetBox(min, max);
}
