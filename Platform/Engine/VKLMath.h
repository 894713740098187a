/*
 * Gives the engine its vectors, points, 4x4 matrices and boxes, with nearly all arithmetic inline
 * and much of it usable in constant expressions. Points and vectors are separate types so that the
 * operators pick the right rule: a matrix moves a point by its translation but only turns and
 * scales a vector. The matrix class stores 16 values row by row and leaves the work to free
 * functions over plain arrays. Inversion can fail, which the functions report by returning false.
 * Boxes are kept in float but transformed with double matrices.
 */
#pragma once

#include <cmath>
#include <cstddef>
#include <limits>
#include <numbers>
#include <type_traits>

#include "System/QORExport.h"

// The render engine's small maths. A point is a row vector: a matrix is applied with p * M, its rows 0 to 2
// are the images of the axes and row 3 is the translation.
namespace VKL {

// Every type other than float gets the finer values, which suit double.
template <class T>
struct vTConstants {
  // "Is equal", "is the identity", "is empty".
  static constexpr T kEpsilon = std::is_same_v<T, float> ? T(1e-6) : T(1e-9);
  // Guards divisions only. Models scaled by 1/1000 have determinants of 1e-9, which must pass.
  static constexpr T kZeroTolerance = std::is_same_v<T, float> ? T(1e-6) : T(1e-30);
  static constexpr T kPI = std::numbers::pi_v<T>;
  static constexpr T k2PI = 2 * kPI;
  static constexpr T k4PI = 4 * kPI;
};

template <class T>
struct vTVec3 {
  T x{}, y{}, z{};

  static const vTVec3 kAxis0;  // the null vector

  constexpr vTVec3() = default;
  constexpr vTVec3(T x, T y, T z) : x(x), y(y), z(z) {}
  // Has to be spelled out by the caller, since going from double to float loses digits.
  template <class U>
  explicit constexpr vTVec3(const vTVec3<U>& v) : x(T(v.x)), y(T(v.y)), z(T(v.z)) {}

  // An index other than 0 or 1 yields z, so keeping it within 0 to 2 is up to the caller.
  constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
  constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }

  constexpr vTVec3& operator+=(const vTVec3& v) { return *this = *this + v; }
  constexpr vTVec3& operator-=(const vTVec3& v) { return *this = *this - v; }
  constexpr vTVec3& operator*=(T s) { return *this = *this * s; }
  constexpr vTVec3& operator/=(T s) { return *this = *this / s; }
  friend constexpr vTVec3 operator+(const vTVec3& a, const vTVec3& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
  }
  friend constexpr vTVec3 operator-(const vTVec3& a, const vTVec3& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
  }
  friend constexpr vTVec3 operator-(const vTVec3& a) { return {-a.x, -a.y, -a.z}; }
  friend constexpr vTVec3 operator*(const vTVec3& a, T s) { return {a.x * s, a.y * s, a.z * s}; }
  friend constexpr vTVec3 operator*(T s, const vTVec3& a) { return a * s; }
  // Divides each component directly, as multiplying by 1 / s would round twice. A zero s isn't
  // caught here: it gives infinities or NaN.
  friend constexpr vTVec3 operator/(const vTVec3& a, T s) { return {a.x / s, a.y / s, a.z / s}; }
  // Exact, component by component: 0 equals -0, and a vector with a NaN doesn't even equal itself.
  friend constexpr bool operator==(const vTVec3&, const vTVec3&) = default;

  constexpr T Dot(const vTVec3& v) const { return x * v.x + y * v.y + z * v.z; }
  // The order of the operands matters: x axis cross y axis gives the z axis, and swapping them
  // flips the sign.
  constexpr vTVec3 Cross(const vTVec3& v) const {
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
  }
  constexpr T SquareLength() const { return Dot(*this); }
  T Length() const { return std::sqrt(SquareLength()); }
  // A vector too short to have a direction stays as it is.
  vTVec3& Normalize() {
    // The tolerance is held against the squared length. In float a vector of length 0.0005 has the
    // square 2.5e-7, which is below 1e-6, so it keeps its length; callers can't rely on a unit
    // vector afterwards.
    if (const T square = SquareLength(); square > vTConstants<T>::kZeroTolerance) *this /= std::sqrt(square);
    return *this;
  }
};
// Defined outside the class because the type is still incomplete in its own body, where a
// constexpr member of that type can't be initialised.
template <class T>
inline constexpr vTVec3<T> vTVec3<T>::kAxis0{};

