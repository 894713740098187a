#pragma once

#include <array>

#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"

// What planes keep of a flat, convex polygon. It begins as a triangle.
class QORClippedPolygon {
 public:
  QORClippedPolygon(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c)
      : _corners{a, b, c}, _count(3) {}

  void Clip(const QOR3DViewport& planes) {
    double a[QOR3DViewport::MaxPlanes], b[QOR3DViewport::MaxPlanes], c[QOR3DViewport::MaxPlanes],
        d[QOR3DViewport::MaxPlanes];
    int count = QOR3DViewport::MaxPlanes;
    planes.GetPlanesEquation(a, b, c, d, count);
    for (int i = 0; i < count; ++i) Clip(QORMathVector(a[i], b[i], c[i]), d[i]);
  }

  void Move(const QOR4x4Matrix& matrix) {
    for (int i = 0; i < _count; ++i) _corners[i] = matrix * _corners[i];
  }

  int GetCount() const { return _count; }
  const QORMathPoint& operator[](int i) const { return _corners[i % _count]; }

 private:
  // A plane adds one corner at most.
  static constexpr int MaxCorners = 3 + 2 * QOR3DViewport::MaxPlanes;

  void Clip(const QORMathVector& normal, double offset) {
    const auto corners = _corners;
    const int count = _count;
    const auto height = [&](int i) { return normal * QORMathVector(corners[i]) + offset; };
    _count = 0;
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      const double here = height(i), there = height(next);
      if (here <= 0) Append(corners[i]);
      if ((here < 0 && there > 0) || (here > 0 && there < 0))
        Append(corners[i] + (corners[next] - corners[i]) * (here / (here - there)));
    }
  }
  // Rounding may make the polygon hollow, and add corners where none can be.
  void Append(const QORMathPoint& corner) {
    if (_count < MaxCorners) _corners[_count++] = corner;
  }

  std::array<QORMathPoint, MaxCorners> _corners;
  int _count;
};
