#pragma once

#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "occurrence/VisSGCounted.h"
#include "occurrence/VisSGObserverAllocationTable.h"

// The global matrices of occurrences, by number. Id 0, and any that was never given out, reads as the
// identity. Matrices stay where they are while the pool grows.
class QOR_EXPORT VisMatrixPool : public VisSGCounted {
 public:
  uint32_t AddMatrix(const QOR4x4Matrix& matrix);
  const QOR4x4Matrix& GetMatrix(uint32_t id) const;
  void UpdateMatrix(uint32_t id, const QOR4x4Matrix& matrix);
  void RemoveMatrix(uint32_t id);
  uint64_t GetSize() const;

 private:
  static constexpr uint32_t PageSize = 64;
  ~VisMatrixPool() override;

  bool IsKnown(uint32_t id) const { return id - 1 < _isUsed.size(); }

  VisSGObserverAllocationTable::ChunkPool _memory;
  std::vector<QOR4x4Matrix*> _pages;
  std::vector<bool> _isUsed;
  std::vector<uint32_t> _freeIds;
};
