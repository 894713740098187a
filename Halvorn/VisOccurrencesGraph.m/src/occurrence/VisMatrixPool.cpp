#include "occurrence/VisMatrixPool.h"

#include <memory>

VisMatrixPool::~VisMatrixPool() {
  for (size_t i = 0; i < _isUsed.size(); ++i) std::destroy_at(_pages[i / PageSize] + i % PageSize);
}

uint32_t VisMatrixPool::AddMatrix(const QOR4x4Matrix& matrix) {
  if (_freeIds.empty()) {
    const size_t place = _isUsed.size() % PageSize;
    if (place == 0)
      _pages.push_back(static_cast<QOR4x4Matrix*>(_memory.Allocate(PageSize * sizeof(QOR4x4Matrix))));
    ::new (_pages.back() + place) QOR4x4Matrix(matrix);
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
