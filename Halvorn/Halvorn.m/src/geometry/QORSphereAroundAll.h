#pragma once

#include <vector>

#include "geometry/QOR3DBoundingSphere.h"

// The bounds of what holds many. It is never larger than their union one by one, which lies beside the middle
// and grows with each level of bags: it goes by the boxes of all as well, and by what lies in both the sphere
// and the box of each, as a disc does.
class QOR_EXPORT QORSphereAroundAll {
 public:
  void Add(const QOR3DBoundingSphere& sphere) {
    if (!_all.HasVolume() || !sphere.HasVolume()) {
      _all += sphere;
      return;
    }
    if (_balls.empty()) NoteFirst();
    Note(sphere);
    _all.AddKind(sphere);
  }
  // Lasts as long as this object.
  const QOR3DBoundingSphere& Get() {
    if (!_balls.empty()) Measure();
    return _all;
  }

 private:
  struct Ball {
    bool HasBox() const { return QOR3DBoundingSphere::IsBox(reach); }

    QORMathPointf centre;
    float radius;
    QOR3DBoundingSphere::Reach reach;
  };

  void NoteFirst();
  void Note(const QOR3DBoundingSphere& sphere) {
    _balls.push_back({sphere._centre, sphere._radius, sphere._reach});
  }
  static double GetReach(const Ball& ball, const QORMathPoint& middle, double squareDistance);
  void Measure();

  // Of several, only the extent and the box are still to come.
  QOR3DBoundingSphere _all;
  std::vector<Ball> _balls;
};
