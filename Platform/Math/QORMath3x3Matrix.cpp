/*
 * Computes a row norm, the inverse and the eigenvectors of a 3 x 3 matrix from its three rows. The
 * inverse is built from cross products of the rows. The eigenvectors come from plane rotations,
 * repeated until the symmetric part of the matrix is diagonal and then sorted by magnitude.
 */
#include "Math/QORMath3x3Matrix.h"

#include <algorithm>
#include <utility>

#include "Math/QORTolerance.h"

double QORMath3x3Matrix::InfiniteNorm() const {
  double norm = 0;
  for (const QORMathVector& row : m_Rows)
    norm = std::max(norm, std::fabs(row.x) + std::fabs(row.y) + std::fabs(row.z));
  return norm;
}

HRESULT QORMath3x3Matrix::Inverse(QORMath3x3Matrix& inverse) const {
  // Divided by the determinant, these are the columns of the inverse; their cyclic order gives the
  // cofactors their signs. For the diagonal 2, 4, 5, x is (20, 0, 0) and the determinant 40, so
  // the first element becomes 0.5.
  const QORMathVector x = m_Rows[1] ^ m_Rows[2], y = m_Rows[2] ^ m_Rows[0], z = m_Rows[0] ^ m_Rows[1];
  const double determinant = m_Rows[0] * x;
  // Compared with the volume that rows of these lengths can span, so that units do not matter.
  const double volume = m_Rows[0].Norm() * m_Rows[1].Norm() * m_Rows[2].Norm();
  // The negated comparison also rejects NaN, and a zero row, for which both sides are 0.
  if (!(std::fabs(determinant) > QORGetDefaultTolerance().GetDeterminant() * volume)) return E_FAIL;
  if (!std::isfinite(1 / determinant)) return E_FAIL;
  inverse = QORMath3x3Matrix({x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}) / determinant;
  return S_OK;
}

void QORMath3x3Matrix::EigenVectors(int& count, double* values, int* flags, QORMathVector* vectors,
                                    int) const {
  count = 0;
  double a[3][3], v[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};  // the vectors are the rows of v
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      // Takes the symmetric part, halving before the sum so that two huge elements do not
      // overflow.
      a[i][j] = m_Rows[i][j] / 2 + m_Rows[j][i] / 2;
      if (!std::isfinite(a[i][j])) return;
    }

  // Jacobi: turn away the elements beside the diagonal, one after the other, until none changes the values.
  for (int sweep = 0; sweep < 50; ++sweep) {
    bool done = true;
    for (const auto& [p, q] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
      if (std::fabs(a[p][p]) + std::fabs(a[p][q]) == std::fabs(a[p][p]) &&
          std::fabs(a[q][q]) + std::fabs(a[p][q]) == std::fabs(a[q][q])) {
        a[p][q] = a[q][p] = 0;
        continue;
      }
      done = false;
      // Of the two angles that clear a[p][q], t is the tangent of the smaller, at most 45 degrees.
      // With 2 and 2 on the diagonal and 1 beside it, theta is 0, t is 1 and the values become 1
      // and 3.
      const double theta = (a[q][q] / 2 - a[p][p] / 2) / a[p][q];
      const double t = (theta < 0 ? -1 : 1) / (std::fabs(theta) + std::hypot(theta, 1));
      const double c = 1 / std::sqrt(t * t + 1), s = t * c;
      const int r = 3 - p - q;
      const double shift = t * a[p][q], ap = a[r][p], aq = a[r][q];
      a[p][p] -= shift, a[q][q] += shift;
      a[p][q] = a[q][p] = 0;
      a[r][p] = a[p][r] = c * ap - s * aq;
      a[r][q] = a[q][r] = s * ap + c * aq;
      for (int k = 0; k < 3; ++k) {
        const double vp = v[p][k], vq = v[q][k];
        v[p][k] = c * vp - s * vq, v[q][k] = s * vp + c * vq;
      }
    }
    if (done) break;
  }

  int order[3] = {0, 1, 2};
  std::stable_sort(order, order + 3, [&a](int i, int j) { return std::fabs(a[i][i]) > std::fabs(a[j][j]); });
  for (int i = 0; i < 3; ++i) {
    const int k = order[i];
    values[i] = a[k][k];
    vectors[i] = QORMathDirection(v[k]);
    if (flags) flags[i] = 1;
  }
  // The opposite of an eigenvector is one too, so turning the last makes the frame right-handed
  // without changing a value.
  if ((vectors[0] ^ vectors[1]) * vectors[2] < 0) vectors[2] = -vectors[2];
  count = 3;
}
