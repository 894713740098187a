#pragma once

#include <atomic>

#include "Math/QORMathPoint.h"
#include "System/QORBaseUnknown.h"

class QORMathAxis;
class QORStreamer;

// 3D transformation in row-vector convention: rows 0 to 2 are the images of the axes, row 3 is the
// translation, and in A * B the left factor acts first. The fourth column is carried along but never divides.
// The determinant of the linear part is kept beside the elements; how much the matrix enlarges lengths is
// worked out when somebody asks and kept from then on.
class QOR_EXPORT QOR4x4Matrix : public QORBaseUnknown {
  QORDeclareClass;

  QOR4x4Matrix() : _m{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}, _determinant(1), _scale(1) {}
  QOR4x4Matrix(const QOR4x4Matrix& other);
  explicit QOR4x4Matrix(const double elements[16]) { SetElements(elements); }
  explicit QOR4x4Matrix(const QORMathAxis& axis);
  QOR4x4Matrix(const QORMathVector& u, const QORMathVector& v, const QORMathVector& w,
               const QORMathVector& t);
  QOR4x4Matrix(const QORMathVectorf& u, const QORMathVectorf& v, const QORMathVectorf& w,
               const QORMathVectorf& t);
  // Three rows of three floats.
  QOR4x4Matrix(const float* const* rows, const QORMathVectorf& t);
  explicit QOR4x4Matrix(const QORMathVectorf& translation);
  // Rotation about the axis through a centre, by the length of the vector in radians: clockwise for whoever
  // it points at, against the right-hand rule. A quarter turn about z takes x to -y.
  QOR4x4Matrix(const QORMathVectorf& rotation, const QORMathPointf& centre);
  // The rotation, then the translation.
  QOR4x4Matrix(const QORMathVectorf& translation, const QORMathVectorf& rotation,
               const QORMathPointf& centre);
  QOR4x4Matrix& operator=(const QOR4x4Matrix& other);

