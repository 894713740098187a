/*
 * Defines points, vectors and unit directions in two and three dimensions, in double and in float.
 * The arithmetic sits in templates for each dimension; they look up the concrete types of their
 * precision in QORMathFamily, so that results come back as those types and not as the template
 * base. The concrete classes add conversions and normalising. Float values widen to double
 * implicitly, while narrowing, and turning a point into a vector or a vector into a direction, has
 * to be written out. Directions normalise in their constructors, and the arithmetic they inherit
 * yields plain vectors.
 */
#pragma once

#include <cmath>

#include "System/QORExport.h"

// Declared ahead because the families below name these types before they are defined.
class QORMathPoint;
class QORMathVector;
class QORMathDirection;
class QORMathPointf;
class QORMathVectorf;
class QORMathDirectionf;
class QORMathPoint2D;
class QORMathVector2D;
class QORMathDirection2D;
class QORMathPoint2Df;
class QORMathVector2Df;
class QORMathDirection2Df;

// The types of one precision.
template <class T>
struct QORMathFamily;
// The aliases need only the declared names, so the classes may still be incomplete here. The
// general template has no body, and a precision other than double or float does not compile.
template <>
struct QORMathFamily<double> {
  using Point = QORMathPoint;
  using Vector = QORMathVector;
  using Point2D = QORMathPoint2D;
  using Vector2D = QORMathVector2D;
};
template <>
struct QORMathFamily<float> {
  using Point = QORMathPointf;
  using Vector = QORMathVectorf;
  using Point2D = QORMathPoint2Df;
  using Vector2D = QORMathVector2Df;
};

// Limits of the parallel and orthogonal tests: sine and cosine. The second is loose, because edges are often
// differences of float coordinates.
inline constexpr double QORMathParallelSine = 1e-6;
// The tests compare squares against the product of both squared lengths, so neither a root nor a
// division is needed and the lengths of the vectors do not matter.
inline constexpr double QORMathOrthogonalCosine = 1e-5;

// What points of both precisions share. Points, vectors and directions hold nothing but their coordinates, so
// that arrays of them can be read as arrays of numbers.
template <class T>
class QORMathPoint3 {
  using Point = typename QORMathFamily<T>::Point;
  using Vector = typename QORMathFamily<T>::Vector;

 public:
  // These stay the only data, in this order. A further member or a virtual function, here or in a
  // derived class, would break reading an array of points as an array of numbers.
  T x = 0, y = 0, z = 0;

  constexpr QORMathPoint3() = default;
  constexpr QORMathPoint3(T x, T y, T z) : x(x), y(y), z(z) {}

  // An index other than 0 and 1 answers z, so the caller has to keep it from 0 to 2.
  constexpr T operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
  constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }

  // Worked out in the precision of T. It spares the root where distances are only compared: from
  // (0, 0, 0) to (1, 2, 2) it is 9, and the distance is 3.
  constexpr T SquareDistanceTo(const Point& p) const {
    const T dx = p.x - x, dy = p.y - y, dz = p.z - z;
    return dx * dx + dy * dy + dz * dz;
  }
  T DistanceTo(const Point& p) const { return std::sqrt(SquareDistanceTo(p)); }

  constexpr Point& operator+=(const Vector& v) { return Self() = Self() + v; }
  constexpr Point& operator-=(const Vector& v) { return Self() = Self() - v; }

  // As friends these operators take the concrete types and are found through the base class. A
  // float operand beside a double one is widened by its implicit conversion. The sum of two points
  // does not compile, because a point turns into a vector only explicitly.
  friend constexpr Point operator+(const Point& p, const Vector& v) {
    return Point(p.x + v.x, p.y + v.y, p.z + v.z);
  }
  friend constexpr Point operator-(const Point& p, const Vector& v) {
    return Point(p.x - v.x, p.y - v.y, p.z - v.z);
  }
  // The vector leads from b to a, so a direction between two points is built from to - from.
  friend constexpr Vector operator-(const Point& a, const Point& b) {
    return Vector(a.x - b.x, a.y - b.y, a.z - b.z);
  }
  friend constexpr Point operator*(const Point& p, T s) { return Point(p.x * s, p.y * s, p.z * s); }
  friend constexpr Point operator*(T s, const Point& p) { return p * s; }
  // Exact, without a tolerance: 0 equals -0, and a point with a NaN does not equal itself.
  friend constexpr bool operator==(const Point& a, const Point& b) {
    return a.x == b.x && a.y == b.y && a.z == b.z;
  }

 private:
  // The cast holds because this template is the base of the Point that its family names; a class
  // derived from it in another way would break it.
  constexpr Point& Self() { return static_cast<Point&>(*this); }
};

