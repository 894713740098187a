#pragma once

#include <atomic>

#include "geometry/QOR4x4Matrix.h"

// The matrix of a pick path, in little room: most only move, and say so without one. Others are shared by the
// paths that were copied from one another.
class QOR_EXPORT QORPickFrame {
 public:
  QORPickFrame() = default;
  explicit QORPickFrame(const QOR4x4Matrix& matrix) { SetMatrix(matrix); }
  QORPickFrame(const QORPickFrame& other);
  QORPickFrame& operator=(const QORPickFrame& other);
  ~QORPickFrame() { Share(nullptr); }

  void SetMatrix(const QOR4x4Matrix& matrix);
  // Made when somebody asks for it, and kept from then on.
  const QOR4x4Matrix& GetMatrix() const;

  // Whether the matrix does nothing else.
  static bool OnlyMoves(const QOR4x4Matrix& matrix);
  bool IsIdentity() const;
  QORMathPoint operator*(const QORMathPoint& point) const;
  QORMathDirectionf operator*(const QORMathDirectionf& direction) const;
  // Uneven matrices turn the normal of a plane in another way than the directions in it.
  QORMathDirectionf MoveNormal(const QORMathDirectionf& normal) const;

 private:
  const QOR4x4Matrix* Find() const { return _matrix.load(std::memory_order_acquire); }
  void Share(QOR4x4Matrix* matrix);

  QORMathVector _translation;
  mutable std::atomic<QOR4x4Matrix*> _matrix{nullptr};
};