template <class T>
struct vTPoint3 {
  T x{}, y{}, z{};

  constexpr vTPoint3() = default;
  constexpr vTPoint3(T x, T y, T z) : x(x), y(y), z(z) {}
  template <class U>
  explicit constexpr vTPoint3(const vTPoint3<U>& p) : x(T(p.x)), y(T(p.y)), z(T(p.z)) {}
  // Explicit, like the way back through AsVector, so that no direction picks up a matrix's
  // translation by an unnoticed conversion.
  explicit constexpr vTPoint3(const vTVec3<T>& v) : x(v.x), y(v.y), z(v.z) {}
  constexpr vTVec3<T> AsVector() const { return {x, y, z}; }

  constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
  constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }

  constexpr vTPoint3& operator+=(const vTVec3<T>& v) { return *this = *this + v; }
  constexpr vTPoint3& operator-=(const vTVec3<T>& v) { return *this = *this - v; }
  friend constexpr vTPoint3 operator+(const vTPoint3& p, const vTVec3<T>& v) {
    return {p.x + v.x, p.y + v.y, p.z + v.z};
  }
  friend constexpr vTPoint3 operator-(const vTPoint3& p, const vTVec3<T>& v) {
    return {p.x - v.x, p.y - v.y, p.z - v.z};
  }
  friend constexpr vTVec3<T> operator-(const vTPoint3& a, const vTPoint3& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
  }
  friend constexpr bool operator==(const vTPoint3&, const vTPoint3&) = default;
};

// Homogeneous points, planes, colours.
template <class T, int = 0>
struct vTVec4 {
  // A fresh value has w = 0 as well, so it is a null direction and not the origin as a point.
  T x{}, y{}, z{}, w{};

  constexpr vTVec4() = default;
  constexpr vTVec4(T x, T y, T z, T w) : x(x), y(y), z(z), w(w) {}
  // The implicit conversions carry the difference between the types over into w: a point gets 1
  // and takes part in translation, a vector gets 0 and doesn't.
  constexpr vTVec4(const vTPoint3<T>& p) : x(p.x), y(p.y), z(p.z), w(1) {}
  constexpr vTVec4(const vTVec3<T>& v) : x(v.x), y(v.y), z(v.z), w(0) {}
  constexpr vTVec3<T> XYZ() const { return {x, y, z}; }

  constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
  constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }

  constexpr vTVec4& operator+=(const vTVec4& v) { return *this = *this + v; }
  constexpr vTVec4& operator-=(const vTVec4& v) { return *this = *this - v; }
  constexpr vTVec4& operator*=(T s) { return *this = *this * s; }
  constexpr vTVec4& operator/=(T s) { return *this = *this / s; }
  friend constexpr vTVec4 operator+(const vTVec4& a, const vTVec4& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
  }
  friend constexpr vTVec4 operator-(const vTVec4& a, const vTVec4& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
  }
  friend constexpr vTVec4 operator-(const vTVec4& a) { return {-a.x, -a.y, -a.z, -a.w}; }
  friend constexpr vTVec4 operator*(const vTVec4& a, T s) { return {a.x * s, a.y * s, a.z * s, a.w * s}; }
  friend constexpr vTVec4 operator*(T s, const vTVec4& a) { return a * s; }
  friend constexpr vTVec4 operator/(const vTVec4& a, T s) { return {a.x / s, a.y / s, a.z / s, a.w / s}; }
  friend constexpr bool operator==(const vTVec4&, const vTVec4&) = default;

  constexpr T Dot(const vTVec4& v) const { return x * v.x + y * v.y + z * v.z + w * v.w; }
  constexpr T SquareLength() const { return Dot(*this); }
  T Length() const { return std::sqrt(SquareLength()); }
  // The length includes w. The plane (0, 0, 3, 4) becomes (0, 0, 0.6, 0.8), so its normal doesn't
  // end up with length 1.
  vTVec4& Normalize() {
    if (const T square = SquareLength(); square > vTConstants<T>::kZeroTolerance) *this /= std::sqrt(square);
    return *this;
  }
};

// Arithmetic on 16 values, row by row, for every class that holds such a matrix. Results may overwrite
// operands.

