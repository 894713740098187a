/*
 * Holds up to MaxPlanes clipping planes a, b, c, d with normals that point outwards, and tests
 * points, spheres, segments and triangles against them. A point is inside while a * x + b * y + c
 * * z + d is at most 0 for every plane. Distances are compared with radii, so normals must have
 * length 1; the setters take them as given, while the matrix methods restore the length. Each
 * plane is stored as doubles and as floats, and SetPlane writes both.
 */
#include "geometry/QOR3DViewport.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <new>

#include "Engine/VKLMath.h"
#include "System/QORNewOrThrow.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"

QORImplementClass(QOR3DViewport, QORViewport);

namespace {

float RadiusOf(const QOR3DBoundingSphere& sphere, float mmScale) {
  // Without a part in millimetres the scale isn't used at all, so a caller's odd scale can't spoil
  // the radius.
  return sphere.GetRadiusMM() > 1e-6 ? sphere.GetRadius() + sphere.GetRadiusMM() * mmScale
                                     : sphere.GetRadius();
}

// Neither empty nor infinite.
bool IsFinite(const QOR3DBoundingSphere& sphere) {
  return !sphere.IsEmpty() && !sphere.IsInfinite() && !sphere.IsContain();
}

}  // namespace

QOR3DViewport::QOR3DViewport(const QOR3DViewport& other) : QORViewport(other) {
  *this = other;
}

QOR3DViewport& QOR3DViewport::operator=(const QOR3DViewport& other) {
  // The count is set first since it limits the copies below. Entries behind it aren't copied, and
  // neither is the base class part.
  _count = other._count;
  for (const auto& [to, from] :
       {std::pair(_af, other._af), {_bf, other._bf}, {_cf, other._cf}, {_df, other._df}}) {
    std::copy_n(from, _count, to);
  }
  for (const auto& [to, from] : {std::pair(_a, other._a), {_b, other._b}, {_c, other._c}, {_d, other._d}}) {
    std::copy_n(from, _count, to);
  }
  return *this;
}

QOR3DViewport::QOR3DViewport(int count, const float a[], const float b[], const float c[], const float d[])
    : _count(std::clamp(count, 0, MaxPlanes)) {
  for (int i = 0; i < _count; ++i) SetPlane(i, a[i], b[i], c[i], d[i]);
}

QOR3DViewport::QOR3DViewport(int count, const QORMathPoint points[], const QORMathDirectionf normals[]) {
  SetPlanes(count, points, normals);
}

QOR3DViewport::QOR3DViewport(int count, const QORMathPointf points[], const QORMathDirectionf normals[]) {
  SetPlanes(count, points, normals);
}

// Each limit becomes a plane through one of two corners, and z stays unbounded. For xmin = -2 the
// plane is (-1, 0, 0) with d = -2: x = 0 gives -2, inside, and x = -3 gives 1, outside.
QOR3DViewport::QOR3DViewport(const QOR2DViewport& rectangle) {
  float xmin, xmax, ymin, ymax;
  rectangle.GetParameter(&xmin, &xmax, &ymin, &ymax);
  const QORMathPoint low(xmin, ymin, 0), high(xmax, ymax, 0);
  const QORMathPoint points[] = {low, low, high, high};
  const QORMathDirectionf outwards[] = {{-1, 0, 0}, {0, -1, 0}, {1, 0, 0}, {0, 1, 0}};
  SetPlanes(4, points, outwards);
}

void QOR3DViewport::Set(int count, const QORMathPoint points[], const QORMathDirectionf normals[]) {
  SetPlanes(count, points, normals);
}

void QOR3DViewport::Set(int count, const QORMathPoint points[], const QORMathVector normals[]) {
  SetPlanes(count, points, normals);
}

template <class Point, class Normal>
void QOR3DViewport::SetPlanes(int count, const Point points[], const Normal normals[]) {
  // Planes beyond MaxPlanes are dropped silently.
  _count = std::clamp(count, 0, MaxPlanes);
  for (int i = 0; i < _count; ++i) {
    const QORMathVector normal(normals[i]);
    // This d makes the value zero at the given point: normal (0, 0, 1) through z = 5 gives d = -5,
    // so z = 7 lies 2 outside.
    SetPlane(i, normal.x, normal.y, normal.z, -(normal * QORMathVector(QORMathPoint(points[i]))));
  }
}

void QOR3DViewport::SetPlane(int index, double a, double b, double c, double d) {
  _a[index] = a, _b[index] = b, _c[index] = c, _d[index] = d;
  _af[index] = static_cast<float>(a), _bf[index] = static_cast<float>(b);
  _cf[index] = static_cast<float>(c), _df[index] = static_cast<float>(d);
}

