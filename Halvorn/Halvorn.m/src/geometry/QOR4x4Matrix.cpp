/*
 * Builds, combines, inverts and streams 3D transformations held as 4 x 4 doubles. New elements go
 * through ElementsChanged, which works out the determinant at once but only marks the scale as
 * Pending. UniformScale settles a pending scale from the rows and the determinant, so the
 * determinant has to be current by then; ComputeScaling turns to eigenvalues when no uniform scale
 * is found. Both store their result from const methods, which is why the scale is accessed
 * atomically there. The translation enters neither value.
 */
#include "geometry/QOR4x4Matrix.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Math/QORMath3x3Matrix.h"
#include "Math/QORMathTransformation.h"
#include "Math/QORTolerance.h"
#include "base/QORVizAllocator.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR4x4Matrix, QORBaseUnknown);

namespace {

// From this version on, elements that are 0, 1 or -1 take two bits.
constexpr int CompactVersion = 210021610;

// The output must not share storage with a factor, because elements of both are still read after
// the first result is written.
void Multiply(const double (&a)[4][4], const double (&b)[4][4], double (&out)[4][4]) {
  for (int r = 0; r < 4; ++r) {
    for (int c = 0; c < 4; ++c) {
      out[r][c] = a[r][0] * b[0][c] + a[r][1] * b[1][c] + a[r][2] * b[2][c] + a[r][3] * b[3][c];
    }
  }
}

// Expands the upper left 3 x 3 block down its first column; the fourth column and the translation
// don't enter.
double ComputeDeterminant(const double (&m)[4][4]) {
  return m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
         m[1][0] * (m[0][1] * m[2][2] - m[0][2] * m[2][1]) +
         m[2][0] * (m[0][1] * m[1][2] - m[0][2] * m[1][1]);
}

}  // namespace

// The scale is copied as it stands, Pending included. It is loaded atomically because another
// thread may be settling it in the source at that moment.
QOR4x4Matrix::QOR4x4Matrix(const QOR4x4Matrix& other)
    : QORBaseUnknown(other),
      _determinant(other._determinant),
      _scale(other.Scale().load(std::memory_order_relaxed)) {
  std::memcpy(_m, other._m, sizeof(_m));
}

QOR4x4Matrix::QOR4x4Matrix(const QORMathAxis& axis) {
  SetRows(axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection(),
          QORMathVector(axis.GetOrigin()));
}

QOR4x4Matrix::QOR4x4Matrix(const QORMathVector& u, const QORMathVector& v, const QORMathVector& w,
                           const QORMathVector& t) {
  SetRows(u, v, w, t);
}

QOR4x4Matrix::QOR4x4Matrix(const QORMathVectorf& u, const QORMathVectorf& v, const QORMathVectorf& w,
                           const QORMathVectorf& t) {
  SetRows(u, v, w, t);
}

QOR4x4Matrix::QOR4x4Matrix(const float* const* rows, const QORMathVectorf& t) {
  SetRows(QORMathVector(rows[0]), QORMathVector(rows[1]), QORMathVector(rows[2]), t);
}

QOR4x4Matrix::QOR4x4Matrix(const QORMathVectorf& translation) : QOR4x4Matrix() {
  SetTranslation(translation);
}

QOR4x4Matrix::QOR4x4Matrix(const QORMathVectorf& rotation, const QORMathPointf& centre) : QOR4x4Matrix() {
  const float angle = rotation.Norm();
  // A vector of almost no length gives no usable axis, so the matrix then stays the identity.
  if (angle > QORGetDefaultTolerance().GetEpsilon()) SetRotation(QORMathDirectionf(rotation), centre, angle);
}

QOR4x4Matrix::QOR4x4Matrix(const QORMathVectorf& translation, const QORMathVectorf& rotation,
                           const QORMathPointf& centre)
    : QOR4x4Matrix(rotation, centre) {
  *this *= QOR4x4Matrix(translation);
}

// Being noexcept, it may report failure by returning null; a new expression then yields null and
// runs no constructor. Memory from here has to go back through the delete below.
void* QOR4x4Matrix::operator new(size_t size) noexcept {
  return QORVizAllocator::PermanentAllocate(size);
}
void QOR4x4Matrix::operator delete(void* matrix) noexcept {
  QORVizAllocator::PermanentDeallocate(matrix);
}