// What vectors of both precisions share: `*` is the scalar product or a scaling, `^` the cross product.
template <class T>
class QORMathVector3 {
  using Vector = typename QORMathFamily<T>::Vector;

 public:
  T x = 0, y = 0, z = 0;

  constexpr QORMathVector3() = default;
  constexpr QORMathVector3(T x, T y, T z) : x(x), y(y), z(z) {}

  // As for points, every index other than 0 and 1 answers z.
  constexpr T operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
  constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }

  // Computed in T, so the square of a float vector overflows at lengths beyond about 1.8e19,
  // although the vector itself is finite.
  constexpr T SquareNorm() const { return x * x + y * y + z * z; }
  T Norm() const { return std::sqrt(SquareNorm()); }

  // Unsigned angle, 0 to pi; exactly 0 and pi for exactly parallel vectors.
  double AngleTo(const Vector& v) const {
    // The length of the cross product and the scalar product both carry the factor of the two
    // lengths, which cancels in atan2, so neither vector needs normalising. An arc cosine would
    // lose digits near 0 and pi. For (1, 0, 0) and (0, 2, 0) the arguments are 2 and 0, which
    // gives pi / 2.
    const Products p(*this, v);
    return std::atan2(std::sqrt(p.Sine2()), p.dot);
  }
  // Angle from this vector to v, right-handed about the reference: from 0 to below 2 pi.
  double AngleTo(const Vector& v, const Vector& reference) const {
    // Spelled out here because the header with the named constants itself includes this one.
    constexpr double turn = 6.283185307179586476925286766559;
    const Products p(*this, v);
    const double angle = std::atan2(std::sqrt(p.Sine2()), p.dot);
    // The cross product shows the sense of the turn. From X to -Y about Z it is (0, 0, -1),
    // against the reference, so pi / 2 becomes 3 pi / 2. The length of the reference does not
    // matter, and a reference square to the cross product leaves the unsigned angle.
    if (p.x * reference.x + p.y * reference.y + p.z * reference.z >= 0) return angle;
    // For a tiny angle the difference rounds to the full turn; it then answers 0 to stay below 2
    // pi.
    return turn - angle < turn ? turn - angle : 0;
  }
  double GetAngleTo(const Vector& v) const { return AngleTo(v); }
  double GetAngleTo(const Vector& v, const Vector& reference) const { return AngleTo(v, reference); }

  // 1 for parallel and for opposite vectors, and when one of them is zero.
  int IsParallel(const Vector& v) const {
    const Products p(*this, v);
    // The squared sine times norms stands on the left. For (1, 0, 0) and (1000, 0.0005, 0) that is
    // 2.5e-7 against a limit of about 1e-6, hence parallel. With <= a zero vector passes as well.
    return p.Sine2() <= QORMathParallelSine * QORMathParallelSine * p.norms;
  }
  int IsOrthogonal(const Vector& v) const {
    const Products p(*this, v);
    // The same scheme with the cosine; a zero vector counts as orthogonal too. For (1, 0, 0) and
    // (0.00005, 10, 0) it compares 2.5e-9 with 1e-8 and answers 1.
    return p.dot * p.dot <= QORMathOrthogonalCosine * QORMathOrthogonalCosine * p.norms;
  }

  // The result is complete before it is assigned, so v += v works. On a direction these operators
  // change the coordinates without normalising: after d *= 2 its length is 2.
  constexpr Vector& operator+=(const Vector& v) { return Self() = Self() + v; }
  constexpr Vector& operator-=(const Vector& v) { return Self() = Self() - v; }
  constexpr Vector& operator*=(T s) { return Self() = Self() * s; }
  constexpr Vector& operator/=(T s) { return Self() = Self() / s; }

  friend constexpr Vector operator+(const Vector& a, const Vector& b) {
    return Vector(a.x + b.x, a.y + b.y, a.z + b.z);
  }
  friend constexpr Vector operator-(const Vector& a, const Vector& b) {
    return Vector(a.x - b.x, a.y - b.y, a.z - b.z);
  }
  friend constexpr Vector operator-(const Vector& v) { return Vector(-v.x, -v.y, -v.z); }
  friend constexpr Vector operator*(const Vector& v, T s) { return Vector(v.x * s, v.y * s, v.z * s); }
  friend constexpr Vector operator*(T s, const Vector& v) { return v * s; }
  // Zero is not caught: the coordinates then become infinite or NaN, so the caller has to exclude
  // it.
  friend constexpr Vector operator/(const Vector& v, T s) { return Vector(v.x / s, v.y / s, v.z / s); }
  friend constexpr T operator*(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
  // In C++ `^` binds more loosely than `*`, `+` and the comparisons, so a cross product inside a
  // larger expression needs parentheses, as in (a ^ b) * c.
  friend constexpr Vector operator^(const Vector& a, const Vector& b) {
    return Vector(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);
  }
  friend constexpr bool operator==(const Vector& a, const Vector& b) {
    return a.x == b.x && a.y == b.y && a.z == b.z;
  }

 private:
  // Scalar and cross product and the product of the squared lengths, always in double.
  struct Products {
    double x, y, z, dot, norms;
    Products(const QORMathVector3& a, const QORMathVector3& b) {
      // Widened before multiplying: the product of two floats is exact in double, which keeps the
      // small differences of nearly parallel float vectors meaningful.
      const double ax = a.x, ay = a.y, az = a.z, bx = b.x, by = b.y, bz = b.z;
      x = ay * bz - az * by;
      y = az * bx - ax * bz;
      z = ax * by - ay * bx;
      dot = ax * bx + ay * by + az * bz;
      norms = (ax * ax + ay * ay + az * az) * (bx * bx + by * by + bz * bz);
    }
    // Squared length of the cross product, which is the squared sine of the angle times norms.
    double Sine2() const { return x * x + y * y + z * z; }
  };

  // Valid under the same condition as in QORMathPoint3: the object is the Vector of its family.
  constexpr Vector& Self() { return static_cast<Vector&>(*this); }
};

