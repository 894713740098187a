/*
 * Builds, combines and inverts transformations row by row. SetRow leaves the fourth column alone,
 * while SetElements, ComputeTranspose and MultiplyAB write it as well. Affine inverses go through
 * Invert and products through MultiplyAB; both finish their result before they assign it, so an
 * output may also be an input.
 */
#include "composites/QORSGTransformMatrix44.h"

#include <algorithm>
#include <cmath>

#include "System/QORCheck.h"

namespace QORSG {

namespace {

// The literal is in single precision, so this is the float nearest to 1e-13, widened.
constexpr double Tolerance = 1e-13f;
constexpr float LooseTolerance = 1e-6f;

bool IsZero(const QORSGDVector& v) {
  return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}) <= Tolerance;
}

bool IsUnit(const QORSGDVector& v) {
  // Comparing the square saves the root; the length itself may then be off by about half the
  // tolerance.
  return std::abs(1 - v.SquareNorm()) <= Tolerance;
}

QORSGDVector Normalized(const QORSGDVector& v) {
  // A unit vector comes back bit for bit, without new rounding. Callers must rule out a zero
  // vector, which would be divided by 0.
  return IsUnit(v) ? v : v / v.Norm();
}

}  // namespace

QORSGTransformMatrix44::QORSGTransformMatrix44(const Vec3& right, const Vec3& up, const Vec3& direction,
                                               const Vec3& position)
    : QORSGTransformMatrix44() {
  SetRow(0, right);
  SetRow(1, up);
  SetRow(2, direction);
  SetRow(3, position);
}

QORSGTransformMatrix44& QORSGTransformMatrix44::Create(const QORSGDVector& right, const QORSGDVector& up,
                                                       const QORSGDVector& direction,
                                                       const QORSGDPoint& position) {
  return *this = QORSGTransformMatrix44(right, up, direction, QORSGDVector(position));
}

QORSGTransformMatrix44& QORSGTransformMatrix44::CreateScale(const Vec3& scale) {
  return *this = QORSGTransformMatrix44({scale.x, 0, 0}, {0, scale.y, 0}, {0, 0, scale.z}, {});
}

QORSGTransformMatrix44& QORSGTransformMatrix44::CreateTranslation(const Vec3& translation) {
  *this = kIdentity;
  // A translation within the tolerance is dropped, so the result is exactly the identity.
  return IsZero(translation) ? *this : SetTranslation(translation);
}

QORSGTransformMatrix44& QORSGTransformMatrix44::CreateRotation(const Vec3& axis, double angle) {
  if (!QORCheckTrue(IsUnit(axis))) return *this;
  *this = kIdentity;
  if (std::abs(angle) <= Tolerance) return *this;
  const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
  const auto [x, y, z] = axis;
  // A quarter turn about z has c = 0, s = 1 and t = 1: row 0 becomes (0, 1, 0) and row 1 (-1, 0,
  // 0), so x turns to y and y to -x.
  SetRow(0, {c + x * x * t, x * y * t + z * s, x * z * t - y * s});
  SetRow(1, {x * y * t - z * s, c + y * y * t, y * z * t + x * s});
  SetRow(2, {x * z * t + y * s, y * z * t - x * s, c + z * z * t});
  return *this;
}

QORSGTransformMatrix44& QORSGTransformMatrix44::CreateUncenteredRotation(const Vec3& axis, double angle,
                                                                         const Vec3& centre) {
  // CreateRotation checks the axis too but doesn't tell its caller, so without this check a
  // refused axis would still get a new translation below.
  if (!QORCheckTrue(IsUnit(axis))) return *this;
  CreateRotation(axis, angle);
  if (IsZero(centre)) return *this;
  QORSGDVector moved;
  Multiply(moved, centre);
  // Chosen so that the centre maps to itself. For a quarter turn about z and the centre (1, 0, 0),
  // moved is (0, 1, 0) and the translation (1, -1, 0); their sum is the centre again.
  return SetTranslation(centre - moved);
}

QORSGTransformMatrix44& QORSGTransformMatrix44::SetElements(const double* elements) {
  // Elements 12 to 14 are the position. The fourth column is taken as given, though Invert and the
  // products with points and vectors take it to be 0, 0, 0, 1.
  for (int i = 0; i < 16; ++i) _m[i / 4][i % 4] = elements[i];
  return *this;
}

QORSGTransformMatrix44& QORSGTransformMatrix44::SetElements(const float* elements) {
  for (int i = 0; i < 16; ++i) _m[i / 4][i % 4] = elements[i];
  return *this;
}

QORSGTransformMatrix44& QORSGTransformMatrix44::SetPosition(const QORSGDPoint& position) {
  return SetTranslation(QORSGDVector(position));
}

