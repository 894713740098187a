#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORBoxTree.h"

// Where boxes lie beside a window, which has six planes. The answer holds for each point in a box, to the
// last bit: a plane judges points by the same operations, and rounding keeps their order.
class QORWindowReach {
 public:
  explicit QORWindowReach(const QOR3DViewport& window) {
    double a[Count], b[Count], c[Count], d[Count];
    int count = Count;
    window.GetPlanesEquation(a, b, c, d, count);
    // Those at the sides tell more than the near and the far one.
    for (int i = 0; i < Count; ++i) {
      const int from = (i + 2) % Count;
      _planes[i] = {a[from], b[from], c[from], d[from], a[from] < 0, b[from] < 0, c[from] < 0};
    }
  }

  // Whether one of the planes cuts the box away.
  bool IsOutside(const QORBoxTree::Box& box) const {
    for (const Plane& plane : _planes)
      if (plane.GetDistance(box, 0) > 0) return true;
    return false;
  }
  bool IsInside(const QORBoxTree::Box& box) const {
    for (const Plane& plane : _planes)
      if (!(plane.GetDistance(box, 1) <= 0)) return false;
    return true;
  }
  // Whether one of the planes cuts the segment away. In a row of segments most go as the one before.
  bool IsOutside(const float* a, const float* b) {
    const bool isKnown = a == _beyond;
    for (int i = 0; i < Count; ++i) {
      const Plane& plane = _planes[_last];
      if (((isKnown && i == 0) || plane.GetDistance(a) > 0) && plane.GetDistance(b) > 0) {
        _beyond = b;
        return true;
      }
      _last = _last + 1 < Count ? _last + 1 : 0;
    }
    _beyond = nullptr;
    return false;
  }
  // The same for a triangle.
  bool IsOutside(const float* a, const float* b, const float* c) {
    for (int i = 0; i < Count; ++i) {
      const Plane& plane = _planes[_last];
      if (plane.GetDistance(a) > 0 && plane.GetDistance(b) > 0 && plane.GetDistance(c) > 0) return true;
      _last = _last + 1 < Count ? _last + 1 : 0;
    }
    return false;
  }

 private:
  static constexpr int Count = 6;
  struct Plane {
    double GetDistance(const float* point) const { return a * point[0] + b * point[1] + c * point[2] + d; }
    // Of the corner that lies deepest inside, or farthest outside.
    double GetDistance(const QORBoxTree::Box& box, int outer) const {
      return a * box.limits[x ^ outer][0] + b * box.limits[y ^ outer][1] + c * box.limits[z ^ outer][2] + d;
    }

    double a, b, c, d;
    int x, y, z;  // the limits at the corner inside
  };

  Plane _planes[Count];
  int _last = 0;                   // the plane that cut away something last
  const float* _beyond = nullptr;  // a point beyond it
};

// Which boxes in a tree a line may meet.
class QORLineReach {
 public:
  QORLineReach(const QORMathPoint& origin, const QORMathVector& line, const QORBoxTree& boxes) {
    const QORBoxTree::Box bounds = boxes.GetBounds();
    double farthest = 0;
    for (int axis = 0; axis < 3; ++axis)
      for (const auto& corner : bounds.limits)
        farthest = std::max({farthest, std::abs(corner[axis] - origin[axis]), std::abs(origin[axis])});
    // So far beside the line rounding may still make a hit of a triangle that is seen almost edge-on. It is
    // also more than what is lost by floats here.
    const double margin = 1.2e-5 * farthest;
    const QORMathVector direction = line / line.Norm();
    for (int axis = 0; axis < 3; ++axis) {
      constexpr double Least = 1e-10;
      const double length = std::abs(direction[axis]) < Least ? Least : direction[axis];
      Axis& to = _axes[axis];
      to.perUnit = static_cast<float>(1 / length);
      to.entry = length < 0;
      to.first = static_cast<float>(-(origin[axis] + std::copysign(margin, length)) / length);
      to.last = static_cast<float>(-(origin[axis] - std::copysign(margin, length)) / length);
    }
  }

  // A bit for each of the first boxes.
  unsigned GetMet(const QORBoxTree::Node& node, unsigned count) const {
    using Bits [[gnu::vector_size(sizeof(Node::Floats))]] = int32_t;
    Bits bits{};
    for (unsigned i = 0; i < Node::Size / Node::Lanes; ++i) {
      Node::Floats first = _axes[0].GetFirst(node, 0, i), last = _axes[0].GetLast(node, 0, i);
      for (int axis = 1; axis < 3; ++axis) {
        const Node::Floats nextFirst = _axes[axis].GetFirst(node, axis, i),
                           nextLast = _axes[axis].GetLast(node, axis, i);
        first = nextFirst > first ? nextFirst : first;
        last = nextLast < last ? nextLast : last;
      }
      bits |= ~(first > last) & Bits{1, 2, 4, 8} << static_cast<int32_t>(i * Node::Lanes);
    }
    return static_cast<unsigned>(bits[0] | bits[1] | bits[2] | bits[3]) & ((1u << count) - 1);
  }

 private:
  using Node = QORBoxTree::Node;
  // Where along the line a limit lies: at limit * perUnit + first for the side where the line enters.
  struct Axis {
    Node::Floats GetFirst(const Node& node, int axis, unsigned i) const {
      return node.limits[entry][axis][i] * perUnit + first;
    }
    Node::Floats GetLast(const Node& node, int axis, unsigned i) const {
      return node.limits[1 - entry][axis][i] * perUnit + last;
    }

    float perUnit, first, last;
    int entry;
  };
  Axis _axes[3];
};

// Which boxes a ball may touch, when a matrix leads from them to the frame of the ball.
class QORBallReach {
 public:
  QORBallReach(const QOR4x4Matrix& toBall, const QORMathPoint& center, double radius)
      : _toBall(toBall), _center(center), _radius(radius) {}

  bool MayTouch(const QORBoxTree::Box& box) const {
    const double* const m = _toBall.GetElements();
    double square = 0, largest = _radius;
    for (int axis = 0; axis < 3; ++axis) {
      double middle = m[12 + axis] - _center[axis], half = 0;
      for (int from = 0; from < 3; ++from) {
        const double low = box.limits[0][from], high = box.limits[1][from], factor = m[4 * from + axis];
        middle += factor * (low + high) / 2;
        half += std::abs(factor) * (high - low) / 2;
        largest = std::max(largest, std::abs(factor) * std::max(std::abs(low), std::abs(high)));
      }
      largest = std::max({largest, std::abs(m[12 + axis]), std::abs(_center[axis])});
      const double gap = std::max(0., std::abs(middle) - half);
      square += gap * gap;
    }
    // The tests behind this one round on other ways.
    constexpr double Rounding = 1e-12;
    const double reach = _radius + Rounding * largest;
    return !(square > reach * reach);
  }

 private:
  QOR4x4Matrix _toBall;
  QORMathPoint _center;
  double _radius;
};
