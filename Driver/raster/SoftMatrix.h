#pragma once

#include "Engine/VKLMath.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"

// Projective matrix for row vectors: in A * B the left one acts first.
struct SoftMatrix {
  double m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

  SoftMatrix() = default;
  explicit SoftMatrix(const QOR4x4Matrix& matrix) { matrix.GetMatrix(&m[0][0]); }
  // Depths grow like the first axis.
  explicit SoftMatrix(const QOR3x3Matrix& matrix);

  bool operator==(const SoftMatrix&) const = default;
  SoftMatrix operator*(const SoftMatrix& b) const {
    SoftMatrix product;
    for (int row = 0; row < 4; ++row)
      for (int column = 0; column < 4; ++column)
        product.m[row][column] = m[row][0] * b.m[0][column] + m[row][1] * b.m[1][column] +
                                 m[row][2] * b.m[2][column] + m[row][3] * b.m[3][column];
    return product;
  }

  // False, and nothing written, when there is none.
  bool GetInverse(SoftMatrix& inverse) const { return VKL::MatrixInverse(&inverse.m[0][0], &m[0][0], 0.0); }

  // The first two axes.
  QOR3x3Matrix GetPlane() const {
    const auto get = [this](int row, int column) { return static_cast<float>(m[row][column]); };
    return QOR3x3Matrix(QORMathVector2Df(get(0, 0), get(0, 1)), QORMathVector2Df(get(1, 0), get(1, 1)),
                        QORMathPoint2Df(get(3, 0), get(3, 1)));
  }

  // What normals are multiplied with; their lengths change.
  void GetCofactors(double cofactors[3][3]) const {
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column) {
        const int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
        cofactors[row][column] = m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
      }
  }

  // Whether it turns what is right-handed into left-handed.
  bool IsMirroring() const {
    const auto get = [this](int row, int a, int b) {
      return m[row][a] * m[row + 1][b] - m[row][b] * m[row + 1][a];
    };
    return get(0, 0, 1) * get(2, 2, 3) - get(0, 0, 2) * get(2, 1, 3) + get(0, 0, 3) * get(2, 1, 2) +
               get(0, 1, 2) * get(2, 0, 3) - get(0, 1, 3) * get(2, 0, 2) + get(0, 2, 3) * get(2, 0, 1) <
           0;
  }

  // False for a matrix that flattens.
  bool GetAffineInverse(SoftMatrix& inverse) const {
    double cofactors[3][3];
    GetCofactors(cofactors);
    const double determinant =
        m[0][0] * cofactors[0][0] + m[0][1] * cofactors[0][1] + m[0][2] * cofactors[0][2];
    if (!(determinant * determinant > 0)) return false;
    inverse = {};
    for (int column = 0; column < 3; ++column)
      for (int row = 0; row < 3; ++row) {
        inverse.m[row][column] = cofactors[column][row] / determinant;
        inverse.m[3][column] -= m[3][row] * inverse.m[row][column];
      }
    return true;
  }

  // The image of a point before the division by its last component.
  template <class Number>
  void Map(const Number* point, double* image) const {
    for (int column = 0; column < 4; ++column)
      image[column] =
          point[0] * m[0][column] + point[1] * m[1][column] + point[2] * m[2][column] + m[3][column];
  }
  // One component of it.
  template <class Number>
  double Get(const Number* point, int column) const {
    return point[0] * m[0][column] + point[1] * m[1][column] + point[2] * m[2][column] + m[3][column];
  }
};
