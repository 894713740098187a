#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

// 3 x 3 matrix of doubles, row by row.
class QORMath3x3Matrix {
 public:
  constexpr QORMath3x3Matrix() = default;
  constexpr QORMath3x3Matrix(const QORMathVector& row0, const QORMathVector& row1, const QORMathVector& row2)
      : m_Rows{row0, row1, row2} {}
  explicit constexpr QORMath3x3Matrix(const double* values) { SetCoef(values); }

  constexpr void SetCoef(const double* values) {
    for (int i = 0; i < 9; ++i) m_Rows[i / 3][i % 3] = values[i];
  }
  constexpr void GetCoef(double* values) const {
    for (int i = 0; i < 9; ++i) values[i] = m_Rows[i / 3][i % 3];
  }

  // Largest sum of the magnitudes of a row.
  QOR_EXPORT double InfiniteNorm() const;
  // E_FAIL, and no output, for a singular matrix.
  QOR_EXPORT HRESULT Inverse(QORMath3x3Matrix& inverse) const;

  // Eigenvalues of a symmetric matrix, largest magnitude first, with unit vectors that form a right-handed
  // frame: always 3, or 0 when an element is not finite. The arrays have room for 3; flags answer 1 for each
  // value found.
  QOR_EXPORT void EigenVectors(int& count, double* values, int* flags, QORMathVector* vectors,
                               int flag = 0) const;
  void EigenVectors(int& count, double* values, QORMathVector* vectors) const {
    EigenVectors(count, values, nullptr, vectors);
  }

  constexpr QORMathVector operator*(const QORMathVector& v) const {
    return {m_Rows[0] * v, m_Rows[1] * v, m_Rows[2] * v};
  }
  constexpr QORMath3x3Matrix operator/(double s) const {
    return {m_Rows[0] / s, m_Rows[1] / s, m_Rows[2] / s};
  }
  constexpr QORMath3x3Matrix& operator/=(double s) { return *this = *this / s; }

 private:
  QORMathVector m_Rows[3];
};