// R = B·A: a point goes through B, then through A.
template <class T>
constexpr void MatrixMultiplyAB(T* r, const T* a, const T* b) {
  // Row i of b times column j of a, gathered in a local array: r may be the memory of a or b, and
  // writing there at once would spoil values that later elements still need.
  T product[16];
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j)
      product[4 * i + j] =
          b[4 * i] * a[j] + b[4 * i + 1] * a[4 + j] + b[4 * i + 2] * a[8 + j] + b[4 * i + 3] * a[12 + j];
  for (int i = 0; i < 16; ++i) r[i] = product[i];
}

template <class T>
constexpr void MatrixTranspose(T* r, const T* m) {
  // Local again, since ComputeInverseTransposeTransform transposes a matrix onto itself.
  T transposed[16];
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) transposed[4 * i + j] = m[4 * j + i];
  for (int i = 0; i < 16; ++i) r[i] = transposed[i];
}

template <class T>
constexpr T MatrixDeterminant33(const T* m) {
  // Expands the upper left 3x3 part along its first row; indices 3 and 7 are skipped because rows
  // are four values wide. A uniform scale of 2 gives 8, and a mirroring matrix gives a negative
  // value.
  return m[0] * (m[5] * m[10] - m[6] * m[9]) - m[1] * (m[4] * m[10] - m[6] * m[8]) +
         m[2] * (m[4] * m[9] - m[5] * m[8]);
}

// By cofactors. False, and r untouched, when the determinant's magnitude doesn't exceed the tolerance.
template <class T>
bool MatrixInverse(T* r, const T* m, T tolerance) {
  // Determinants of the upper (s) and lower (c) two rows, for each pair of columns.
  const T s0 = m[0] * m[5] - m[4] * m[1], s1 = m[0] * m[6] - m[4] * m[2], s2 = m[0] * m[7] - m[4] * m[3];
  const T s3 = m[1] * m[6] - m[5] * m[2], s4 = m[1] * m[7] - m[5] * m[3], s5 = m[2] * m[7] - m[6] * m[3];
  const T c0 = m[8] * m[13] - m[12] * m[9], c1 = m[8] * m[14] - m[12] * m[10];
  const T c2 = m[8] * m[15] - m[12] * m[11], c3 = m[9] * m[14] - m[13] * m[10];
  const T c4 = m[9] * m[15] - m[13] * m[11], c5 = m[10] * m[15] - m[14] * m[11];
  // Each pair of columns in the upper rows meets the two remaining columns in the lower rows: s0,
  // from columns 0 and 1, goes with c5, from columns 2 and 3. For the identity these two are 1 and
  // all other products vanish, which leaves 1.
  const T determinant = s0 * c5 - s1 * c4 + s2 * c3 + s3 * c2 - s4 * c1 + s5 * c0;
  // Negated so that a NaN determinant fails too; a test for "less or equal" would let it pass.
  if (!(std::abs(determinant) > tolerance)) return false;
  // The transposed cofactors. All 16 are finished before r is written, so a matrix can be inverted
  // in place.
  const T adjugate[16] = {m[5] * c5 - m[6] * c4 + m[7] * c3,     -m[1] * c5 + m[2] * c4 - m[3] * c3,
                          m[13] * s5 - m[14] * s4 + m[15] * s3,  -m[9] * s5 + m[10] * s4 - m[11] * s3,
                          -m[4] * c5 + m[6] * c2 - m[7] * c1,    m[0] * c5 - m[2] * c2 + m[3] * c1,
                          -m[12] * s5 + m[14] * s2 - m[15] * s1, m[8] * s5 - m[10] * s2 + m[11] * s1,
                          m[4] * c4 - m[5] * c2 + m[7] * c0,     -m[0] * c4 + m[1] * c2 - m[3] * c0,
                          m[12] * s4 - m[13] * s2 + m[15] * s0,  -m[8] * s4 + m[9] * s2 - m[11] * s0,
                          -m[4] * c3 + m[5] * c1 - m[6] * c0,    m[0] * c3 - m[1] * c1 + m[2] * c0,
                          -m[12] * s3 + m[13] * s1 - m[14] * s0, m[8] * s3 - m[9] * s1 + m[10] * s0};
  for (int i = 0; i < 16; ++i) r[i] = adjugate[i] / determinant;
  return true;
}

