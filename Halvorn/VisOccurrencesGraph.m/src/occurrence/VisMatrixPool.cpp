/*
 * Hands out numbered matrices from pages of PageSize. Ids start at 1, and a removed id goes on a
 * free list, which AddMatrix uses up before it takes a new slot.
 */
#include "occurrence/VisMatrixPool.h"

#include <memory>

VisMatrixPool::~VisMatrixPool() {
  // A removed slot still holds a constructed matrix, so the used flags play no part here.
  for (size_t i = 0; i < _isUsed.size(); ++i) std::destroy_at(_pages[i / PageSize] + i % PageSize);
}

uint32_t VisMatrixPool::AddMatrix(const QOR4x4Matrix& matrix) {
  if (_freeIds.empty()) {
    const size_t count = _isUsed.size();
    if (count == _pages.size() * PageSize)
      _pages.push_back(static_cast<QOR4x4Matrix*>(_memory.Allocate(PageSize * sizeof(QOR4x4Matrix))));
    // What goes needs no memory.
    if (count == _freeIds.capacity()) _freeIds.reserve(2 * count + PageSize);
    ::new (_pages.back() + count % PageSize) QOR4x4Matrix(matrix);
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
  // Id 65 is page 1, slot 0. Id 0 wraps round to the largest number in IsKnown and so fails.
  return IsKnown(id) ? _pages[(id - 1) / PageSize][(id - 1) % PageSize] : identity;
}

void VisMatrixPool::UpdateMatrix(uint32_t id, const QOR4x4Matrix& matrix) {
  if (IsKnown(id)) _pages[(id - 1) / PageSize][(id - 1) % PageSize] = matrix;
}

void VisMatrixPool::RemoveMatrix(uint32_t id) {
  // A second removal would list the id twice and hand it to two owners.
  if (!IsKnown(id) || !_isUsed[id - 1]) return;
  _isUsed[id - 1] = false;
  _freeIds.push_back(id);
}

uint64_t VisMatrixPool::GetSize() const {
  return sizeof *this + _isUsed.size() * sizeof(QOR4x4Matrix) + _freeIds.size() * sizeof(uint32_t);
}