  using QORBaseUnknown::operator new;
  using QORBaseUnknown::operator delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* matrix) noexcept;

  QOR4x4Matrix operator*(const QOR4x4Matrix& b) const;
  QOR4x4Matrix& operator*=(const QOR4x4Matrix& b);
  // This matrix becomes a * b. Determinant and scale are products too.
  void multiply(const QOR4x4Matrix& a, const QOR4x4Matrix& b);
  // A singular matrix leaves the output as it is. That goes by its shape: one that only shrinks very much, as
  // from micrometres to metres, is not singular.
  void GetInvertedMatrix(QOR4x4Matrix& inverse) const;

  QORMathPoint operator*(const QORMathPoint& p) const {
    return QORMathPoint(X(p) + _m[3][0], Y(p) + _m[3][1], Z(p) + _m[3][2]);
  }
  QORMathPointf operator*(const QORMathPointf& p) const { return QORMathPointf(*this * QORMathPoint(p)); }
  QORMathVector operator*(const QORMathVector& v) const { return QORMathVector(X(v), Y(v), Z(v)); }
  QORMathVectorf operator*(const QORMathVectorf& v) const { return QORMathVectorf(*this * QORMathVector(v)); }
  QORMathDirection operator*(const QORMathDirection& d) const { return QORMathDirection(X(d), Y(d), Z(d)); }
  QORMathDirectionf operator*(const QORMathDirectionf& d) const {
    return QORMathDirectionf(*this * static_cast<const QORMathVectorf&>(d));
  }
  // The same in place.
  void multiply(double& x, double& y, double& z) const {
    const QORMathPoint p = *this * QORMathPoint(x, y, z);
    x = p.x, y = p.y, z = p.z;
  }
  void multiply(QORMathPoint& p) const { p = *this * p; }
  void multiply(QORMathPointf& p) const { p = *this * p; }
  void multiply(QORMathVector& v) const { v = *this * v; }
  void multiply(QORMathVectorf& v) const { v = *this * v; }
  void multiply(QORMathDirection& d) const;
  // Normalised only when the matrix changes lengths.
  void multiply(QORMathDirectionf& d) const;

  // Row by row.
  const double* GetElements() const { return Flat(); }
  void GetMatrix(double out[16]) const;
  void GetMatrixInFloat(float out[16]) const;
  void SetElements(const float* elements);
  void SetElements(const double* elements);
  // 0 outside the matrix.
  double GetElement(int row, int column) const;
  // Determinant and scale follow only when asked to.
  void SetElement(int row, int column, double value, int recompute);

  void GetComponents(QORMathVector& u, QORMathVector& v, QORMathVector& w, QORMathPoint& t) const;
  void GetComponents(QORMathVectorf& u, QORMathVectorf& v, QORMathVectorf& w, QORMathPointf& t) const;
  // The directions get the rows as they are.
  void GetComponents(QORMathDirectionf& u, QORMathDirectionf& v, QORMathDirectionf& w,
                     QORMathPointf& t) const;
  void SetComponents(const QORMathVector& u, const QORMathVector& v, const QORMathVector& w,
                     const QORMathPoint& t);
  void SetComponents(const QORMathVectorf& u, const QORMathVectorf& v, const QORMathVectorf& w,
                     const QORMathPoint& t);
  void SetComponents(const QORMathVectorf& u, const QORMathVectorf& v, const QORMathVectorf& w,
                     const QORMathPointf& t);
  void GetTranslation(QORMathVector& t) const { t = QORMathVector(_m[3]); }
  void GetTranslation(QORMathVectorf& t) const { t = QORMathVectorf(_m[3]); }
  void SetTranslation(const QORMathVector& t, float = 0);
  void SetTranslation(const QORMathVectorf& t, float = 0) { SetTranslation(QORMathVector(t)); }
  void SetTranslation(const QORMathPoint& t) { SetTranslation(QORMathVector(t)); }

  double GetDeterminant() const { return _determinant; }
  // How much lengths grow, at most.
  double GetScaling() const {
    const double scale = Scale().load(std::memory_order_relaxed);
    return scale >= 0 ? scale : ComputeScaling();
  }
  double GetScaleAlongAxis(int row) const;

  // Both compare exactly. Most matrices of a scene move something. This is inline, as processors learn for
  // each place in the code in which steps it goes through memory, and fetch the next matrix ahead.
  int IsIdentity() const {
    return _m[3][0] == 0 && _m[3][1] == 0 && _m[3][2] == 0 && IsEqualTo(QOR4x4Matrix());
  }
  // Starts to fetch from memory what tells most matrices from the identity.
  void Fetch() const { __builtin_prefetch(_m[3]); }
  unsigned char IsEqualTo(const QOR4x4Matrix& other) const;

  // What a normal is multiplied with to get the depth component of the normal behind this matrix, as a unit
  // vector; (0, 0, 0, 1) when there is none.
  void ComputeInverseTransposeThirdColumnNormalized(float out[4]) const;

  virtual void Stream(QORStreamer& streamer, int unused);
  virtual void UnStream(QORStreamer& streamer);

 private:
  struct Uninitialized {};
  explicit QOR4x4Matrix(Uninitialized) {}

  // All 16 elements, row by row.
  const double* Flat() const { return reinterpret_cast<const double*>(_m); }
  double* Flat() { return reinterpret_cast<double*>(_m); }

  // What _scale holds while it is no scale.
  static constexpr double NotUniform = -1;  // known to be no uniform scaling
  static constexpr double Pending = -2;     // the elements changed since it was worked out

  double X(const auto& v) const { return v.x * _m[0][0] + v.y * _m[1][0] + v.z * _m[2][0]; }
  double Y(const auto& v) const { return v.x * _m[0][1] + v.y * _m[1][1] + v.z * _m[2][1]; }
  double Z(const auto& v) const { return v.x * _m[0][2] + v.y * _m[1][2] + v.z * _m[2][2]; }

  // Several threads may ask one matrix first; they store the same value.
  std::atomic_ref<double> Scale() const { return std::atomic_ref<double>(_scale); }
  double UniformScale() const;
  double ComputeScaling() const;
  void ElementsChanged();
  void SetRows(const QORMathVector& u, const QORMathVector& v, const QORMathVector& w,
               const QORMathVector& t);
  void SetRotation(const QORMathDirectionf& axis, const QORMathPointf& centre, double angle);

  double _m[4][4];
  double _determinant;
  alignas(std::atomic_ref<double>::required_alignment) mutable double _scale;
};