QOR4x4Matrix& QOR4x4Matrix::operator=(const QOR4x4Matrix& other) {
  if (this == &other) return *this;
  std::memcpy(_m, other._m, sizeof(_m));
  _determinant = other._determinant;
  _scale = other.Scale().load(std::memory_order_relaxed);
  return *this;
}

void QOR4x4Matrix::ElementsChanged() {
  _determinant = ComputeDeterminant(_m);
  _scale = Pending;
}

void QOR4x4Matrix::SetRows(const QORMathVector& u, const QORMathVector& v, const QORMathVector& w,
                           const QORMathVector& t) {
  const QORMathVector* const rows[4] = {&u, &v, &w, &t};
  // The last column becomes 0, 0, 0, 1, whatever it held before.
  for (int r = 0; r < 4; ++r) {
    _m[r][0] = rows[r]->x, _m[r][1] = rows[r]->y, _m[r][2] = rows[r]->z, _m[r][3] = r == 3;
  }
  ElementsChanged();
}

// Turns by the angle about the axis, clockwise when one looks against it: (1, 0, 0) about Z goes to
// (cos a, -sin a, 0).
void QOR4x4Matrix::SetRotation(const QORMathDirectionf& axis, const QORMathPointf& centre, double angle) {
  const QORMathDirection d(axis);
  const QORMathVector origin{QORMathPoint(centre)};
  const double length = std::sqrt(d.x * d.x + d.y * d.y);
  // The rows of this frame are three unit axes at right angles with the rotation axis as the
  // third, placed at the centre. It starts with the world axes, which already serve when the
  // rotation axis runs along z.
  QOR4x4Matrix frame(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), origin);
  if (length < QORGetDefaultTolerance().GetEpsilon()) {
    // Here length is too small to divide by. Turning about -z is the same as turning about z by
    // the opposite angle.
    if (!(d.z > 0)) angle = -angle;
  } else {
    // The first row is level and at right angles to d, the second is the cross product of d and
    // the first. For d = (1, 0, 0) the rows are (0, 1, 0), (0, 0, 1) and (1, 0, 0).
    frame.SetRows(QORMathVector(-d.y / length, d.x / length, 0),
                  QORMathVector(-d.x * d.z / length, -d.y * d.z / length, length), d, origin);
  }
  const double c = std::cos(angle), s = std::sin(angle);
  // Goes into the frame, turns about its z there and comes back, in this order since the left
  // factor acts first. A quarter turn about z through the centre (1, 0, 0) takes (2, 0, 0) to (1,
  // 0, 0) in the frame, then to (0, -1, 0), and back to (1, -1, 0).
  frame.GetInvertedMatrix(*this);
  *this *=
      QOR4x4Matrix(QORMathVector(c, -s, 0), QORMathVector(s, c, 0), QORMathVector(0, 0, 1), QORMathVector());
  *this *= frame;
}

QOR4x4Matrix QOR4x4Matrix::operator*(const QOR4x4Matrix& b) const {
  // Needs no identity to start from: Multiply writes all 16 elements, and ElementsChanged sets the
  // determinant and the scale.
  QOR4x4Matrix product{Uninitialized()};
  Multiply(_m, b._m, product._m);
  product.ElementsChanged();
  return product;
}

QOR4x4Matrix& QOR4x4Matrix::operator*=(const QOR4x4Matrix& b) {
  // Worked out aside, as this matrix is still being read, and b may be the same object.
  double product[4][4];
  Multiply(_m, b._m, product);
  std::copy_n(&product[0][0], 16, Flat());
  ElementsChanged();
  return *this;
}

void QOR4x4Matrix::multiply(const QOR4x4Matrix& a, const QOR4x4Matrix& b) {
  double product[4][4];
  Multiply(a._m, b._m, product);
  // Everything needed from a and b is read before the elements are overwritten, so this matrix may
  // be one of them. If either scale comes back as NotUniform, the product is marked so too, and
  // GetScaling later finds the value from its elements.
  const double determinant = a._determinant * b._determinant;
  const double scaleA = a.UniformScale(), scaleB = b.UniformScale();
  std::memcpy(_m, product, sizeof(_m));
  _determinant = determinant;
  _scale = scaleA >= 0 && scaleB >= 0 ? scaleA * scaleB : NotUniform;
}