class QORMathVector : public QORMathVector3<double> {
 public:
  using QORMathVector3::QORMathVector3;
  // Stated because inheriting constructors does not bring in the default one.
  constexpr QORMathVector() = default;
  // Implicit, since each float has an exact double. The body follows further down, where
  // QORMathVectorf is complete.
  constexpr QORMathVector(const QORMathVectorf& v);
  explicit constexpr QORMathVector(const QORMathPoint& p);
  // The pointer constructors read three consecutive numbers, so the pointer must not be null.
  explicit constexpr QORMathVector(const double* v) : QORMathVector3(v[0], v[1], v[2]) {}
  explicit constexpr QORMathVector(const float* v) : QORMathVector3(v[0], v[1], v[2]) {}

  // A zero vector becomes (1, 0, 0).
  constexpr void Normalize() {
    const double square = SquareNorm();
    // Leaves a unit vector bit for bit as it is. It also avoids the root, so that directions such
    // as (1, 0, 0) can be constants at compile time.
    if (square == 1) return;
    // The square also underflows to 0 for extremely short vectors, around 1e-170 for example; they
    // count as zero. Otherwise (3, 0, 4) has the square 25 and becomes (0.6, 0, 0.8).
    if (square == 0) {
      x = 1, y = 0, z = 0;
      return;
    }
    const double norm = std::sqrt(square);
    x /= norm, y /= norm, z /= norm;
  }
};

