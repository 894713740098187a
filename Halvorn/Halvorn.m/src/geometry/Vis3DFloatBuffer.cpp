/*
 * Grows a list of points and transforms its tail in place by a matrix.
 */
#include "geometry/Vis3DFloatBuffer.h"

#include "geometry/QOR4x4Matrix.h"

void Vis3DFloatBuffer::AddTriangle(const float* triangle) {
  // The triangle may lie in this buffer.
  _points.insert(_points.end(),
                 {QORMathPointf(triangle), QORMathPointf(triangle + 3), QORMathPointf(triangle + 6)});
}

void Vis3DFloatBuffer::Append(const Vis3DFloatBuffer& other) {
  // The count is read first, so a buffer appended to itself doubles instead of growing without
  // end.
  for (unsigned i = 0, count = other.GetNumPoints(); i < count; ++i) AddPoint(other.GetPoint(i));
}

void Vis3DFloatBuffer::Multiply(const QOR4x4Matrix& matrix, unsigned first) {
  for (size_t i = first; i < _points.size(); ++i) matrix.multiply(_points[i]);
}