void QOR4x4Matrix::GetInvertedMatrix(QOR4x4Matrix& inverse) const {
  // The determinant that the axes would have at right angles.
  const double box = QORMathVector(_m[0]).Norm() * QORMathVector(_m[1]).Norm() * QORMathVector(_m[2]).Norm();
  // For axes at right angles the determinant is as large as box, and it falls towards 0 as they
  // flatten into a plane. A uniform scale of 1e-6 has 1e-18 for both and is inverted. NaN fails
  // the comparison and returns as well.
  if (!std::isnormal(_determinant) ||
      !(std::fabs(_determinant) > QORGetDefaultTolerance().GetDeterminant() * box))
    return;
  const double k = 1 / _determinant;
  const auto& m = _m;
  const QORMathVector u((m[1][1] * m[2][2] - m[1][2] * m[2][1]) * k,
                        (m[0][2] * m[2][1] - m[0][1] * m[2][2]) * k,
                        (m[0][1] * m[1][2] - m[0][2] * m[1][1]) * k);
  const QORMathVector v((m[1][2] * m[2][0] - m[1][0] * m[2][2]) * k,
                        (m[0][0] * m[2][2] - m[0][2] * m[2][0]) * k,
                        (m[0][2] * m[1][0] - m[0][0] * m[1][2]) * k);
  const QORMathVector w((m[1][0] * m[2][1] - m[1][1] * m[2][0]) * k,
                        (m[0][1] * m[2][0] - m[0][0] * m[2][1]) * k,
                        (m[0][0] * m[1][1] - m[0][1] * m[1][0]) * k);
  // Takes the old translation backwards through the inverted axes. With scale 2 and translation
  // (4, 0, 0) this is (-2, 0, 0): the point 1 goes to 6, and 6 * 0.5 - 2 is 1 again. As u, v, w
  // and t are locals, the output may be this matrix.
  const QORMathVector t(-(m[3][0] * u.x + m[3][1] * v.x + m[3][2] * w.x),
                        -(m[3][0] * u.y + m[3][1] * v.y + m[3][2] * w.y),
                        -(m[3][0] * u.z + m[3][1] * v.z + m[3][2] * w.z));
  inverse.SetRows(u, v, w, t);
  // Has to follow SetRows, which stores a determinant computed from the rounded rows; the
  // reciprocal replaces that one.
  inverse._determinant = k;
}

void QOR4x4Matrix::multiply(QORMathDirection& d) const {
  d = *this * d;
  if (UniformScale() != 1) d.Normalize();
}

void QOR4x4Matrix::multiply(QORMathDirectionf& d) const {
  const QORMathVectorf v = *this * static_cast<const QORMathVectorf&>(d);
  d.x = v.x, d.y = v.y, d.z = v.z;
  if (UniformScale() != 1) d.Normalize();
}

void QOR4x4Matrix::GetMatrix(double out[16]) const {
  std::copy_n(Flat(), 16, out);
}

void QOR4x4Matrix::GetMatrixInFloat(float out[16]) const {
  std::transform(Flat(), Flat() + 16, out, [](double element) { return static_cast<float>(element); });
}

void QOR4x4Matrix::SetElements(const float* elements) {
  std::copy_n(elements, 16, Flat());
  ElementsChanged();
}

void QOR4x4Matrix::SetElements(const double* elements) {
  std::copy_n(elements, 16, Flat());
  ElementsChanged();
}

double QOR4x4Matrix::GetElement(int row, int column) const {
  return row >= 0 && row < 4 && column >= 0 && column < 4 ? _m[row][column] : 0;
}

// To change several elements, pass 0 for recompute until the last one; the determinant is out of
// step with the elements in between. An index out of range changes nothing.
void QOR4x4Matrix::SetElement(int row, int column, double value, int recompute) {
  if (row < 0 || row > 3 || column < 0 || column > 3) return;
  if (!recompute) UniformScale();  // the scale stays that of the elements until now
  _m[row][column] = value;
  if (recompute) ElementsChanged();
}

void QOR4x4Matrix::GetComponents(QORMathVector& u, QORMathVector& v, QORMathVector& w,
                                 QORMathPoint& t) const {
  u = QORMathVector(_m[0]), v = QORMathVector(_m[1]), w = QORMathVector(_m[2]), t = QORMathPoint(_m[3]);
}

