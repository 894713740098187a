#pragma once

#include <initializer_list>

#include "Engine/VKLMath.h"

struct QORVisIntervalf {
  enum Half { LowerHalf = 0, UpperHalf = 1 };

  float low = 0, high = 0;

  QORVisIntervalf() = default;
  QORVisIntervalf(float low, float high) : low(low), high(high) {}

  void AddInside(float value) {
    if (low > value)
      low = value;
    else if (value > high)
      high = value;
  }
  float GetCenterPoint() const { return (low + high) * 0.5f; }
  float GetLength() const { return high - low; }
  QORVisIntervalf Split(Half half) const {
    if (half == LowerHalf) return {low, GetCenterPoint()};
    return half == UpperHalf ? QORVisIntervalf(GetCenterPoint(), high) : QORVisIntervalf();
  }
};

// A box along the axes. That of a clipping volume is the unit box of all that is derived from the volume.
class QOR_EXPORT QORVisClippingVolumeBoundingBoxf {
 public:
  using Point = VKL::vTPoint3<float>;
  using Vector = VKL::vTVec3<float>;
  using Matrix = VKL::vTMatrix44<float>;

  QORVisClippingVolumeBoundingBoxf() = default;
  QORVisClippingVolumeBoundingBoxf(QORVisIntervalf x, QORVisIntervalf y, QORVisIntervalf z)
      : _axes{x, y, z}, _isEmpty(false) {}
  QORVisClippingVolumeBoundingBoxf(std::initializer_list<Point> points);

  void AddInside(const Point& point);
  // On both sides, by this fraction of each length.
  void Inflate(float fraction);

  const QORVisIntervalf& GetInterval(int axis) const { return _axes[axis]; }
  Point GetLowLimit() const { return GetCorner(0, 0, 0); }
  Point GetUpperLimit() const { return GetCorner(1, 1, 1); }
  Point GetCenterPoint() const;
  Point GetCorner(int i, int j, int k) const;
  Point GetCorner(int index) const { return GetCorner(index & 1, index & 2, index & 4); }
  Vector GetDiameterVector() const { return GetUpperLimit() - GetLowLimit(); }
  float GetDiameter() const { return GetDiameterVector().Length(); }
  Vector GetRadiusVector() const { return GetDiameterVector() * 0.5f; }
  float GetRadius() const { return GetDiameter() * 0.5f; }
  // Whether all its lengths are positive and finite, as the inverse transforms need.
  bool HasVolume() const;

  // From the unit box to this one, and back.
  Matrix GetTransform() const;
  Matrix GetInverseTransform() const;
  Matrix GetTransposeTransform() const;
  Matrix GetInverseTransposeTransform() const;
  // As the inverse transform, but exact also far from the origin.
  Point ToUnitBox(const Point& point) const;

  // Touching counts. The tolerance is a fraction of the box.
  bool IntersectsTriangle(const Point& a, const Point& b, const Point& c, const Vector& normal,
                          float tolerance) const;

 private:
  static bool IsSeparatingAxis(const Vector& axis, const Vector (&corners)[3], const Vector& radii,
                               float tolerance);

  QORVisIntervalf _axes[3];
  bool _isEmpty = true;
};
