#include "SoftCutSpheres.h"

#include <algorithm>
#include <cmath>

#include "SoftPlane.h"

using namespace SoftLanes;

namespace {

// Not positive for a homogeneous point, taken twice, in the unit ball.
Floats Product(const Floats* a, const Floats* b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] - a[3] * b[3];
}

}  // namespace

void SoftCutSpheres::Add(const double* center, double radius, const SoftMatrix& fromPicture) {
  if (!(radius > 0)) return;
  SoftMatrix toBall;
  for (int axis = 0; axis < 3; ++axis) toBall.m[3][axis] = -center[axis];
  toBall.m[3][3] = radius;
  _toUnitBalls.push_back(fromPicture * toBall);
}

// Along a ray the product is a parabola over the depth. Floats will do for the way from the first pixel.
Ints SoftCutSpheres::Keeps(int x, int y, Ints asked, Floats nearest, Floats farthest) const {
  const double first[] = {x + 0.5, y + 0.5, nearest[0]};
  const Floats deeper = nearest - nearest[0], length = farthest - nearest;
  Ints kept{};
  for (const SoftMatrix& toBall : _toUnitBalls) {
    Floats start[4], way[4];
    for (int i = 0; i < 4; ++i) {
      way[i] = Floats{} + static_cast<float>(toBall.m[2][i]);
      start[i] = static_cast<float>(toBall.Get(first, i)) +
                 Floats{0, 1, 2, 3} * static_cast<float>(toBall.m[0][i]) + deeper * way[i];
    }
    const Floats atStart = Product(start, start), slope = Product(start, way), square = Product(way, way);
    const Floats lowest = -slope / square,
                 best = (square > 0) & (lowest > 0) & (lowest < length) ? lowest : length;
    kept |= (atStart <= 0) | (atStart + best * (2 * slope + best * square) <= 0);
  }
  return asked & kept;
}

// When all corners lie beyond the plane that touches the ball towards their middle.
bool SoftCutSpheres::CutsAll(const SoftRaster::Rectangle& area, float nearest, float farthest) const {
  const double middle[] = {(area.left + area.right) / 2.0, (area.top + area.bottom) / 2.0,
                           (double{nearest} + farthest) / 2};
  const double half[] = {middle[0] - area.left, middle[1] - area.top, middle[2] - nearest};
  return std::ranges::all_of(_toUnitBalls, [&](const SoftMatrix& toBall) {
    double at[4];
    toBall.Map(middle, at);
    const SoftPlane plane =
        SoftPlane{{at[0], at[1], at[2], -std::sqrt(at[0] * at[0] + at[1] * at[1] + at[2] * at[2])}}.Before(
            toBall);
    const double* const rise = plane.equation;
    return at[3] > 0 && plane.GetHeight(middle) > half[0] * std::abs(rise[0]) + half[1] * std::abs(rise[1]) +
                                                      half[2] * std::abs(rise[2]);
  });
}