QORSGTransformMatrix44& QORSGTransformMatrix44::SetTranslation(const QORSGDVector& translation) {
  SetRow(3, translation);
  return *this;
}

QORSGTransformMatrix44& QORSGTransformMatrix44::Translate(const QORSGDVector& translation) {
  // Added after the axes have acted, so their rotation and scale don't change the step.
  return SetTranslation(GetTranslation() + translation);
}

// The length is taken in single precision, with the fourth element.
QORSGDVector QORSGTransformMatrix44::UnitAxis(int row) const {
  float square = 0;
  for (const double element : _m[row]) square += static_cast<float>(element) * static_cast<float>(element);
  if (std::abs(1 - square) <= LooseTolerance) return Axis(row);
  // An axis of length 1e-25 ends here too, because its square underflows to 0 in single precision.
  if (!QORCheckTrue(square > 0)) return Axis(row);
  return Axis(row) * double{1 / std::sqrt(square)};
}

void QORSGTransformMatrix44::ComputeAxis(QORSGDVector& right, QORSGDVector& up,
                                         QORSGDVector& direction) const {
  right = Axis(0), up = Axis(1), direction = Axis(2);
}

void QORSGTransformMatrix44::ComputeUnitAxis(QORSGDVector& right, QORSGDVector& up,
                                             QORSGDVector& direction) const {
  right = UnitAxis(0), up = UnitAxis(1), direction = UnitAxis(2);
}

void QORSGTransformMatrix44::GetComponents(QORSGDVector& right, QORSGDVector& up, QORSGDVector& direction,
                                           QORSGDPoint& position) const {
  ComputeAxis(right, up, direction);
  position = GetPosition();
}

QORSGTransformMatrix44& QORSGTransformMatrix44::SetDirection(const QORSGDVector& direction,
                                                             const QORSGDVector& up) {
  QORSGDVector right = up ^ direction;
  // When up is parallel to the direction, their product vanishes, and up with its components
  // cycled stands in: (0, 1, 0) becomes (1, 0, 0).
  if (right.SquareNorm() < Tolerance) right = QORSGDVector(up.y, up.z, up.x) ^ direction;
  // Still zero if either input is zero, or if both lie along (1, 1, 1), which cycling doesn't
  // change.
  if (!QORCheckTrue(right.SquareNorm() > 0)) return *this;
  right = Normalized(right);
  // The product of direction and right is as long as the direction, which may have any length, so
  // it is normalized as well.
  return Create(right, Normalized(direction ^ right), Normalized(direction), GetPosition());
}

void QORSGTransformMatrix44::ComputeScale(Vec3& scale) const {
  // Lengths carry no sign, so a mirrored axis looks like a plain one here.
  scale = {Axis(0).Norm(), Axis(1).Norm(), Axis(2).Norm()};
}

void QORSGTransformMatrix44::ComputeScale(double& scale) const {
  Vec3 scales;
  ComputeScale(scales);
  // With axes at right angles, no vector grows by more than this factor.
  scale = std::max({scales.x, scales.y, scales.z});
}

QORSGTransformMatrix44& QORSGTransformMatrix44::Scale(const Vec3& scale) {
  // Scales along the matrix's own axes, before its rotation acts; the position stays.
  for (int row = 0; row < 3; ++row) SetRow(row, Axis(row) * scale[row]);
  return *this;
}

QORSGTransformMatrix44& QORSGTransformMatrix44::SetScale(const Vec3& scale) {
  Vec3 lengths;
  ComputeScale(lengths);
  if (!QORCheckTrue(lengths.x > 0 && lengths.y > 0 && lengths.z > 0)) return *this;
  // An axis of length 2 that should get 6 is multiplied by 3. A negative scale turns the axis
  // round.
  return Scale({scale.x / lengths.x, scale.y / lengths.y, scale.z / lengths.z});
}

void QORSGTransformMatrix44::ComputeTranspose(QORSGTransformMatrix44& out) const {
  // The copy lets the output be this matrix, as in ComputeInverseTranspose; otherwise elements
  // would be overwritten before they are read.
  const QORSGTransformMatrix44 in = *this;
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) out._m[i][j] = in._m[j][i];
  }
}