// Appends what still fits, and takes the values from the other's floats, not its doubles.
QOR3DViewport& QOR3DViewport::operator+=(const QOR3DViewport& other) {
  const int added = std::min(other._count, MaxPlanes - _count);
  for (int i = 0; i < added; ++i)
    SetPlane(_count + i, other._af[i], other._bf[i], other._cf[i], other._df[i]);
  _count += added;
  return *this;
}

// Takes away the last planes, whichever they are. It undoes a += only if all planes fitted then
// and none were added since. If there are fewer than asked for, nothing happens.
QOR3DViewport& QOR3DViewport::operator-=(const QOR3DViewport& other) {
  if (_count >= other._count) _count -= other._count;
  return *this;
}

// A plane goes through the inverse matrix. Renders do this for every moved bag, so the work that all planes
// share is done once and none of them is divided.
QOR3DViewport& QOR3DViewport::operator*=(const QOR4x4Matrix& matrix) {
  const double* const m = matrix.GetElements();
  const QORMathVector u(m), v(m + 4), w(m + 8), t(m + 12);
  const QORMathVector vw = v ^ w;
  const double determinant = u * vw;
  // The negation also catches NaN. Such a matrix has no usable inverse, and the planes stay as
  // they are.
  if (!(std::fabs(determinant) > VKL::vTConstants<double>::kZeroTolerance)) return *this;
  const double k = 1 / determinant;
  // The columns of the inverse.
  const QORMathVector x = vw * k, y = (w ^ u) * k, z = (u ^ v) * k;
  for (int i = 0; i < _count; ++i) {
    const QORMathVector normal = x * _a[i] + y * _b[i] + z * _c[i];
    const double shrink = 1 / normal.Norm();
    if (!std::isfinite(shrink)) continue;
    // Normal and d shrink together, or the plane would move. Scaling by 2 takes (1, 0, 0, -3) to a
    // normal of 0.5 with d = -3, and the factor 2 then gives (1, 0, 0, -6): the limit goes from x
    // = 3 to x = 6.
    SetPlane(i, normal.x * shrink, normal.y * shrink, normal.z * shrink, (_d[i] - t * normal) * shrink);
  }
  return *this;
}

// Goes the opposite way to operator*=: planes given outside the frame are expressed in its own
// coordinates. That takes only dot products with the frame's columns and no inverse. With a scale
// of 2, (1, 0, 0, -6) becomes (1, 0, 0, -3).
void QOR3DViewport::MoveInto(const QOR4x4Matrix& frame) {
  const double* const m = frame.GetElements();
  const QORMathVector u(m), v(m + 4), w(m + 8), t(m + 12);
  for (int i = 0; i < _count; ++i) {
    const QORMathVector outer(_a[i], _b[i], _c[i]), normal(u * outer, v * outer, w * outer);
    const double shrink = 1 / normal.Norm();
    if (!std::isfinite(shrink)) continue;
    SetPlane(i, normal.x * shrink, normal.y * shrink, normal.z * shrink, (_d[i] + t * outer) * shrink);
  }
}

void QOR3DViewport::WidenSides(double distance) {
  // The first two planes keep their place. A smaller d moves a plane outwards: (1, 0, 0, -3)
  // widened by 1 ends at x = 4.
  for (int i = 2; i < _count; ++i) SetPlane(i, _a[i], _b[i], _c[i], _d[i] - distance);
}

int QOR3DViewport::InvertTransformation(const VKL::vTMatrix44<double>& matrix,
                                        VKL::vTMatrix44<double>& inverse) {
  return matrix.ComputeInverseTransform(inverse);
}

// Lends out the viewport's own float arrays. They live as long as it does, and writing to them
// doesn't reach the doubles.
void QOR3DViewport::GetPlanes(float** a, float** b, float** c, float** d) {
  *a = _af, *b = _bf, *c = _cf, *d = _df;
}

void QOR3DViewport::GetPlanesEquation(double* a, double* b, double* c, double* d, int& count) const {
  // Comes in as the room in the caller's arrays and goes out as the number of planes copied.
  count = std::clamp(count, 0, _count);
  std::copy_n(_a, count, a);
  std::copy_n(_b, count, b);
  std::copy_n(_c, count, c);
  std::copy_n(_d, count, d);
}

int QOR3DViewport::IsInside(const float point[3]) const {
  return IsInside(point, 0);
}

int QOR3DViewport::IsInside(const float centre[3], float radius) const {
  return IsInside(QORMathPoint(centre[0], centre[1], centre[2]), radius);
}

int QOR3DViewport::IsInside(const QORMathPoint& centre, double radius) const {
  for (int i = _count - 1; i >= 0; --i) {
    // The whole ball has to lie behind each plane. The negated comparison makes NaN count as not
    // inside; without planes everything is inside.
    if (!(Distance(i, centre.x, centre.y, centre.z) <= -radius)) return 0;
  }
  return 1;
}