class QORMathVectorf : public QORMathVector3<float> {
 public:
  using QORMathVector3::QORMathVector3;
  constexpr QORMathVectorf() = default;
  explicit constexpr QORMathVectorf(const QORMathVector& v)
      : QORMathVector3(static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)) {}
  explicit constexpr QORMathVectorf(const QORMathPointf& p);
  explicit constexpr QORMathVectorf(const float* v) : QORMathVector3(v[0], v[1], v[2]) {}
  // Reads the three doubles first and narrows them through the explicit conversion above.
  explicit constexpr QORMathVectorf(const double* v) : QORMathVectorf(QORMathVector(v)) {}

  // A zero vector stays zero. Lengths are taken in double, so that tiny and huge vectors keep their
  // direction.
  constexpr void Normalize() {
    const double square = double{x} * x + double{y} * y + double{z} * z;
    // Rounding the square to float accepts a vector that is of unit length as far as float can
    // tell, so normalising it again does not shift its last digits.
    if (square == 0 || static_cast<float>(square) == 1) return;
    const double norm = std::sqrt(square);
    x = static_cast<float>(x / norm), y = static_cast<float>(y / norm), z = static_cast<float>(z / norm);
  }
};

class QORMathPoint : public QORMathPoint3<double> {
 public:
  using QORMathPoint3::QORMathPoint3;
  constexpr QORMathPoint() = default;
  constexpr QORMathPoint(const QORMathPointf& p);
  // Explicit for the same reason as the way back: points and vectors should not mix unnoticed in
  // sums.
  explicit constexpr QORMathPoint(const QORMathVector& v) : QORMathPoint3(v.x, v.y, v.z) {}
  explicit constexpr QORMathPoint(const double* p) : QORMathPoint3(p[0], p[1], p[2]) {}
  explicit constexpr QORMathPoint(const float* p) : QORMathPoint3(p[0], p[1], p[2]) {}
};

class QORMathPointf : public QORMathPoint3<float> {
 public:
  using QORMathPoint3::QORMathPoint3;
  constexpr QORMathPointf() = default;
  // Narrowing loses digits, so it has to be asked for, whereas the way to double is implicit.
  explicit constexpr QORMathPointf(const QORMathPoint& p)
      : QORMathPoint3(static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)) {}
  explicit constexpr QORMathPointf(const QORMathVectorf& v) : QORMathPoint3(v.x, v.y, v.z) {}
  explicit constexpr QORMathPointf(const float* p) : QORMathPoint3(p[0], p[1], p[2]) {}
  explicit constexpr QORMathPointf(const double* p) : QORMathPointf(QORMathPoint(p)) {}
};

// Defined only here because each of them reads the coordinates of a class that was incomplete
// where it was declared.
constexpr QORMathVector::QORMathVector(const QORMathVectorf& v) : QORMathVector3(v.x, v.y, v.z) {}
constexpr QORMathVector::QORMathVector(const QORMathPoint& p) : QORMathVector3(p.x, p.y, p.z) {}
constexpr QORMathVectorf::QORMathVectorf(const QORMathPointf& p) : QORMathVector3(p.x, p.y, p.z) {}
constexpr QORMathPoint::QORMathPoint(const QORMathPointf& p) : QORMathPoint3(p.x, p.y, p.z) {}

