/*
 * Converts between matrices, quaternions and turns about an axis. The forms with seven floats only
 * split the placement, translation at 0 and quaternion at 3, and pass on to the others. Both
 * directions between matrix and quaternion must agree on the signs of the products with w.
 */
#include "geometry/QORQuaternions.h"

#include "geometry/QOR4x4Matrix.h"

void QOR4x4MatrixToQuaternion(const QOR4x4Matrix& matrix, QORMathVectorf& translation, float quaternion[4]) {
  matrix.GetTranslation(translation);
  float elements[16];
  matrix.GetMatrixInFloat(elements);
  const auto m = [&](int row, int column) { return elements[4 * row + column]; };

  // Four times the product of any two components. The row of the largest square suffers least from rounding.
  const float xy = m(0, 1) + m(1, 0), xz = m(0, 2) + m(2, 0), yz = m(1, 2) + m(2, 1);
  const float xw = m(1, 2) - m(2, 1), yw = m(2, 0) - m(0, 2), zw = m(0, 1) - m(1, 0);
  const float products[4][4] = {{1 + m(0, 0) - m(1, 1) - m(2, 2), xy, xz, xw},
                                {xy, 1 + m(1, 1) - m(0, 0) - m(2, 2), yz, yw},
                                {xz, yz, 1 + m(2, 2) - m(0, 0) - m(1, 1), zw},
                                {xw, yw, zw, m(0, 0) + m(1, 1) + m(2, 2) + 1}};
  // The diagonal entries add up to 4 but for rounding, so the largest is about 1 or more and the
  // divisor stays clear of zero. Ties go to the scalar part.
  int largest = 3;
  for (int i = 0; i < 3; ++i) {
    if (products[i][i] > products[largest][largest]) largest = i;
  }
  const float* const row = products[largest];
  // The row is the quaternion times 4 times its largest component, whose size is half the root. A
  // quarter turn with the row {0, 0, 2, 2} has the divisor 2.83 and gives (0, 0, 0.707, 0.707).
  const float divisor = (row[3] < 0 ? -2 : 2) * std::sqrt(row[largest]);
  for (int i = 0; i < 4; ++i) quaternion[i] = row[i] / divisor;
}

void QOR4x4MatrixToQuaternion(const QOR4x4Matrix& matrix, float placement[7]) {
  QORMathVectorf translation;
  QOR4x4MatrixToQuaternion(matrix, translation, placement + 3);
  for (int i = 0; i < 3; ++i) placement[i] = translation[i];
}

void QuaternionToQOR4x4Matrix(const QORMathVectorf& translation, const float quaternion[4],
                              QOR4x4Matrix& matrix) {
  const float x = quaternion[0], y = quaternion[1], z = quaternion[2], w = quaternion[3];
  matrix.SetComponents(QORMathVectorf(1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y)),
                       QORMathVectorf(2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x)),
                       QORMathVectorf(2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y)),
                       QORMathPointf(translation));
}

void QuaternionToQOR4x4Matrix(const float placement[7], QOR4x4Matrix& matrix) {
  QuaternionToQOR4x4Matrix(QORMathVectorf(placement), placement + 3, matrix);
}

unsigned char QuaternionToRotation(float quaternion[4], QORMathVectorf& axis, float& angle) {
  constexpr double LeastSine = 0.0005;
  const QORMathVector vector(quaternion);
  const double scalar = quaternion[3], length = std::sqrt(vector.SquareNorm() + scalar * scalar);
  if (length == 0) return 0;
  for (int i = 0; i < 4; ++i) quaternion[i] = static_cast<float>(quaternion[i] / length);
  // The sine comes from the vector: the scalar part says too little about small angles.
  const double sine = vector.Norm() / length;
  // The sine is not negative, so the angle runs from 0 to 2 pi, and a negative scalar part gives
  // more than pi.
  angle = static_cast<float>(2 * std::atan2(sine, scalar / length));
  // Near no turn or a full one, dividing by the sine would blow up rounding or give 0 / 0. The
  // axis is then left as short as the sine.
  axis = QORMathVectorf(vector / (sine < LeastSine ? length : length * sine));
  return 1;
}
