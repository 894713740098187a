/*
 * Holds a frame as a bare translation while its matrix pointer is null, and as a counted, shared
 * matrix otherwise. The operators load that pointer once and take the short way for null.
 * GetMatrix may fill it in later from the translation; SetMatrix and assignment exchange it
 * through Share, which can end the life of a matrix that GetMatrix answered.
 */
#include "picking/QORPickFrame.h"

#include <algorithm>
#include <new>

#include "geometry/QORToMatrix.h"

namespace {

QOR4x4Matrix* Copy(const QOR4x4Matrix& matrix) {
  QOR4x4Matrix* const copy = new QOR4x4Matrix(matrix);
  return copy ? copy : throw std::bad_alloc();
}

}  // namespace

bool QORPickFrame::OnlyMoves(const QOR4x4Matrix& matrix) {
  // Elements 12 to 14 are the translation and go unchecked; the others must match exactly, so even
  // a tiny rotation keeps its matrix.
  constexpr double Unmoved[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};
  const double* const elements = matrix.GetElements();
  return std::equal(Unmoved, Unmoved + 12, elements) && elements[15] == 1;
}

QORPickFrame::QORPickFrame(const QORPickFrame& other) : _translation(other._translation) {
  Share(other._matrix);
}

QORPickFrame& QORPickFrame::operator=(const QORPickFrame& other) {
  _translation = other._translation;
  Share(other._matrix);
  return *this;
}

// The new matrix gains its reference before the former loses one, or assigning a frame to itself
// could destroy the matrix on the way.
void QORPickFrame::Share(QOR4x4Matrix* matrix) {
  QOR4x4Matrix* const former = _matrix;
  if (matrix) matrix->AddRef();
  _matrix.store(matrix, std::memory_order_release);
  if (former) former->Release();
}

void QORPickFrame::SetMatrix(const QOR4x4Matrix& matrix) {
  matrix.GetTranslation(_translation);
  // Copied before Share lets go of the former matrix, which may be the argument itself.
  QOR4x4Matrix* const made = OnlyMoves(matrix) ? nullptr : Copy(matrix);
  Share(made);
  if (made) made->Release();
}

// Several threads may ask at once.
const QOR4x4Matrix& QORPickFrame::GetMatrix() const {
  if (const QOR4x4Matrix* const known = Find()) return *known;
  QOR4x4Matrix moving;
  moving.SetTranslation(_translation);
  QOR4x4Matrix* const made = Copy(moving);
  QOR4x4Matrix* other = nullptr;
  // One thread wins; for the others the failed exchange puts the winner's matrix into other.
  if (_matrix.compare_exchange_strong(other, made)) return *made;
  made->Release();
  return *other;
}

bool QORPickFrame::IsIdentity() const {
  const QOR4x4Matrix* const matrix = Find();
  return matrix ? matrix->IsIdentity() : _translation == QORMathVector();
}

QORMathPoint QORPickFrame::operator*(const QORMathPoint& point) const {
  const QOR4x4Matrix* const matrix = Find();
  return matrix ? *matrix * point : point + _translation;
}

QORMathDirectionf QORPickFrame::operator*(const QORMathDirectionf& direction) const {
  const QOR4x4Matrix* const matrix = Find();
  return matrix ? *matrix * direction : QORMathDirectionf(static_cast<const QORMathVectorf&>(direction));
}

QORMathDirectionf QORPickFrame::MoveNormal(const QORMathDirectionf& normal) const {
  const QOR4x4Matrix* const matrix = Find();
  return matrix ? QORMathDirectionf(QORMathDirection(QORMoveNormal(*matrix, QORMathVector(normal))))
                : *this * normal;
}
