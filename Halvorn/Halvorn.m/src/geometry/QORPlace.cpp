#include "geometry/QORPlace.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "geometry/QOR4x4Matrix.h"

bool QORIsPlacement(const QOR4x4Matrix& matrix) {
  const double* const m = matrix.GetElements();
  return std::all_of(m, m + 16, [](double element) { return std::isfinite(element); });
}

void QORCheckPlacement(QOR4x4Matrix& matrix) {
  if (!QORIsPlacement(matrix)) {
    CheckFailure__("The matrix of a bag holds what is infinite or no number", __FILE__, __LINE__);
    return;
  }
  constexpr double Rounding = 1e-9;
  const double* const m = matrix.GetElements();
  const double perspective =
      std::max({std::fabs(m[3]), std::fabs(m[7]), std::fabs(m[11]), std::fabs(m[15] - 1)});
  if (perspective == 0) return;
  if (perspective > Rounding)
    CheckFailure__("A bag has no perspective: translations belong into the last row of its matrix", __FILE__,
                   __LINE__);
  for (int row = 0; row < 4; ++row) matrix.SetElement(row, 3, row == 3, 0);
}
