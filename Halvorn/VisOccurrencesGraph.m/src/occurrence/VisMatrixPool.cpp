#include "occurrence/VisMatrixPool.h"

uint32_t VisMatrixPool::AddMatrix(const QOR4x4Matrix& matrix) {
  if (_freeIds.empty()) {
    if (_isUsed.size() % PageSize == 0) _pages.emplace_back().reserve(PageSize);
    _pages.back().push_back(matrix);
    _isUsed.push_back(true);
    return static_cast<uint32_t>(_isUsed.size());
  }
  const uint32_t id = _freeIds.back();
  _freeIds.pop_back();
  _isUsed[id - 1] = true;
  UpdateMatrix(id, matrix);
  return id;
}

const QOR4x4Matrix& VisMatrixPool::GetMatrix(uint32_t id) const {
  static const QOR4x4Matrix& identity = *new QOR4x4Matrix;
  return IsKnown(id) ? _pages[(id - 1) / PageSize][(id - 1) % PageSize] : identity;
}

void VisMatrixPool::UpdateMatrix(uint32_t id, const QOR4x4Matrix& matrix) {
  if (IsKnown(id)) _pages[(id - 1) / PageSize][(id - 1) % PageSize] = matrix;
}

void VisMatrixPool::RemoveMatrix(uint32_t id) {
  if (!IsKnown(id) || !_isUsed[id - 1]) return;
  _isUsed[id - 1] = false;
  _freeIds.push_back(id);
}

uint64_t VisMatrixPool::GetSize() const {
  return sizeof *this + _isUsed.size() * sizeof(QOR4x4Matrix) + _freeIds.size() * sizeof(uint32_t);
}
