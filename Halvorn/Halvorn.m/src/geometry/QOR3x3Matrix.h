#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORBaseUnknown.h"

class QORMathAxis2D;
class QORStreamer;

// 2D transformation in single precision, also the transformation of texture coordinates. In spite of its name
// it is laid out like QOR4x4Matrix: row-vector convention, translation in the fourth row, third row and
// column of the identity. The scale of an uneven scaling is the root of its area factor.
class QOR_EXPORT QOR3x3Matrix : public QORBaseUnknown {
  QORDeclareClass;

  QOR3x3Matrix() = default;
  explicit QOR3x3Matrix(const QORMathAxis2D& axis);
  QOR3x3Matrix(const QORMathVector2Df& a, const QORMathVector2Df& b, const QORMathPoint2Df& origin);
  QOR3x3Matrix(const float axes[][2], const QORMathPoint2Df& origin);
  explicit QOR3x3Matrix(const QORMathVector2Df& translation);

  // The left factor acts first.
  QOR3x3Matrix operator*(const QOR3x3Matrix& b) const;
  // Here determinant and scale are products too.
  QOR3x3Matrix& operator*=(const QOR3x3Matrix& b);
  // A singular matrix leaves the output as it is; the second form then answers the identity.
  void GetInvertedMatrix(QOR3x3Matrix& inverse) const;
  QOR3x3Matrix GetInvertedMatrix() const;

  QORMathPoint2Df operator*(const QORMathPoint2Df& p) const {
    return QORMathPoint2Df(p.x * _m[0][0] + p.y * _m[1][0] + _m[3][0],
                           p.x * _m[0][1] + p.y * _m[1][1] + _m[3][1]);
  }
  QORMathVector2Df operator*(const QORMathVector2Df& v) const {
    return QORMathVector2Df(v.x * _m[0][0] + v.y * _m[1][0], v.x * _m[0][1] + v.y * _m[1][1]);
  }
  QORMathDirection2Df operator*(const QORMathDirection2Df& d) const {
    return QORMathDirection2Df(*this * static_cast<const QORMathVector2Df&>(d));
  }

  void GetComponents(QORMathVector2Df& a, QORMathVector2Df& b, QORMathPoint2Df& origin) const;
  void SetComponents(const QORMathVector2Df& a, const QORMathVector2Df& b, const QORMathPoint2Df& origin);
  QORMathVector2Df GetTranslation() const { return QORMathVector2Df(_m[3][0], _m[3][1]); }
  void GetTranslation(QORMathVector2Df& t) const { t = GetTranslation(); }
  void SetTranslation(const QORMathVector2Df& t);

  // All 16 values, row by row. Determinant and scale follow SetElements, not what is written through
  // GetMatrix.
  float* GetMatrix() { return Flat(); }
  const float* GetMatrix() const { return Flat(); }
  void SetElements(const float elements[16]);

  float GetDeterminant() const { return _determinant; }
  float GetScaling() const { return _scale; }
  int IsIdentity() const;

  virtual void Stream(QORStreamer& streamer, int unused);
  virtual void UnStream(QORStreamer& streamer);

 private:
  // All 16 elements, row by row.
  const float* Flat() const { return reinterpret_cast<const float*>(_m); }
  float* Flat() { return reinterpret_cast<float*>(_m); }

  void ElementsChanged();
  void ComputeDeterminant();
  void ComputeScaling();

  float _m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  float _determinant = 1;
  float _scale = 1;
};