// A vector that is normalised when it is built; writing its coordinates afterwards does not normalise again.
class QORMathDirection : public QORMathVector {
 public:
  // The default is the X axis, the same direction that a zero vector turns into, so a default
  // direction has unit length as well.
  constexpr QORMathDirection() : QORMathVector(1, 0, 0) {}
  constexpr QORMathDirection(double x, double y, double z) : QORMathVector(x, y, z) { Normalize(); }
  // A float direction has unit length only to float precision, so it is normalised again in
  // double. A zero one becomes (1, 0, 0) on the way.
  constexpr QORMathDirection(const QORMathDirectionf& d);
  explicit constexpr QORMathDirection(const QORMathVector& v) : QORMathDirection(v.x, v.y, v.z) {}
  explicit constexpr QORMathDirection(const double* v) : QORMathDirection(v[0], v[1], v[2]) {}
  explicit constexpr QORMathDirection(const float* v) : QORMathDirection(v[0], v[1], v[2]) {}
  // Points that coincide give (1, 0, 0), so callers that care have to compare them first.
  constexpr QORMathDirection(const QORMathPoint& from, const QORMathPoint& to)
      : QORMathDirection(to - from) {}

  // Without this overload the minus of the base would answer a plain vector, which turns back into
  // a direction only explicitly. Changing signs keeps the length, so nothing is normalised.
  friend constexpr QORMathDirection operator-(QORMathDirection d) {
    d.x = -d.x, d.y = -d.y, d.z = -d.z;
    return d;
  }
};

class QORMathDirectionf : public QORMathVectorf {
 public:
  // Unlike its double counterpart this starts as the zero vector, and a zero input stays zero.
  // Code that needs unit length has to allow for that.
  constexpr QORMathDirectionf() = default;
  constexpr QORMathDirectionf(float x, float y, float z) : QORMathVectorf(x, y, z) { Normalize(); }
  // Rounding to float can shift the length slightly, hence the second normalising.
  explicit constexpr QORMathDirectionf(const QORMathDirection& d) : QORMathVectorf(d) { Normalize(); }
  explicit constexpr QORMathDirectionf(const QORMathVectorf& v) : QORMathDirectionf(v.x, v.y, v.z) {}
  explicit constexpr QORMathDirectionf(const float* v) : QORMathDirectionf(v[0], v[1], v[2]) {}
  explicit constexpr QORMathDirectionf(const double* v) : QORMathVectorf(v) { Normalize(); }
  constexpr QORMathDirectionf(const QORMathPointf& from, const QORMathPointf& to)
      : QORMathDirectionf(to - from) {}

  friend constexpr QORMathDirectionf operator-(QORMathDirectionf d) {
    d.x = -d.x, d.y = -d.y, d.z = -d.z;
    return d;
  }
};

constexpr QORMathDirection::QORMathDirection(const QORMathDirectionf& d) : QORMathDirection(d.x, d.y, d.z) {}

// Two-dimensional counterpart of QORMathPoint3, with the same rules for layout, conversions and
// Self.
template <class T>
class QORMathPoint2 {
  using Point = typename QORMathFamily<T>::Point2D;
  using Vector = typename QORMathFamily<T>::Vector2D;

 public:
  T x = 0, y = 0;

  constexpr QORMathPoint2() = default;
  constexpr QORMathPoint2(T x, T y) : x(x), y(y) {}

  constexpr T operator[](int i) const { return i == 0 ? x : y; }
  // Index 0 is x and any other is y. Writing through the reference changes the point in place.
  constexpr T& operator[](int i) { return i == 0 ? x : y; }

  constexpr T SquareDistanceTo(const Point& p) const {
    const T dx = p.x - x, dy = p.y - y;
    return dx * dx + dy * dy;
  }
  T DistanceTo(const Point& p) const { return std::sqrt(SquareDistanceTo(p)); }

  constexpr Point& operator+=(const Vector& v) { return Self() = Self() + v; }
  constexpr Point& operator-=(const Vector& v) { return Self() = Self() - v; }

  friend constexpr Point operator+(const Point& p, const Vector& v) { return Point(p.x + v.x, p.y + v.y); }
  friend constexpr Point operator-(const Point& p, const Vector& v) { return Point(p.x - v.x, p.y - v.y); }
  friend constexpr Vector operator-(const Point& a, const Point& b) { return Vector(a.x - b.x, a.y - b.y); }
  friend constexpr Point operator*(const Point& p, T s) { return Point(p.x * s, p.y * s); }
  friend constexpr Point operator*(T s, const Point& p) { return p * s; }
  // Exact comparison: the convex hull relies on it to drop repeated points, and nearly equal ones
  // stay apart.
  friend constexpr bool operator==(const Point& a, const Point& b) { return a.x == b.x && a.y == b.y; }

