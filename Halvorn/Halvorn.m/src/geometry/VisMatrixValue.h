#pragma once

#include "Engine/VisSGTypes.h"
#include "geometry/QOR4x4Matrix.h"

// A matrix as the value of an attribute: 16 floats, 16 doubles, or the object. The type must be one of these.

constexpr bool VisIsMatrix4x4(_VisDataType type) {
  return type == VisDataType_Float4x4 || type == VisDataType_Double4x4 || type == VisDataType_Matrix4x4Object;
}

inline QOR4x4Matrix VisReadMatrix(_VisDataType type, const void* value) {
  if (type == VisDataType_Matrix4x4Object) return *static_cast<const QOR4x4Matrix*>(value);
  QOR4x4Matrix matrix;
  if (type == VisDataType_Float4x4)
    matrix.SetElements(static_cast<const float*>(value));
  else
    matrix.SetElements(static_cast<const double*>(value));
  return matrix;
}

inline void VisWriteMatrix(const QOR4x4Matrix& matrix, _VisDataType type, void* value) {
  if (type == VisDataType_Float4x4)
    matrix.GetMatrixInFloat(static_cast<float*>(value));
  else if (type == VisDataType_Double4x4)
    matrix.GetMatrix(static_cast<double*>(value));
  else
    *static_cast<QOR4x4Matrix*>(value) = matrix;
}