// Inverse of an affine matrix: its last column is taken as (0, 0, 0, 1). False as above.
template <class T>
bool MatrixAffineInverse(T* r, const T* m, T tolerance) {
  const T determinant = MatrixDeterminant33(m);
  if (!(std::abs(determinant) > tolerance)) return false;
  // Saved, like the nine values below, before r is written, because r may be m.
  const T x = m[12], y = m[13], z = m[14];
  const T i[9] = {(m[5] * m[10] - m[6] * m[9]) / determinant, (m[2] * m[9] - m[1] * m[10]) / determinant,
                  (m[1] * m[6] - m[2] * m[5]) / determinant,  (m[6] * m[8] - m[4] * m[10]) / determinant,
                  (m[0] * m[10] - m[2] * m[8]) / determinant, (m[2] * m[4] - m[0] * m[6]) / determinant,
                  (m[4] * m[9] - m[5] * m[8]) / determinant,  (m[1] * m[8] - m[0] * m[9]) / determinant,
                  (m[0] * m[5] - m[1] * m[4]) / determinant};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) r[4 * row + column] = i[3 * row + column];
    r[4 * row + 3] = 0;
    // The old translation goes through the inverted 3x3 part and changes sign. With a scale of 2
    // and a translation of 6 along x, the inverse has 0.5 and -3: x = 1 goes to 8, and 8 * 0.5 - 3
    // is 1 again.
    r[12 + row] = -(x * i[row] + y * i[3 + row] + z * i[6 + row]);
  }
  r[15] = 1;
  return true;
}

template <class T>
class vTMatrix44 {
 public:
  static const vTMatrix44 kIdentity;

  // A fresh matrix is the identity, unlike fresh vectors, which are null.
  constexpr vTMatrix44() : m_data{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1} {}
  // Reads 16 values, row by row, with the translation at 12 to 14; the pointer must reach that
  // far.
  explicit constexpr vTMatrix44(const T* values) {
    for (int i = 0; i < 16; ++i) m_data[i] = values[i];
  }
  constexpr vTMatrix44(T m00, T m01, T m02, T m03, T m10, T m11, T m12, T m13, T m20, T m21, T m22, T m23,
                       T m30, T m31, T m32, T m33)
      : m_data{m00, m01, m02, m03, m10, m11, m12, m13, m20, m21, m22, m23, m30, m31, m32, m33} {}

  // Gives the start of a row, so that m[3][0] is the translation along x. Neither index is
  // checked.
  constexpr T* operator[](int row) { return m_data + 4 * row; }
  constexpr const T* operator[](int row) const { return m_data + 4 * row; }
  constexpr T* GetData() { return m_data; }
  constexpr const T* GetData() const { return m_data; }

  // B·A, so that a point goes through B first: what applies last stands left. R may be A or B.
  static constexpr void MultiplyAB(vTMatrix44& r, const vTMatrix44& a, const vTMatrix44& b) {
    MatrixMultiplyAB(r.m_data, a.m_data, b.m_data);
  }
  // With a moving by 1 along x and b doubling, x = 1 becomes 2 and then 3. With the two swapped it
  // would become 4.
  static constexpr vTMatrix44 MultiplyAB(const vTMatrix44& a, const vTMatrix44& b) {
    vTMatrix44 r;
    MultiplyAB(r, a, b);
    return r;
  }

  // Each inverse of a matrix that has none: false, and every value is infinite.
  bool ComputeInverse(vTMatrix44& r) const {
    // SetInfinite answers false, so the right side runs only after a failure and the whole
    // expression still reports it. If r is this matrix, its values are lost then.
    return MatrixInverse(r.m_data, m_data, vTConstants<T>::kZeroTolerance) || r.SetInfinite();
  }
  // For affine matrices.
  bool ComputeInverseTransform(vTMatrix44& r) const {
    return MatrixAffineInverse(r.m_data, m_data, vTConstants<T>::kZeroTolerance) || r.SetInfinite();
  }
  // What normals go through when points go through this affine matrix; without translation.
  bool ComputeInverseTransposeTransform(vTMatrix44& r) const {
    // A stretch by 2 along x halves the x of normals. That keeps them perpendicular to the surface
    // but not at unit length, so they need normalizing afterwards.
    if (!ComputeInverseTransform(r)) return false;
    // Has to come before the transposition, which would carry the translation into the last
    // column.
    r.m_data[12] = r.m_data[13] = r.m_data[14] = 0;
    r.ComputeTranspose(r);
    return true;
  }
  constexpr void ComputeTranspose(vTMatrix44& r) const { MatrixTranspose(r.m_data, m_data); }
  constexpr T Determinant33() const { return MatrixDeterminant33(m_data); }

