#pragma once

#include "Math/QORMathPoint.h"
#include "geometry/QORBoundingElement.h"

class QOR2DBoundingBox;
class QOR4x4Matrix;

// Sphere around 3D content. Content of a constant size on screen has a radius in millimetres, which comes on
// top once a render turned it into model units at the centre.
class QOR_EXPORT QOR3DBoundingSphere : public QORBoundingElement {
  QORDeclareClass;

  QOR3DBoundingSphere() = default;
  QOR3DBoundingSphere(const QORMathPointf& centre, float radius, float radiusMM = 0)
      : QORBoundingElement(Finite), _centre(centre), _radius(radius), _radiusMM(radiusMM) {}
  explicit QOR3DBoundingSphere(const QOR2DBoundingBox& box);

  const QORMathPointf& GetCenter() const { return _centre; }
  float GetRadius() const { return _radius; }
  float GetRadiusMM() const { return _radiusMM; }

  // The radius in millimetres doesn't matter.
  friend bool operator==(const QOR3DBoundingSphere& a, const QOR3DBoundingSphere& b) {
    return a._centre == b._centre && a._radius == b._radius;
  }

  QOR3DBoundingSphere& operator+=(const QOR3DBoundingSphere& other);
  QOR3DBoundingSphere& operator*=(const QOR4x4Matrix& matrix);

  // A smaller sphere around what the planes keep, the side their normals point to. Only planes along at most
  // three orthogonal directions clip; with others the sphere is copied.
  void GetClippedBoundingSphere(QOR3DBoundingSphere& clipped, const float* planePoints,
                                const float* planeNormals, int planeCount) const;

  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;

 private:
  QORMathPointf _centre;
  float _radius = 1;
  float _radiusMM = 0;
};
