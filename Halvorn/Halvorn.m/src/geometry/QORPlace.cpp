/*
 * Tests whether all elements of a matrix are finite, and sets the last column of a finite one to
 * 0, 0, 0, 1. A matrix that fails the test is reported and left as it is.
 */
#include "geometry/QORPlace.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "geometry/QOR4x4Matrix.h"

bool QORIsPlacement(const QOR4x4Matrix& matrix) {
  const double* const m = matrix.GetElements();
  double zero[4] = {};  // but for what is infinite or no number, four at a time
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column) zero[column] += 0 * m[4 * row + column];
  // 0 times infinity or NaN is NaN, which no further sum removes and which never equals 0.
  return zero[0] + zero[1] + zero[2] + zero[3] == 0;
}

void QORCheckPlacement(QOR4x4Matrix& matrix) {
  if (!QORIsPlacement(matrix)) {
    CheckFailure__("The matrix of a bag or an actor holds what is infinite or no number", __FILE__, __LINE__);
    return;
  }
  const double* const m = matrix.GetElements();
  if (m[3] == 0 && m[7] == 0 && m[11] == 0 && m[15] == 1) return;
  constexpr double Rounding = 1e-9;
  const double perspective =
      std::max({std::fabs(m[3]), std::fabs(m[7]), std::fabs(m[11]), std::fabs(m[15] - 1)});
  if (perspective > Rounding)
    CheckFailure__("Bags and actors have no perspective: translations belong into the last row of a matrix",
                   __FILE__, __LINE__);
  // Reached after a report too, while deviations up to Rounding are put right silently.
  for (int row = 0; row < 4; ++row) matrix.SetElement(row, 3, row == 3, 0);
}
