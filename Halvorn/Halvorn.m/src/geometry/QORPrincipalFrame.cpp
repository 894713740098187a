/*
 * Finds the principal axes of a point cloud: one pass averages the points, a second sums the
 * products of their offsets from that centroid, and the eigenvectors of the sum become the axes of
 * the frame. The outputs are written only after the last check.
 */
#include "geometry/QORPrincipalFrame.h"

#include "Math/QORMath3x3Matrix.h"
#include "Math/QORTolerance.h"
#include "geometry/QOR4x4Matrix.h"

HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, QOR4x4Matrix& frame,
                                       double*& eigenValues, int& eigenValueCount) {
  if (!points || count <= 0) return E_FAIL;
  const float* const end = points + 3 * static_cast<size_t>(count);
  QORMathVector centroid;
  for (const float* point = points; point != end; point += 3) centroid += QORMathVector(point);
  centroid /= count;

  QORMathVector rows[3];
  for (const float* point = points; point != end; point += 3) {
    const QORMathVector offset = QORMathVector(point) - centroid;
    for (int i = 0; i < 3; ++i) rows[i] += offset * offset[i];
  }
  const QORMath3x3Matrix covariance(rows[0], rows[1], rows[2]);
  const double norm = covariance.InfiniteNorm();
  // Written as a negation so that a NaN norm fails too; norm < epsilon would let it pass.
  if (!(norm >= QORGetDefaultTolerance().GetEpsilon())) return E_FAIL;

  int found = 0;
  double values[3];
  QORMathVector axes[3];
  (covariance / norm).EigenVectors(found, values, axes);
  if (found == 0) return E_FAIL;
  eigenValues = new double[3]{values[0], values[1], values[2]};
  eigenValueCount = found;
  frame.SetComponents(QORMathVectorf(axes[0]), QORMathVectorf(axes[1]), QORMathVectorf(axes[2]),
                      QORMathPoint(centroid));
  return S_OK;
}
