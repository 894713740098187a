#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QOR4x4Matrix;

// The right-handed frame at the centroid of points, 3 floats each, whose axes run where they spread most,
// less and least. The eigenvalues tell by how much, relatively; the caller ends their array with delete[].
// E_FAIL, and no output, when the points don't spread or are no numbers.
QOR_EXPORT HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, QOR4x4Matrix& frame,
                                                  double*& eigenValues, int& eigenValueCount);
