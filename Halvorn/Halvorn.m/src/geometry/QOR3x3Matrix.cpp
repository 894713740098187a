/*
 * Builds, multiplies, inverts and streams 2D transformations that are held as 4 x 4 floats with a
 * determinant and a scale beside them. Methods here that replace the linear part go through
 * ElementsChanged, which refreshes both; the determinant has to come first, as the scale is the
 * root of its size. Changing the translation alone leaves both valid. Only the elements are
 * streamed, so reading them back works the other two out again.
 */
#include "geometry/QOR3x3Matrix.h"

#include <algorithm>
#include <cmath>

#include "Math/QORMathTransformation.h"
#include "Math/QORTolerance.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3x3Matrix, QORBaseUnknown);

QOR3x3Matrix::QOR3x3Matrix(const QORMathAxis2D& axis) {
  const auto narrow = [](const auto& v) {
    return QORMathVector2Df(static_cast<float>(v.x), static_cast<float>(v.y));
  };
  const QORMathVector2Df origin = narrow(axis.GetOrigin());
  SetComponents(narrow(axis.GetFirstDirection()), narrow(axis.GetSecondDirection()),
                QORMathPoint2Df(origin.x, origin.y));
}

QOR3x3Matrix::QOR3x3Matrix(const QORMathVector2Df& a, const QORMathVector2Df& b,
                           const QORMathPoint2Df& origin) {
  SetComponents(a, b, origin);
}

QOR3x3Matrix::QOR3x3Matrix(const float axes[][2], const QORMathPoint2Df& origin) {
  SetComponents(QORMathVector2Df(axes[0]), QORMathVector2Df(axes[1]), origin);
}

QOR3x3Matrix::QOR3x3Matrix(const QORMathVector2Df& translation) {
  SetTranslation(translation);
}

void QOR3x3Matrix::ElementsChanged() {
  ComputeDeterminant();
  ComputeScaling();
}

void QOR3x3Matrix::ComputeDeterminant() {
  const auto& m = _m;
  _determinant = m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
                 m[1][0] * (m[0][1] * m[2][2] - m[0][2] * m[2][1]) +
                 m[2][0] * (m[0][1] * m[1][2] - m[0][2] * m[1][1]);
}

// An area factor within the tolerance of 1 counts as exactly 1, so that rounding in a rotation
// doesn't show up as a scale. The sign is dropped: a mirror has determinant -1 and scale 1. Axes
// of length 2 and 3 at right angles give determinant 6 and scale 2.45.
void QOR3x3Matrix::ComputeScaling() {
  const float area = std::fabs(_determinant);
  const float tolerance = static_cast<float>(QORGetDefaultTolerance().GetEpsilon());
  const bool isRigid = area >= 1 - tolerance && area <= 1 + tolerance;
  _scale = isRigid ? 1 : static_cast<float>(std::sqrt(static_cast<double>(area)));
}

QOR3x3Matrix QOR3x3Matrix::operator*(const QOR3x3Matrix& b) const {
  QOR3x3Matrix product;
  for (int r = 0; r < 4; ++r) {
    for (int c = 0; c < 4; ++c) {
      product._m[r][c] =
          _m[r][0] * b._m[0][c] + _m[r][1] * b._m[1][c] + _m[r][2] * b._m[2][c] + _m[r][3] * b._m[3][c];
    }
  }
  product.ElementsChanged();
  return product;
}

QOR3x3Matrix& QOR3x3Matrix::operator*=(const QOR3x3Matrix& b) {
  // Taken before the assignment, which replaces both by values worked out from the rounded
  // elements. Uniform scalings by 2 and 3 give determinant 4 * 9 = 36 and scale 6.
  const float determinant = _determinant * b._determinant, scale = _scale * b._scale;
  *this = *this * b;
  _determinant = determinant;
  _scale = scale;
  return *this;
}

