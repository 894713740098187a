/*
 * Tests a box against a plane by two opposite corners, and finds the smallest rectangle around 2D
 * points. For the rectangle, the points are first reduced to their convex hull, whose sides are
 * then tried one by one as its base. The measuring relies on the hull running counter-clockwise,
 * which puts its points on the upper side of each base.
 */
#include "Math/QORMathBox.h"

#include <algorithm>
#include <vector>

#include "Math/QORMathPlane.h"

int QORMathBox::IsIntersecting(const QORMathPlane& plane) const {
  QORMathPoint low, high;
  if (FAILED(GetLimits(low, high))) return 0;
  // The corner farthest along the normal and the one farthest against it.
  const QORMathDirection& n = plane.GetNormal();
  const QORMathPoint front(n.x < 0 ? low.x : high.x, n.y < 0 ? low.y : high.y, n.z < 0 ? low.z : high.z);
  const QORMathPoint back(n.x < 0 ? high.x : low.x, n.y < 0 ? high.y : low.y, n.z < 0 ? high.z : low.z);
  // Both comparisons include 0, so touching counts: for a box from 0 to 1 and the plane z = 1 the
  // products are 0 and -1.
  return n * (front - plane.GetOrigin()) >= 0 && n * (back - plane.GetOrigin()) <= 0;
}

namespace {

// Corners of the convex hull, counter-clockwise, none on a straight side.
std::vector<QORMathPoint2D> ConvexHull(std::vector<QORMathPoint2D> points) {
  std::sort(points.begin(), points.end(), [](const QORMathPoint2D& a, const QORMathPoint2D& b) {
    return a.x < b.x || (a.x == b.x && a.y < b.y);
  });
  points.erase(std::unique(points.begin(), points.end()), points.end());
  if (points.size() < 3) return points;

  std::vector<QORMathPoint2D> hull;
  // Adds one chain of the hull, dropping corners that do not turn left. The start index keeps the
  // second chain from removing corners of the first.
  const auto walk = [&hull](auto from, auto to) {
    const size_t start = hull.size();
    for (; from != to; ++from) {
      while (hull.size() >= start + 2 && ((hull.back() - hull.end()[-2]) ^ (*from - hull.back())) <= 0)
        hull.pop_back();
      hull.push_back(*from);
    }
    hull.pop_back();  // the next side begins with it
  };
  walk(points.begin(), points.end());
  walk(points.rbegin(), points.rend());
  return hull;
}

}  // namespace

QORMathOBB2D::QORMathOBB2D(const QORMathPoint2D* points, int count) {
  if (!points || count <= 0) return;
  m_Count = 4;
  const std::vector<QORMathPoint2D> hull = ConvexHull({points, points + count});
  // A single point has no side to try, so all four corners stay on it.
  std::fill_n(m_Corners, 4, hull[0]);

  double smallest = QORMathInfinite;
  for (size_t i = 0; i < hull.size() && hull.size() > 1; ++i) {
    // A side of the smallest rectangle lies on a side of the hull.
    const QORMathPoint2D& start = hull[i];
    const QORMathDirection2D along(start, hull[(i + 1) % hull.size()]), up(-along.y, along.x);
    double low = 0, high = 0, height = 0;
    for (const QORMathPoint2D& p : hull) {
      const double u = along * (p - start);
      low = std::min(low, u), high = std::max(high, u), height = std::max(height, up * (p - start));
    }
    // Two hull points give a height and an area of 0, hence a flat rectangle. Among equal areas
    // the first side wins.
    if (const double area = (high - low) * height; area < smallest) {
      smallest = area;
      m_Corners[0] = start + along * low;
      m_Corners[1] = start + along * high;
      m_Corners[2] = m_Corners[1] + up * height;
      m_Corners[3] = m_Corners[0] + up * height;
    }
  }
}