int QOR3DViewport::IsInside(const QOR3DBoundingSphere& sphere, float mmScale) const {
  const float centre[3] = {sphere.GetCenter().x, sphere.GetCenter().y, sphere.GetCenter().z};
  return IsFinite(sphere) && IsInside(centre, RadiusOf(sphere, mmScale));
}

// Shortens the segment plane by plane, so each plane sees what the earlier ones left. For the
// limit x = 3, a segment from 1 to 7 has distances -2 and 4, and b moves back by 4 / 6 of the
// length to 3. When the answer is false, the ends may already have moved.
bool QOR3DViewport::ClipSegment(QORMathPoint& a, QORMathPoint& b) const {
  for (int i = 0; i < _count; ++i) {
    const double atA = Distance(i, a.x, a.y, a.z), atB = Distance(i, b.x, b.y, b.z);
    if (atA > 0 && atB > 0) return false;
    if (atA > 0)
      a += (b - a) * (atA / (atA - atB));
    else if (atB > 0)
      b += (a - b) * (atB / (atB - atA));
  }
  return true;
}

int QOR3DViewport::IsOutside(const float centre[3], float radius) const {
  return IsOutside(QORMathPoint(centre[0], centre[1], centre[2]), radius);
}

int QOR3DViewport::IsOutside(const QOR3DBoundingSphere& sphere, float mmScale) const {
  // An empty sphere counts as outside, so it can be skipped, whereas an infinite one is neither
  // inside nor outside.
  if (!IsFinite(sphere)) return sphere.IsEmpty();
  const float centre[3] = {sphere.GetCenter().x, sphere.GetCenter().y, sphere.GetCenter().z};
  return IsOutside(centre, RadiusOf(sphere, mmScale));
}

QORBallSide QOR3DViewport::FindSide(const QORMathPoint& centre, double radius, double more,
                                    const QOR4x4Matrix& frame) const {
  const double* const m = frame.GetElements();
  const QORMathVector u(m), v(m + 4), w(m + 8);
  bool isInside = true;
  for (int i = 0; i < _count; ++i) {
    const QORMathVector normal(_a[i], _b[i], _c[i]);
    // The extra radius is measured in the frame, where scaling may differ by direction, so its
    // reach is worked out along each normal. A frame scaled by 2 with radius 1 and more 0.5 gives
    // 1 + 0.5 * 2 = 2.
    const double reach = radius + more * QORMathVector(u * normal, v * normal, w * normal).Norm();
    const double distance = Distance(i, centre.x, centre.y, centre.z);
    // Planes from FrustumPlanes() on can't make the ball Outside; being beyond one of them only
    // rules out Inside.
    if (distance > reach && i < FrustumPlanes()) return QORBallSide::Outside;
    isInside &= distance <= -reach;
  }
  return isInside ? QORBallSide::Inside : QORBallSide::Between;
}

// Rejects a triangle only if all three corners lie beyond the same one of the first six planes.
// One that passes by a corner of the view may thus be kept although nothing of it shows. With
// fewer than six planes the answer is 0.
template <class T>
int QOR3DViewport::IsTriangleKept(const T* p0, const T* p1, const T* p2) const {
  if (_count < 6) return 0;
  for (int i = 5; i >= 0; --i) {
    if (Distance(i, p0[0], p0[1], p0[2]) > 0 && Distance(i, p1[0], p1[1], p1[2]) > 0 &&
        Distance(i, p2[0], p2[1], p2[2]) > 0) {
      return 0;
    }
  }
  return 1;
}

int QOR3DViewport::IsInsideTriangle(const float* p0, const float* p1, const float* p2) const {
  return IsTriangleKept(p0, p1, p2);
}

int QOR3DViewport::IsInsideTriangle(const double* p0, const double* p1, const double* p2) const {
  return IsTriangleKept(p0, p1, p2);
}

QORViewport* QOR3DViewport::Clone(QORViewport** block) {
  // The block may be plain storage.
  const int malloced = *block ? (*block)->IsMalloced() : 0;
  // A given block is built over without destroying what was there. Only a null one is allocated
  // here, and it stays null if that fails.
  void* const place = *block ? static_cast<void*>(*block) : std::malloc(sizeof(QOR3DViewport));
  if (!place) return nullptr;
  *block = ::new (place) QOR3DViewport(*this);
  (*block)->IsMalloced(malloced);
  return *block;
}

QORViewport* QOR3DViewport::Clone() {
  return QORNewOrThrow<QOR3DViewport>(*this);
}

int QOR3DViewport::SizeOf() {
  return sizeof(QOR3DViewport);
}
