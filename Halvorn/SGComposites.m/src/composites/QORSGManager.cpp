/*
 * Converts between spheres and axis-aligned boxes in single and double precision. The public
 * overloads only prepare their input and pass it to one helper for each direction. Mode 0 encloses
 * the given shape, other modes average the enclosing and the inscribed size.
 */
#include "composites/QORSGManager.h"

#include <cmath>
#include <numbers>

#include "geometry/QOR3DBoundingSphere.h"

namespace {

// Half the side of the box for a sphere of radius 1.
double GetHalfSide(unsigned char mode) {
  // A cube inside the unit sphere has its corners at distance 1, so half its side is 1/sqrt(3),
  // about 0.577. The mean with the outer cube is then about 0.789.
  constexpr double inner = 1 / std::numbers::sqrt3;
  return mode == 0 ? 1 : (1 + inner) / 2;
}

template <class T>
HRESULT MakeBox(const QOR3DBoundingSphere& sphere, bool isUsable, typename QORMathFamily<T>::Point& min,
                typename QORMathFamily<T>::Point& max, unsigned char mode) {
  using Point = typename QORMathFamily<T>::Point;
  min = max = Point();
  // Written as a negation so that a NaN radius is refused as well. Both corners are already set by
  // then.
  if (!isUsable || !(sphere.GetRadius() > 0)) return S_OK;
  const T half = T{sphere.GetRadius()} * static_cast<T>(GetHalfSide(mode));
  const typename QORMathFamily<T>::Vector halfSize(half, half, half);
  min = Point(sphere.GetCenter()) - halfSize;
  max = Point(sphere.GetCenter()) + halfSize;
  return S_OK;
}

HRESULT MakeSphere(const QORMathPointf& centre, const QORMathPointf& min, QOR3DBoundingSphere& sphere,
                   unsigned char mode) {
  const float outer = centre.DistanceTo(min);
  // Measured along x alone. For a cube of side 2, outer is 1.732 and inner 1, which gives a radius
  // of 1.366 in modes other than 0.
  const float inner = std::abs(centre.x - min.x);
  sphere = QOR3DBoundingSphere(centre, mode == 0 ? outer : (outer + inner) / 2);
  return S_OK;
}

}  // namespace

HRESULT QORSGManager::ConvertBE(const QOR3DBoundingSphere& sphere, QORMathPoint& min, QORMathPoint& max,
                                unsigned char mode) {
  const bool isUsable = !sphere.IsEmpty() && !sphere.IsInfinite() && !sphere.IsInvalid();
  return MakeBox<double>(sphere, isUsable, min, max, mode);
}

HRESULT QORSGManager::ConvertBE(const QOR3DBoundingSphere& sphere, QORMathPointf& min, QORMathPointf& max,
                                unsigned char mode) {
  return MakeBox<float>(sphere, true, min, max, mode);
}

HRESULT QORSGManager::ConvertBE(const QORMathPoint& min, const QORMathPoint& max, QOR3DBoundingSphere& sphere,
                                unsigned char mode) {
  // The centre is computed in double and narrowed only afterwards.
  return MakeSphere(QORMathPointf((min + QORMathVector(max)) * 0.5), QORMathPointf(min), sphere, mode);
}

HRESULT QORSGManager::ConvertBE(const QORMathPointf& min, const QORMathPointf& max,
                                QOR3DBoundingSphere& sphere, unsigned char mode) {
  return MakeSphere((min + QORMathVectorf(max)) * 0.5f, min, sphere, mode);
}