void QOR4x4Matrix::GetComponents(QORMathVectorf& u, QORMathVectorf& v, QORMathVectorf& w,
                                 QORMathPointf& t) const {
  u = QORMathVectorf(_m[0]), v = QORMathVectorf(_m[1]), w = QORMathVectorf(_m[2]), t = QORMathPointf(_m[3]);
}

void QOR4x4Matrix::GetComponents(QORMathDirectionf& u, QORMathDirectionf& v, QORMathDirectionf& w,
                                 QORMathPointf& t) const {
  // The casts choose the overload for vectors. Without them the call would pick this method again
  // and never end.
  GetComponents(static_cast<QORMathVectorf&>(u), static_cast<QORMathVectorf&>(v),
                static_cast<QORMathVectorf&>(w), t);
}

void QOR4x4Matrix::SetComponents(const QORMathVector& u, const QORMathVector& v, const QORMathVector& w,
                                 const QORMathPoint& t) {
  SetRows(u, v, w, QORMathVector(t));
}

void QOR4x4Matrix::SetComponents(const QORMathVectorf& u, const QORMathVectorf& v, const QORMathVectorf& w,
                                 const QORMathPoint& t) {
  SetRows(u, v, w, QORMathVector(t));
}

void QOR4x4Matrix::SetComponents(const QORMathVectorf& u, const QORMathVectorf& v, const QORMathVectorf& w,
                                 const QORMathPointf& t) {
  SetRows(u, v, w, QORMathVector(QORMathPoint(t)));
}

void QOR4x4Matrix::SetTranslation(const QORMathVector& t, float) {
  _m[3][0] = t.x, _m[3][1] = t.y, _m[3][2] = t.z;
}

// Measures the first three elements of the row: (0, 3, 4) gives 5. Row 3 is accepted too and gives
// the length of the translation.
double QOR4x4Matrix::GetScaleAlongAxis(int row) const {
  return row >= 0 && row < 4 ? QORMathVector(_m[row]).Norm() : 0;
}

// The common scale of the three axes, or NotUniform.
double QOR4x4Matrix::UniformScale() const {
  double scale = Scale().load(std::memory_order_relaxed);
  if (scale != Pending) return scale;
  const double s0 = QORMathVector(_m[0]).SquareNorm(), s1 = QORMathVector(_m[1]).SquareNorm(),
               s2 = QORMathVector(_m[2]).SquareNorm();
  constexpr double unit = 1e-6f;  // what single precision makes of it
  scale = NotUniform;
  const double d = _determinant, cube = s0 * s0 * s0;
  // For equal axes at right angles the squared determinant is the cube of the squared length: with
  // length 2, s0 is 4, and 8 * 8 = 64 = 4 * 4 * 4. The unit axes (1, 0, 0), (0.6, 0.8, 0) and (0,
  // 0, 1) have determinant 0.8, and 0.64 against 1 is refused.
  const bool isRightAngled = std::fabs(d * d - cube) <= 1e-6 * cube;  // axes of one length may still lean
  if (std::fabs(s0 - s1) < 1e-9 && std::fabs(s0 - s2) < 1e-9 && isRightAngled) {
    // Mirrors count as rigid as well. The scale is set to exactly 1 because the multiply methods
    // for directions compare it with 1 to skip normalising.
    const bool isRigid = (d >= 0.999999 && d <= 1 + unit) || (d >= -1.000001 && d <= unit - 1);
    scale = isRigid ? 1 : std::pow(std::fabs(d), 0.3333333333333333);
  }
  Scale().store(scale, std::memory_order_relaxed);
  return scale;
}

// An uneven matrix enlarges by the root of the largest eigenvalue of M * M transposed, however it turns.
double QOR4x4Matrix::ComputeScaling() const {
  double scale = UniformScale();
  if (scale >= 0) return scale;
  const QORMathVector u(_m[0]), v(_m[1]), w(_m[2]);
  // The dot products of the rows form M * M transposed. Scaling the axes by 2, 3 and 1 gives 4, 9
  // and 1 on the diagonal, and the root of 9 is the answer 3.
  const QORMath3x3Matrix squares(QORMathVector(u * u, u * v, u * w), QORMathVector(v * u, v * v, v * w),
                                 QORMathVector(w * u, w * v, w * w));
  int count = 0;
  double values[3];
  QORMathVector vectors[3];
  squares.EigenVectors(count, values, vectors);
  // Relies on EigenVectors putting the largest value first. The absolute value keeps a result that
  // rounding made negative from becoming NaN, and 1 is the answer when no eigenvalue is found.
  scale = count ? std::sqrt(std::fabs(values[0])) : 1;
  Scale().store(scale, std::memory_order_relaxed);
  return scale;
}