void QOR3x3Matrix::GetInvertedMatrix(QOR3x3Matrix& inverse) const {
  // By the shape, not by the size.
  const double box = QORMathVector(_m[0]).Norm() * QORMathVector(_m[1]).Norm() * QORMathVector(_m[2]).Norm();
  // Zero, denormal, infinite and NaN determinants are turned away first, then flat shapes. Two
  // axes of length 0.001 at right angles pass, as determinant and box are both 1e-6; parallel axes
  // have determinant 0. Written as a negation, the comparison also returns when box is NaN.
  if (!std::isnormal(_determinant) ||
      !(std::fabs(_determinant) > QORGetDefaultTolerance().GetDeterminant() * box))
    return;
  const float k = 1 / _determinant;
  const auto& m = _m;
  const float block[3][3] = {
      {(m[1][1] * m[2][2] - m[1][2] * m[2][1]) * k, (m[0][2] * m[2][1] - m[0][1] * m[2][2]) * k,
       (m[0][1] * m[1][2] - m[0][2] * m[1][1]) * k},
      {(m[1][2] * m[2][0] - m[1][0] * m[2][2]) * k, (m[0][0] * m[2][2] - m[0][2] * m[2][0]) * k,
       (m[0][2] * m[1][0] - m[0][0] * m[1][2]) * k},
      {(m[1][0] * m[2][1] - m[1][1] * m[2][0]) * k, (m[0][1] * m[2][0] - m[0][0] * m[2][1]) * k,
       (m[0][0] * m[1][1] - m[0][1] * m[1][0]) * k}};
  // With block and t as copies, the output may be this matrix itself. The new translation is the
  // old one sent backwards through the inverted block: scale 2 and translation 4 give -(4 * 0.5) =
  // -2.
  const float t[3] = {m[3][0], m[3][1], m[3][2]};
  for (int c = 0; c < 3; ++c) {
    for (int r = 0; r < 3; ++r) inverse._m[r][c] = block[r][c];
    inverse._m[3][c] = -(t[0] * block[0][c] + t[1] * block[1][c] + t[2] * block[2][c]);
    inverse._m[c][3] = 0;
  }
  inverse._m[3][3] = 1;
  inverse.ElementsChanged();
}

QOR3x3Matrix QOR3x3Matrix::GetInvertedMatrix() const {
  QOR3x3Matrix inverse;
  GetInvertedMatrix(inverse);
  return inverse;
}

void QOR3x3Matrix::GetComponents(QORMathVector2Df& a, QORMathVector2Df& b, QORMathPoint2Df& origin) const {
  a = QORMathVector2Df(_m[0]), b = QORMathVector2Df(_m[1]), origin = QORMathPoint2Df(_m[3]);
}

void QOR3x3Matrix::SetComponents(const QORMathVector2Df& a, const QORMathVector2Df& b,
                                 const QORMathPoint2Df& origin) {
  const float rows[4][4] = {{a.x, a.y, 0, 0}, {b.x, b.y, 0, 0}, {}, {origin.x, origin.y, 0, 1}};
  // Row 2 is left out and keeps what it holds, which in a newly constructed matrix is the row of
  // the identity.
  for (const int r : {0, 1, 3}) std::copy_n(rows[r], 4, _m[r]);
  ElementsChanged();
}

void QOR3x3Matrix::SetTranslation(const QORMathVector2Df& t) {
  _m[3][0] = t.x, _m[3][1] = t.y, _m[3][2] = 0;
}

void QOR3x3Matrix::SetElements(const float elements[16]) {
  std::copy_n(elements, 16, Flat());
  ElementsChanged();
}

// Exact comparison: the slightest rounding error answers 0, though -0 passes for 0.
int QOR3x3Matrix::IsIdentity() const {
  return std::equal(Flat(), Flat() + 16, QOR3x3Matrix().Flat());
}

void QOR3x3Matrix::Stream(QORStreamer& streamer, int) {
  streamer.WriteFloat(Flat(), 16);
}

void QOR3x3Matrix::UnStream(QORStreamer& streamer) {
  streamer.ReadFloat(Flat(), 16);
  ElementsChanged();
}
