#pragma once

#include "vectors/QORSGGenVec.h"

namespace QORSG {

// An affine transformation in double precision. Points are row vectors: rows 0 to 2 are the images of the
// axes (right, up, direction), row 3 is the position, and the fourth column is 0, 0, 0, 1. It is a value
// without a scale or a determinant of its own; the matrices of reps are QOR4x4Matrix.
//
// What can't be done (inverting a flat matrix, turning about an axis that is no unit vector, scaling an axis
// of no length) is reported and leaves the matrix, or the output, as it was.
class QOR_EXPORT QORSGTransformMatrix44 {
 public:
  using Vec3 = QORSGGenVec3<double>;
  using Vec4 = QORSGGenVec4<double>;

  static const QORSGTransformMatrix44 kIdentity;
  static const QORSGTransformMatrix44& NaTValue() { return kIdentity; }

  constexpr QORSGTransformMatrix44() : _m{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}} {}
  QORSGTransformMatrix44(const Vec3& right, const Vec3& up, const Vec3& direction, const Vec3& position);

  // These replace the whole matrix.
  QORSGTransformMatrix44& Create(const QORSGDVector& right, const QORSGDVector& up,
                                 const QORSGDVector& direction, const QORSGDPoint& position);
  QORSGTransformMatrix44& Create(const QORSGTransformMatrix44& other) { return *this = other; }
  QORSGTransformMatrix44& CreateScale(double scale) { return CreateScale(Vec3(scale, scale, scale)); }
  QORSGTransformMatrix44& CreateScale(const Vec3& scale);
  QORSGTransformMatrix44& CreateTranslation(const Vec3& translation);
  // Right-handed, in radians.
  QORSGTransformMatrix44& CreateRotation(const Vec3& axis, double angle);
  QORSGTransformMatrix44& CreateUncenteredRotation(const Vec3& axis, double angle, const Vec3& centre);
  // Row by row.
  QORSGTransformMatrix44& SetElements(const double* elements);
  QORSGTransformMatrix44& SetElements(const float* elements);

  QORSGDPoint GetPosition() const { return QORSGDPoint(_m[3]); }
  QORSGDVector GetTranslation() const { return QORSGDVector(_m[3]); }
  QORSGTransformMatrix44& SetPosition(const QORSGDPoint& position);
  QORSGTransformMatrix44& SetTranslation(const QORSGDVector& translation);
  QORSGTransformMatrix44& Translate(const QORSGDVector& translation);

  void ComputeRight(QORSGDVector& right) const { right = Axis(0); }
  void ComputeUp(QORSGDVector& up) const { up = Axis(1); }
  void ComputeDir(QORSGDVector& direction) const { direction = Axis(2); }
  void ComputeAxis(QORSGDVector& right, QORSGDVector& up, QORSGDVector& direction) const;
  void ComputeUnitRight(QORSGDVector& right) const { right = UnitAxis(0); }
  void ComputeUnitUp(QORSGDVector& up) const { up = UnitAxis(1); }
  void ComputeUnitDir(QORSGDVector& direction) const { direction = UnitAxis(2); }
  void ComputeUnitAxis(QORSGDVector& right, QORSGDVector& up, QORSGDVector& direction) const;
  void GetComponents(QORSGDVector& right, QORSGDVector& up, QORSGDVector& direction,
                     QORSGDPoint& position) const;
  // Turns the axes towards a direction, with `up` as near as possible; the scale becomes 1.
  QORSGTransformMatrix44& SetDirection(const QORSGDVector& direction, const QORSGDVector& up);

  // The lengths of the axes, or the largest of them.
  void ComputeScale(double& scale) const;
  void ComputeScale(Vec3& scale) const;
  // Multiplies the lengths, or replaces them.
  QORSGTransformMatrix44& Scale(double scale) { return Scale(Vec3(scale, scale, scale)); }
  QORSGTransformMatrix44& Scale(const Vec3& scale);
  QORSGTransformMatrix44& SetScale(double scale) { return SetScale(Vec3(scale, scale, scale)); }
  QORSGTransformMatrix44& SetScale(const Vec3& scale);

  void ComputeTranspose(QORSGTransformMatrix44& out) const;
  // Of all 16 elements. A singular matrix gives elements that are no numbers.
  void ComputeInverse4x4(QORSGTransformMatrix44& out) const;
  void ComputeInverseTranspose(QORSGTransformMatrix44& out) const;
  // Of an affine matrix.
  void ComputeInverseTransform(QORSGTransformMatrix44& out) const;
  QORSGTransformMatrix44& InverseTransform();

  bool Equal(const QORSGTransformMatrix44& other) const;
  bool IsIdentity() const { return Equal(kIdentity); }
  bool HasTranslation() const;
  bool HasRotation() const;

  void GetMatrix(double out[16]) const;
  void GetMatrixInFloat(float out[16]) const;

  void Multiply(Vec4& out, const Vec4& in) const;
  void Multiply(QORSGDPoint& out, const QORSGDPoint& in) const;
  void Multiply(QORSGDVector& out, const QORSGDVector& in) const;
  void InverseTransformMultiply(QORSGDPoint& out, const QORSGDPoint& in) const;
  void InverseTransformMultiply(QORSGDVector& out, const QORSGDVector& in) const;

  // The other matrix acts before this one, or after it.
  QORSGTransformMatrix44& PostMultiplyBy(const QORSGTransformMatrix44& other);
  QORSGTransformMatrix44& PreMultiplyBy(const QORSGTransformMatrix44& other);
  // The right factor acts first.
  QORSGTransformMatrix44 operator*(const QORSGTransformMatrix44& other) const;
  // First b, then a, or the inverse of a. The output may be one of them.
  static void MultiplyAB(QORSGTransformMatrix44& out, const QORSGTransformMatrix44& a,
                         const QORSGTransformMatrix44& b);
  static void MultiplyInvTransformAB(QORSGTransformMatrix44& out, const QORSGTransformMatrix44& a,
                                     const QORSGTransformMatrix44& b);

 protected:
  double Determinant33() const;

 private:
  QORSGDVector Axis(int row) const { return QORSGDVector(_m[row]); }
  QORSGDVector UnitAxis(int row) const;
  void SetRow(int row, const QORSGDVector& v) { _m[row][0] = v.x, _m[row][1] = v.y, _m[row][2] = v.z; }
  bool Invert(QORSGTransformMatrix44& out) const;

  double _m[4][4];
};

inline constexpr QORSGTransformMatrix44 QORSGTransformMatrix44::kIdentity;

}  // namespace QORSG
