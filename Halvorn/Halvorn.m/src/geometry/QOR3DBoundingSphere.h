#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>

#include "Math/QORMathPoint.h"
#include "geometry/QORBoundingElement.h"

class QOR2DBoundingBox;
class QOR4x4Matrix;

// Sphere around 3D content. Content of a constant size on screen has a radius in millimetres, which comes on
// top once a render turned it into model units at the centre.
//
// It may know a box around the same content, too: what holds many then gets a smaller sphere (see
// QORSphereAroundAll). Whoever sets another extent forgets it.
class QOR_EXPORT QOR3DBoundingSphere : public QORBoundingElement {
  QORDeclareClass;

  QOR3DBoundingSphere() = default;
  QOR3DBoundingSphere(const QORMathPointf& centre, float radius, float radiusMM = 0)
      : QORBoundingElement(Finite), _centre(centre), _radius(radius), _radiusMM(radiusMM) {}
  explicit QOR3DBoundingSphere(const QOR2DBoundingBox& box);

  const QORMathPointf& GetCenter() const { return _centre; }
  float GetRadius() const { return _radius; }
  float GetRadiusMM() const { return _radiusMM; }
  // Another extent, while it stays as empty, infinite and valid as it is.
  void SetExtent(const QORMathPointf& centre, float radius, float radiusMM);
  // The box is kept roughly, and never becomes smaller by that. Without one, it is that of the sphere.
  void SetBox(const QORMathPoint& min, const QORMathPoint& max);
  // Has the box hold points of 3 floats each, too.
  void WidenBox(const float* points, int count);
  void GetBox(QORMathPoint& min, QORMathPoint& max) const { GetBox(_centre, _radius, _reach, min, max); }
  // Whether all such points lie in both the sphere and its box, but for rounding.
  bool Holds(const float* points, int count) const;

  // The radius in millimetres doesn't matter.
  friend bool operator==(const QOR3DBoundingSphere& a, const QOR3DBoundingSphere& b) {
    return a._centre == b._centre && a._radius == b._radius;
  }

  QOR3DBoundingSphere& operator+=(const QOR3DBoundingSphere& other) {
    if (!other.HasVolume()) {
      QORBoundingElement::operator+=(other);
    } else if (HasVolume()) {
      AddVolume(other);
    } else {
      _centre = other._centre, _radius = other._radius, _radiusMM = other._radiusMM, _reach = other._reach;
      QORBoundingElement::operator+=(other);
    }
    return *this;
  }
  QOR3DBoundingSphere& operator*=(const QOR4x4Matrix& matrix);

  // A sphere around the box of what the planes keep, the side their normals point to. It is smaller than this
  // one only where they leave a flat cap. Only planes along at most three orthogonal directions clip; with
  // others the sphere is copied.
  void GetClippedBoundingSphere(QOR3DBoundingSphere& clipped, const float* planePoints,
                                const float* planeNormals, int planeCount) const;

  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;
  // The box stands apart, and only with reps in files of this version on.
  static constexpr int BoxVersion = 210042560;
  void StreamBox(QORStreamer& streamer) const;
  void UnStreamBox(QORStreamer& streamer);

 private:
  friend class QORSphereAroundAll;

  void AddVolume(const QOR3DBoundingSphere& other);
  // The extent becomes that of the union with a ball, whatever the boxes are.
  void AddBall(const QORMathPointf& centre, float radius) {
    const double square = QORMathPoint(_centre).SquareDistanceTo(QORMathPoint(centre)),
                 difference = double{radius} - _radius;
    if (difference * difference < square)
      GrowAround(centre, radius, square);
    else if (difference > 0)
      _centre = centre, _radius = radius;
  }
  void GrowAround(const QORMathPointf& centre, float radius, double squareDistance);
  // All but extent and box.
  void AddKind(const QOR3DBoundingSphere& other) {
    _radiusMM = std::max(_radiusMM, other._radiusMM);
    QORBoundingElement::operator+=(other);
  }

  // Whatever its box is; answers how far the centre lies from where it belongs.
  double MoveBall(const QOR4x4Matrix& matrix);
  void MoveWithBox(const QOR4x4Matrix& matrix);

  // How far the box reaches from the centre down and up each axis, in parts of the radius. Six bytes
  // are free in each of millions of spheres.
  using Reach = std::array<uint8_t, 6>;
  static constexpr uint8_t Whole = 255;
  static constexpr Reach NoBox = {Whole, Whole, Whole, Whole, Whole, Whole};
  static bool IsBox(const Reach& reach) {
    uint16_t pairs[3];
    std::memcpy(pairs, reach.data(), sizeof pairs);
    return (pairs[0] & pairs[1] & pairs[2]) != 0xFFFF;
  }
  bool HasBox() const { return IsBox(_reach); }
  static void GetBox(const QORMathPointf& centre, float radius, const Reach& reach, QORMathPoint& min,
                     QORMathPoint& max) {
    min = max = QORMathPoint(centre);
    if (!IsBox(reach)) {
      const QORMathVector whole(radius, radius, radius);
      min -= whole, max += whole;
      return;
    }
    const double part = double{radius} / Whole;
    min -= QORMathVector(reach[0], reach[1], reach[2]) * part;
    max += QORMathVector(reach[3], reach[4], reach[5]) * part;
  }

  Reach _reach = NoBox;
  QORMathPointf _centre;
  float _radius = 1;
  float _radiusMM = 0;
};