 private:
  constexpr Point& Self() { return static_cast<Point&>(*this); }
};

// `^` is the signed area of the parallelogram, positive when the second vector turns counter-clockwise.
template <class T>
class QORMathVector2 {
  using Vector = typename QORMathFamily<T>::Vector2D;

 public:
  T x = 0, y = 0;

  constexpr QORMathVector2() = default;
  constexpr QORMathVector2(T x, T y) : x(x), y(y) {}

  constexpr T operator[](int i) const { return i == 0 ? x : y; }
  // On a direction, writing through this reference does not restore the unit length.
  constexpr T& operator[](int i) { return i == 0 ? x : y; }

  constexpr T SquareNorm() const { return x * x + y * y; }
  T Norm() const { return std::sqrt(SquareNorm()); }

  // Oriented angle, counter-clockwise: above -pi, up to pi.
  double AngleTo(const Vector& v) const {
    const double ax = x, ay = y, bx = v.x, by = v.y;
    // From (1, 0) to (0, -1) the arguments are -1 and 0, which gives -pi / 2. From (-1, 0) to (1,
    // 0) the first comes out as -0, and the added 0 makes the answer pi.
    return std::atan2(ax * by - ay * bx + 0.0,
                      ax * bx + ay * by);  // adding 0 turns -0 into 0, hence -pi into pi
  }

  constexpr Vector& operator+=(const Vector& v) { return Self() = Self() + v; }
  constexpr Vector& operator-=(const Vector& v) { return Self() = Self() - v; }
  constexpr Vector& operator*=(T s) { return Self() = Self() * s; }
  constexpr Vector& operator/=(T s) { return Self() = Self() / s; }

  friend constexpr Vector operator+(const Vector& a, const Vector& b) { return Vector(a.x + b.x, a.y + b.y); }
  friend constexpr Vector operator-(const Vector& a, const Vector& b) { return Vector(a.x - b.x, a.y - b.y); }
  friend constexpr Vector operator-(const Vector& v) { return Vector(-v.x, -v.y); }
  friend constexpr Vector operator*(const Vector& v, T s) { return Vector(v.x * s, v.y * s); }
  friend constexpr Vector operator*(T s, const Vector& v) { return v * s; }
  friend constexpr Vector operator/(const Vector& v, T s) { return Vector(v.x / s, v.y / s); }
  friend constexpr T operator*(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y; }
  // With x = (1, 0) and y = (0, 1), x ^ y is 1 and y ^ x is -1. For unit vectors it is the sine of
  // the angle between them. It needs parentheses in larger expressions, like the cross product.
  friend constexpr T operator^(const Vector& a, const Vector& b) { return a.x * b.y - a.y * b.x; }
  friend constexpr bool operator==(const Vector& a, const Vector& b) { return a.x == b.x && a.y == b.y; }

 private:
  constexpr Vector& Self() { return static_cast<Vector&>(*this); }
};

class QORMathVector2D : public QORMathVector2<double> {
 public:
  using QORMathVector2::QORMathVector2;
  constexpr QORMathVector2D() = default;
  constexpr QORMathVector2D(const QORMathVector2Df& v);
  explicit constexpr QORMathVector2D(const double* v) : QORMathVector2(v[0], v[1]) {}

  // A zero vector becomes (1, 0).
  constexpr void Normalize() {
    const double square = SquareNorm();
    // As in three dimensions, this keeps unit vectors unchanged and spares constants the root.
    if (square == 1) return;
    if (square == 0) {
      x = 1, y = 0;
      return;
    }
    const double norm = std::sqrt(square);
    x /= norm, y /= norm;
  }
};