void QORSGTransformMatrix44::ComputeInverse4x4(QORSGTransformMatrix44& out) const {
  // Determinants of 2x2 blocks: of rows 0 and 1, and of rows 2 and 3.
  const auto& m = _m;
  const auto minor = [&](int row, int i, int j) {
    return m[row][i] * m[row + 1][j] - m[row][j] * m[row + 1][i];
  };
  const double a[6] = {minor(0, 0, 1), minor(0, 0, 2), minor(0, 0, 3),
                       minor(0, 1, 2), minor(0, 1, 3), minor(0, 2, 3)};
  const double b[6] = {minor(2, 0, 1), minor(2, 0, 2), minor(2, 0, 3),
                       minor(2, 1, 2), minor(2, 1, 3), minor(2, 2, 3)};
  // The determinant, expanded by pairs of rows: a[k] goes with b[5 - k], because their columns
  // complement each other, such as 0 and 1 with 2 and 3.
  const double f = 1 / (a[0] * b[5] - a[1] * b[4] + a[2] * b[3] + a[3] * b[2] - a[4] * b[1] + a[5] * b[0]);
  // Collected here first, since m refers to this matrix and the output may be the same one. For
  // twice the identity in all four rows, b[5] is 4 and f is 1/16, so the first element is 2 * 4 /
  // 16 = 0.5.
  const double inverse[16] = {
      (m[1][1] * b[5] - m[1][2] * b[4] + m[1][3] * b[3]) * f,
      (m[0][2] * b[4] - m[0][1] * b[5] - m[0][3] * b[3]) * f,
      (m[3][1] * a[5] - m[3][2] * a[4] + m[3][3] * a[3]) * f,
      (m[2][2] * a[4] - m[2][1] * a[5] - m[2][3] * a[3]) * f,
      (m[1][2] * b[2] - m[1][0] * b[5] - m[1][3] * b[1]) * f,
      (m[0][0] * b[5] - m[0][2] * b[2] + m[0][3] * b[1]) * f,
      (m[3][2] * a[2] - m[3][0] * a[5] - m[3][3] * a[1]) * f,
      (m[2][0] * a[5] - m[2][2] * a[2] + m[2][3] * a[1]) * f,
      (m[1][0] * b[4] - m[1][1] * b[2] + m[1][3] * b[0]) * f,
      (m[0][1] * b[2] - m[0][0] * b[4] - m[0][3] * b[0]) * f,
      (m[3][0] * a[4] - m[3][1] * a[2] + m[3][3] * a[0]) * f,
      (m[2][1] * a[2] - m[2][0] * a[4] - m[2][3] * a[0]) * f,
      (m[1][1] * b[1] - m[1][0] * b[3] - m[1][2] * b[0]) * f,
      (m[0][0] * b[3] - m[0][1] * b[1] + m[0][2] * b[0]) * f,
      (m[3][1] * a[1] - m[3][0] * a[3] - m[3][2] * a[0]) * f,
      (m[2][0] * a[3] - m[2][1] * a[1] + m[2][2] * a[0]) * f,
  };
  out.SetElements(inverse);
}

void QORSGTransformMatrix44::ComputeInverseTranspose(QORSGTransformMatrix44& out) const {
  ComputeInverse4x4(out);
  out.ComputeTranspose(out);
}

double QORSGTransformMatrix44::Determinant33() const {
  // The signed volume spanned by the axes: 24 for a scale of (2, 3, 4), and negative when an odd
  // number of axes is mirrored.
  return Axis(0) * (Axis(1) ^ Axis(2));
}

bool QORSGTransformMatrix44::Invert(QORSGTransformMatrix44& out) const {
  const double determinant = Determinant33();
  // The limit is absolute, so small scales count as flat: a uniform 1e-4 gives 1e-12 and passes,
  // 1e-5 gives 1e-15 and is refused.
  if (!QORCheckTrue(std::abs(determinant) > Tolerance)) return false;
  // The columns of the inverse are cross products of the rows.
  const QORSGDVector x = (Axis(1) ^ Axis(2)) / determinant, y = (Axis(2) ^ Axis(0)) / determinant,
                     z = (Axis(0) ^ Axis(1)) / determinant, t = -GetTranslation();
  // The new position is the negated old one taken through the inverse axes. With a scale of 2 and
  // the position (6, 0, 0), x is (0.5, 0, 0) and the new position (-3, 0, 0): 1 goes to 8 and back
  // to 1.
  out = QORSGTransformMatrix44({x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}, {t * x, t * y, t * z});
  return true;
}

void QORSGTransformMatrix44::ComputeInverseTransform(QORSGTransformMatrix44& out) const {
  Invert(out);
}

QORSGTransformMatrix44& QORSGTransformMatrix44::InverseTransform() {
  Invert(*this);
  return *this;
}

bool QORSGTransformMatrix44::Equal(const QORSGTransformMatrix44& other) const {
  for (int i = 0; i < 16; ++i) {
    // Written as a negation so that NaN, which fails each comparison, makes the matrices unequal.
    if (!(std::abs(_m[i / 4][i % 4] - other._m[i / 4][i % 4]) <= Tolerance)) return false;
  }
  return true;
}