  // The tolerance is absolute and applies to each value alone, whatever its size. A NaN difference
  // fails the test, so two matrices filled by SetInfinite are unequal here, although == finds them
  // equal.
  constexpr bool IsEqual(const vTMatrix44& m, T epsilon = vTConstants<T>::kEpsilon) const {
    for (int i = 0; i < 16; ++i)
      if (const T d = m_data[i] - m.m_data[i]; !(d <= epsilon && -d <= epsilon)) return false;
    return true;
  }
  constexpr bool IsIdentity() const { return IsEqual(kIdentity); }
  friend constexpr bool operator==(const vTMatrix44&, const vTMatrix44&) = default;

 private:
  bool SetInfinite() {
    for (T& value : m_data) value = std::numeric_limits<T>::infinity();
    return false;
  }

  T m_data[16];
};
template <class T>
inline constexpr vTMatrix44<T> vTMatrix44<T>::kIdentity{};

// Without division by w.
template <class T, int N>
constexpr vTVec4<T, N> operator*(const vTVec4<T, N>& p, const vTMatrix44<T>& m) {
  vTVec4<T, N> r;
  // Keeps w, so a projected point still needs dividing by it.
  for (int j = 0; j < 4; ++j) r[j] = p.x * m[0][j] + p.y * m[1][j] + p.z * m[2][j] + p.w * m[3][j];
  return r;
}
template <class T>
constexpr vTPoint3<T> operator*(const vTPoint3<T>& p, const vTMatrix44<T>& m) {
  vTPoint3<T> r;
  // Takes w as 1 and ignores the matrix's last column, which is right for affine matrices only.
  // For a projection, convert the point to vTVec4 first.
  for (int j = 0; j < 3; ++j) r[j] = p.x * m[0][j] + p.y * m[1][j] + p.z * m[2][j] + m[3][j];
  return r;
}
template <class T>
constexpr vTVec3<T> operator*(const vTVec3<T>& v, const vTMatrix44<T>& m) {
  vTVec3<T> r;
  // Row 3 is left out, as a direction has no place to move. Under uneven scaling normals need the
  // matrix from ComputeInverseTransposeTransform instead.
  for (int j = 0; j < 3; ++j) r[j] = v.x * m[0][j] + v.y * m[1][j] + v.z * m[2][j];
  return r;
}

// Box along the axes, by its centre and half of its sizes. A fresh one is empty.
class QOR_EXPORT vBoxVolume {
 public:
  vBoxVolume() = default;
  vBoxVolume(const vTPoint3<float>& center, const vTVec3<float>& halfSize)
      : m_center(center), m_halfSize(halfSize) {}
  vBoxVolume(const vBoxVolume&) = default;
  vBoxVolume& operator=(const vBoxVolume&) = default;
  // The only virtual function. Its definition in VKLMath.cpp gives the virtual table one home.
  virtual ~vBoxVolume();

  const vTPoint3<float>& GetCenter() const { return m_center; }
  const vTVec3<float>& GetHalfSize() const { return m_halfSize; }
  // Stores the values as they are; half sizes should not be negative, as nothing corrects them.
  void Set(const vTPoint3<float>& center, const vTVec3<float>& halfSize) {
    m_center = center;
    m_halfSize = halfSize;
  }

  // A point is empty too: boxes of points and markers are grown by their makers.
  bool IsEmpty() const {
    constexpr float epsilon = vTConstants<float>::kEpsilon;
    // All three must be tiny: a flat box with half sizes (1, 1, 0) isn't empty and still counts in
    // Add.
    return m_halfSize.x <= epsilon && m_halfSize.y <= epsilon && m_halfSize.z <= epsilon;
  }
  // Grows to hold the other box; an empty one adds nothing.
  void Add(const vBoxVolume& other);
  // The box around the transformed corners.
  void Transform(const vTMatrix44<double>& matrix);

 private:
  // Expects low not to exceed high on any axis.
  void SetLimits(const vTPoint3<double>& low, const vTPoint3<double>& high);

  vTPoint3<float> m_center;
  vTVec3<float> m_halfSize;
};

}  // namespace VKL
