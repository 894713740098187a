/*
 * Makes two directions perpendicular with cross products: the kept one is crossed with a vector at
 * right angles to it, and the result replaces the other.
 */
#include "scenegraph/QORVisSpace.h"

#include "Engine/VKLMath.h"

namespace {

constexpr float Tolerance = VKL::vTConstants<float>::kZeroTolerance;

bool IsNull(const QORMathVector& v) {
  return std::abs(v.x) <= Tolerance && std::abs(v.y) <= Tolerance && std::abs(v.z) <= Tolerance;
}

// The first of them that spans a plane with the axis. The spare is parallel to it along (1, 1, 1).
QORMathVector ChooseRight(const QORMathVector& axis, const QORMathVector& right, const QORMathVector& spare) {
  if (!IsNull(right)) return right;
  return IsNull(axis ^ spare) ? QORMathVector(0, 0, 1) : spare;
}

QORMathDirectionf ToDirection(const QORMathVector& v) {
  return QORMathDirectionf(QORMathDirection(v));
}

}  // namespace

void QORVisSpace::Orthogonalize(FComponents kept, QORMathDirectionf& direction, QORMathDirectionf& up) {
  if (IsNull(direction)) direction = {1, 0, 0};
  if (IsNull(up)) up = {0, 0, 1};
  const QORMathVector d(direction.x, direction.y, direction.z), u(up.x, up.y, up.z);
  if (std::abs(d * u) <= Tolerance) return;
  // The direction wins when both bits are set; with neither, nothing turns. For d along (1, 0, 0)
  // and u along (1, 0, 1), d ^ u points along (0, -1, 0), and up becomes (0, 0, 1).
  if (kept & fDirection) {
    up = ToDirection(ChooseRight(d, d ^ u, {d.y, d.z, d.x}) ^ d);
  } else if (kept & fUpDirection) {
    direction = ToDirection(u ^ ChooseRight(u, d ^ u, {u.z, u.x, u.y}));
  }
}
