#pragma once

#include <cmath>
#include <utility>
#include <vector>

#include "geometry/QOR4x4Matrix.h"

class QOR3DBagRep;
class QOR3DViewpoint;
class QORRep;
class QORSupport;

// Small things that several renders and reps need. A plane is a, b, c, d with its inner side where
// a x + b y + c z + d >= 0: the other way round than the planes of a viewport.
class QOR_EXPORT QORSGHelper {
 public:
  QORSGHelper() = delete;

  // Whether the box lies wholly outside one of the planes. False doesn't prove that it meets the frustum.
  template <class T, class U>
  static bool FastBoxOutsideFrustum(const T (&planes)[6][4], const U (&min)[3], const U (&max)[3]) {
    for (const T(&plane)[4] : planes) {
      const auto farthest = [&](int k) { return plane[k] * static_cast<T>(plane[k] >= 0 ? max[k] : min[k]); };
      if (farthest(0) + farthest(1) + farthest(2) + plane[3] < 0) return true;
    }
    return false;
  }
  // The normal must have a length.
  template <class T>
  static void NormalizePlaneEquation(T (&plane)[4]) {
    const T factor = 1 / std::sqrt(plane[0] * plane[0] + plane[1] * plane[1] + plane[2] * plane[2]);
    for (T& coefficient : plane) coefficient *= factor;
  }
  template <class T>
  static void swap(T& a, T& b) {
    std::swap(a, b);
  }

  // Both answer null for null, and when there is none.
  static QOR3DViewpoint* GetMain3DViewpoint(QORSupport* support);
  static QOR3DBagRep* GetRootRep(QOR3DViewpoint* viewpoint);

  // The placement of what is in the rep, also where it has none.
  static QOR4x4Matrix GetMatrix(const QORRep& rep);
  // For each way up from the start to the target, in the order of the parents: the product of the matrices on
  // it, both ends included.
  static std::vector<QOR4x4Matrix> GetMatricesUpward(const QORRep* start, const QORRep* target);
};