bool QORSGTransformMatrix44::HasTranslation() const {
  // Far looser than Equal: a translation of 1e-8 counts as none here, yet IsIdentity is false for
  // it.
  return std::any_of(_m[3], _m[3] + 3,
                     [](double element) { return std::abs(static_cast<float>(element)) >= LooseTolerance; });
}

bool QORSGTransformMatrix44::HasRotation() const {
  for (int i = 0; i < 3; ++i) {
    // Half a turn about z leaves only the diagonal -1, -1, 1, which the test of the other elements
    // would miss. Mirroring one axis counts as a rotation too; mirroring all three does not.
    if (std::signbit(_m[i][i]) != std::signbit(_m[0][0])) return true;
    for (int j = 0; j < 3; ++j) {
      if (i != j && std::abs(static_cast<float>(_m[i][j])) >= LooseTolerance) return true;
    }
  }
  return false;
}

void QORSGTransformMatrix44::GetMatrix(double out[16]) const {
  for (int i = 0; i < 16; ++i) out[i] = _m[i / 4][i % 4];
}

void QORSGTransformMatrix44::GetMatrixInFloat(float out[16]) const {
  // Large positions lose digits: 16777217 becomes 16777216.
  for (int i = 0; i < 16; ++i) out[i] = static_cast<float>(_m[i / 4][i % 4]);
}

void QORSGTransformMatrix44::Multiply(Vec4& out, const Vec4& in) const {
  // The copy allows the same vector as input and output.
  const Vec4 v = in;
  for (int j = 0; j < 4; ++j) out[j] = v.x * _m[0][j] + v.y * _m[1][j] + v.z * _m[2][j] + v.w * _m[3][j];
}

void QORSGTransformMatrix44::Multiply(QORSGDVector& out, const QORSGDVector& in) const {
  // A vector takes no translation, as if its fourth component were 0; for a point it counts as 1.
  out = in.x * Axis(0) + in.y * Axis(1) + in.z * Axis(2);
}

void QORSGTransformMatrix44::Multiply(QORSGDPoint& out, const QORSGDPoint& in) const {
  out = GetPosition() + (in.x * Axis(0) + in.y * Axis(1) + in.z * Axis(2));
}

void QORSGTransformMatrix44::InverseTransformMultiply(QORSGDPoint& out, const QORSGDPoint& in) const {
  QORSGTransformMatrix44 inverse;
  // Inverts anew at each call; for many points, one ComputeInverseTransform followed by Multiply
  // costs less.
  if (Invert(inverse)) inverse.Multiply(out, in);
}

void QORSGTransformMatrix44::InverseTransformMultiply(QORSGDVector& out, const QORSGDVector& in) const {
  QORSGTransformMatrix44 inverse;
  if (Invert(inverse)) inverse.Multiply(out, in);
}

QORSGTransformMatrix44& QORSGTransformMatrix44::PostMultiplyBy(const QORSGTransformMatrix44& other) {
  MultiplyAB(*this, *this, other);
  return *this;
}

QORSGTransformMatrix44& QORSGTransformMatrix44::PreMultiplyBy(const QORSGTransformMatrix44& other) {
  MultiplyAB(*this, other, *this);
  return *this;
}

QORSGTransformMatrix44 QORSGTransformMatrix44::operator*(const QORSGTransformMatrix44& other) const {
  QORSGTransformMatrix44 product;
  MultiplyAB(product, *this, other);
  return product;
}

void QORSGTransformMatrix44::MultiplyAB(QORSGTransformMatrix44& out, const QORSGTransformMatrix44& a,
                                        const QORSGTransformMatrix44& b) {
  QORSGTransformMatrix44 product;
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) {
      // With row vectors, b stands on the left to act first. If b doubles and a moves by 1 along
      // x, then 1 goes to 2 and on to 3; the other order would give 4.
      product._m[i][j] = b._m[i][0] * a._m[0][j] + b._m[i][1] * a._m[1][j] + b._m[i][2] * a._m[2][j] +
                         b._m[i][3] * a._m[3][j];
    }
  }
  out = product;
}

void QORSGTransformMatrix44::MultiplyInvTransformAB(QORSGTransformMatrix44& out,
                                                    const QORSGTransformMatrix44& a,
                                                    const QORSGTransformMatrix44& b) {
  QORSGTransformMatrix44 inverse;
  // If a and b both lead from their own space to a common one, the result leads from the space of
  // b to that of a.
  if (a.Invert(inverse)) MultiplyAB(out, inverse, b);
}

}  // namespace QORSG