// Exact, element by element: NaN differs even from itself, and the stored determinant and scale
// aren't looked at.
unsigned char QOR4x4Matrix::IsEqualTo(const QOR4x4Matrix& other) const {
  return std::equal(Flat(), Flat() + 16, other.Flat());
}

void QOR4x4Matrix::ComputeInverseTransposeThirdColumnNormalized(float out[4]) const {
  const auto& m = _m;
  // Cofactors of the third column, over all four rows: the third row of the inverse but for the determinant.
  const auto minor = [&m](int a, int b, int c) {
    return m[a][0] * (m[b][1] * m[c][3] - m[b][3] * m[c][1]) -
           m[a][1] * (m[b][0] * m[c][3] - m[b][3] * m[c][0]) +
           m[a][3] * (m[b][0] * m[c][1] - m[b][1] * m[c][0]);
  };
  const double cofactors[4] = {minor(1, 2, 3), -minor(0, 2, 3), minor(0, 1, 3), -minor(0, 1, 2)};
  double determinant = 0;
  for (int r = 0; r < 4; ++r) determinant += m[r][2] * cofactors[r];
  const double length = std::hypot(cofactors[0], cofactors[1], cofactors[2]);
  const bool exists = determinant != 0 && length != 0;
  // Dividing by the determinant and then by the length leaves only the sign of the determinant. A
  // mirror in z has cofactors (0, 0, 1, 0) and determinant -1, so k is -1 and the result (0, 0,
  // -1, 0). The fourth value is scaled along but isn't part of the length.
  const double k = exists ? std::copysign(1 / length, determinant) : 0;
  for (int i = 0; i < 4; ++i) out[i] = exists ? static_cast<float>(cofactors[i] * k) : i == 3;
}

void QOR4x4Matrix::Stream(QORStreamer& streamer, int) {
  // Older versions hold 16 floats, so the elements lose their double precision there.
  if (streamer.GetCurrentVersion() < CompactVersion) {
    float elements[16];
    GetMatrixInFloat(elements);
    streamer.WriteFloat(elements, 16);
    return;
  }
  uint32_t codes = 0;
  double others[16];
  int count = 0;
  for (int i = 0; i < 16; ++i) {
    const double element = Flat()[i];
    // Code 0 stands for an element written out as a double after the codes. A translation by (5,
    // 0, 0) needs one such double, for element 12, and the identity none. A -0 is coded as 0 and
    // loses its sign.
    const uint32_t code = element == 0 ? 1 : element == 1 ? 2 : element == -1 ? 3 : 0;
    codes |= code << 2 * i;
    if (!code) others[count++] = element;
  }
  streamer.WriteUInt(codes);
  streamer.WriteUChar(static_cast<unsigned char>(count));
  for (int i = 0; i < count; ++i) streamer.WriteDouble(others[i]);
}

void QOR4x4Matrix::UnStream(QORStreamer& streamer) {
  if (streamer.GetCurrentVersion() < CompactVersion) {
    float elements[16];
    streamer.ReadFloat(elements, 16);
    SetElements(elements);
    return;
  }
  unsigned codes = 0;
  unsigned char count = 0;
  streamer.ReadUInt(codes);
  streamer.ReadUChar(count);
  // A larger count would make ReadDouble write past the end of the array. The stream is marked,
  // and no doubles are read.
  if (count > 16) {
    streamer.SetCorrupted();
    count = 0;
  }
  // Zeros stand in when the codes ask for more doubles than the count announced.
  double others[16] = {};
  streamer.ReadDouble(others, count);
  constexpr double values[4] = {0, 0, 1, -1};
  const double* next = others;
  for (int i = 0; i < 16; ++i) {
    // Element i has bits 2 * i and 2 * i + 1, as in Stream. Code 0 takes the next double in order,
    // so the first entry of values is never used.
    const unsigned code = codes >> 2 * i & 3;
    Flat()[i] = code ? values[code] : next < others + 16 ? *next++ : 0;
  }
  ElementsChanged();
}
