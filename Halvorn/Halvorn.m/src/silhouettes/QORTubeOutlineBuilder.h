#pragma once

#include "silhouettes/QOROutlineBuilder.h"

// The silhouette of rings of points that are joined to a tube with closed ends. Which triangles meet follows
// from the rings, so that there is no table to build.
class QOR_EXPORT QORTubeOutlineBuilder : public QOROutlineBuilder {
 public:
  void ComputeOutlines() override;

 protected:
  bool HasRings() const { return !_points.empty(); }
  // The normals of both ends point away from the tube.
  void SetRings(std::vector<float> points, int pointsPerRing, const float startNormal[3],
                const float endNormal[3]);

 private:
  // Two triangles between each two neighbours on a ring and those on the next ring.
  struct Quad {
    bool isLowerFront, isUpperFront;
  };

  const float* GetPoint(int ring, int i) const {
    return _points.data() + 3 * (size_t(ring) * _pointsPerRing + i % _pointsPerRing);
  }
  void GetNormals(int ring, int i, float lower[3], float upper[3]) const;
  std::vector<Quad> LookAtQuads() const;

  std::vector<float> _points;
  int _ringCount = 0;
  int _pointsPerRing = 0;
  float _endNormals[2][3] = {};
  float _outward = 1;      // -1 when the triangles turn the other way
  bool _isClosed = false;  // the last ring lies on the first
};
