#pragma once

#include <vector>

#include "geometry/QOR3DBoundingSphere.h"

// The bounds of what holds many. It is never larger than their union one by one, which lies beside the middle
// and grows with each level of bags: it goes by the boxes of all as well, and by what lies in both the sphere
// and the box of each, as a disc does.
class QOR_EXPORT QORSphereAroundAll {
 public:
  void Add(const QOR3DBoundingSphere& sphere) {
    if (sphere.HasVolume() && _union.HasVolume())
      AddAnother(sphere);
    else
      _union += sphere;
  }
  // Lasts as long as this object.
  const QOR3DBoundingSphere& Get() {
    if (!_balls.empty()) Tighten();
    return _union;
  }

 private:
  struct Ball {
    QORMathPointf centre;
    float radius;
    QOR3DBoundingSphere::Reach reach;
  };

  void AddAnother(const QOR3DBoundingSphere& sphere);
  void Note(const QOR3DBoundingSphere& sphere);
  static double GetSquareReach(const Ball& ball, const QORMathPoint& middle);
  void Tighten();

  QOR3DBoundingSphere _union;
  // Of two or more.
  std::vector<Ball> _balls;
  QORMathPoint _min, _max;
};