class QORMathVector2Df : public QORMathVector2<float> {
 public:
  using QORMathVector2::QORMathVector2;
  constexpr QORMathVector2Df() = default;
  explicit constexpr QORMathVector2Df(const QORMathVector2D& v)
      : QORMathVector2(static_cast<float>(v.x), static_cast<float>(v.y)) {}
  explicit constexpr QORMathVector2Df(const float* v) : QORMathVector2(v[0], v[1]) {}

  // A zero vector stays zero.
  constexpr void Normalize() {
    // The squares are taken in double, where even the smallest float does not underflow, so only a
    // true zero vector is left at zero.
    const double square = double{x} * x + double{y} * y;
    if (square == 0 || static_cast<float>(square) == 1) return;
    const double norm = std::sqrt(square);
    x = static_cast<float>(x / norm), y = static_cast<float>(y / norm);
  }
};

// Placed after QORMathVector2Df, whose coordinates it reads.
constexpr QORMathVector2D::QORMathVector2D(const QORMathVector2Df& v) : QORMathVector2(v.x, v.y) {}

class QORMathPoint2D : public QORMathPoint2<double> {
 public:
  using QORMathPoint2::QORMathPoint2;
  constexpr QORMathPoint2D() = default;
  constexpr QORMathPoint2D(const QORMathPoint2Df& p);
  explicit constexpr QORMathPoint2D(const double* p) : QORMathPoint2(p[0], p[1]) {}
};

class QORMathPoint2Df : public QORMathPoint2<float> {
 public:
  using QORMathPoint2::QORMathPoint2;
  constexpr QORMathPoint2Df() = default;
  // Explicit because it rounds; the conversion to double below is implicit and exact.
  explicit constexpr QORMathPoint2Df(const QORMathPoint2D& p)
      : QORMathPoint2(static_cast<float>(p.x), static_cast<float>(p.y)) {}
  explicit constexpr QORMathPoint2Df(const float* p) : QORMathPoint2(p[0], p[1]) {}
};

constexpr QORMathPoint2D::QORMathPoint2D(const QORMathPoint2Df& p) : QORMathPoint2(p.x, p.y) {}

class QORMathDirection2D : public QORMathVector2D {
 public:
  // Unit length from the start, as for QORMathDirection.
  constexpr QORMathDirection2D() : QORMathVector2D(1, 0) {}
  constexpr QORMathDirection2D(double x, double y) : QORMathVector2D(x, y) { Normalize(); }
  explicit constexpr QORMathDirection2D(const QORMathVector2D& v) : QORMathDirection2D(v.x, v.y) {}
  // Coinciding points give (1, 0). A line built on them therefore still has a valid direction, and
  // its length of 0 has to be noticed elsewhere.
  constexpr QORMathDirection2D(const QORMathPoint2D& from, const QORMathPoint2D& to)
      : QORMathDirection2D(to - from) {}

  // Keeps the type a direction, so the result can be passed on without normalising again.
  friend constexpr QORMathDirection2D operator-(QORMathDirection2D d) {
    d.x = -d.x, d.y = -d.y;
    return d;
  }
};

class QORMathDirection2Df : public QORMathVector2Df {
 public:
  // Starts as the zero vector, like QORMathDirectionf and unlike QORMathDirection2D.
  constexpr QORMathDirection2Df() = default;
  constexpr QORMathDirection2Df(float x, float y) : QORMathVector2Df(x, y) { Normalize(); }
  explicit constexpr QORMathDirection2Df(const QORMathVector2Df& v) : QORMathDirection2Df(v.x, v.y) {}
  // Coinciding points leave a zero vector here, where the double version answers (1, 0).
  constexpr QORMathDirection2Df(const QORMathPoint2Df& from, const QORMathPoint2Df& to)
      : QORMathDirection2Df(to - from) {}

  friend constexpr QORMathDirection2Df operator-(QORMathDirection2Df d) {
    d.x = -d.x, d.y = -d.y;
    return d;
  }
};
