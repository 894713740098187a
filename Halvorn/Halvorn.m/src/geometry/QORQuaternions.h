#pragma once

#include "Math/QORMathPoint.h"

class QOR4x4Matrix;

// Quaternions are four floats, the scalar part last. The forms with seven floats have a translation first.

// Of a matrix that only turns and moves. The scalar part is never negative.
QOR_EXPORT void QOR4x4MatrixToQuaternion(const QOR4x4Matrix& matrix, QORMathVectorf& translation,
                                         float quaternion[4]);
QOR_EXPORT void QOR4x4MatrixToQuaternion(const QOR4x4Matrix& matrix, float placement[7]);

// The quaternion has length 1.
QOR_EXPORT void QuaternionToQOR4x4Matrix(const QORMathVectorf& translation, const float quaternion[4],
                                         QOR4x4Matrix& matrix);
QOR_EXPORT void QuaternionToQOR4x4Matrix(const float placement[7], QOR4x4Matrix& matrix);

// Normalises the quaternion in place; the angle is in radians, and follows the right-hand rule, unlike the
// rotations that QOR4x4Matrix is made of: turn the axis round for these. 0, and no output, for one without
// length.
QOR_EXPORT unsigned char QuaternionToRotation(float quaternion[4], QORMathVectorf& axis, float& angle);
