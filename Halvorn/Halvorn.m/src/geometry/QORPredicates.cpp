#include "geometry/QORPredicates.h"

QORMathDirectionf GetOrthogonalDirection(const QORMathDirectionf& direction) {
  return direction.x == 0 ? QORMathDirectionf(0, -direction.z, direction.y)
                          : QORMathDirectionf(-direction.y, direction.x, 0);
}

bool IsInsidePolygon2D(const QORMathPoint2Df& point, const float* polygon, int count) {
  if (count < 3) return false;
  int winding = 0;
  for (int i = 0; i < count; ++i) {
    const QORMathPoint2Df from(polygon + 2 * i), to(polygon + 2 * ((i + 1) % count));
    const float side = (to - from) ^ (point - from);
    if (from.y <= point.y)
      winding += to.y > point.y && side > 0;
    else
      winding -= to.y <= point.y && side < 0;
  }
  return winding != 0;
}
