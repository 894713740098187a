#pragma once

#include <vector>

#include "geometry/QOR3DBoundingSphere.h"

// The bounds of what holds many. It is never larger than their union one by one, which lies beside the middle
// and grows with each level of bags: it goes by the boxes of all as well.
class QOR_EXPORT QORSphereAroundAll {
 public:
  void Add(const QOR3DBoundingSphere& sphere);
  QOR3DBoundingSphere Get() const;

 private:
  struct Ball {
    QORMathPointf centre;
    float radius;
  };

  void Note(const QOR3DBoundingSphere& sphere);

  QOR3DBoundingSphere _union;
  // Of two or more.
  std::vector<Ball> _balls;
  QORMathPoint _min, _max;
};
