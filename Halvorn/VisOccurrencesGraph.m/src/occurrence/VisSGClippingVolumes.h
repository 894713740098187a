#pragma once

#include <set>
#include <unordered_map>

#include "System/QORHandler.h"
#include "occurrence/VisSGClippingStores.h"

class QORVisClippingVolumesDataComputer;

// The clipping volumes of an observer. Each filter feature has an index with its matrix; those that the same
// filter clips share one collection with its prepared data.
class QOR_EXPORT VisSGClippingVolumes : public VisSGClippingStore {
 public:
  static constexpr unsigned DefaultMode = 3;

  struct Collection {
    std::set<uint32_t> indices;  // none: it is free
    const void* volumeKey = nullptr;
    QORHandler<const QORVisClippingVolumesDataComputer> computer;
    unsigned mode = DefaultMode;  // a QORVisClippingVolumesFilter::EClipDirMode
  };
  class MatrixIterator {
   public:
    virtual void VisitMatrix(uint32_t index, const QOR4x4Matrix& matrix) = 0;

   protected:
    ~MatrixIterator() = default;
  };

  VisSGClippingVolumes();

  // A key has one index.
  uint32_t CreateCollection(const void* key);
  // Without a computer the index leaves its volume, unless that is the one named.
  bool SetupCollection(uint32_t index, const void* volumeKey,
                       const QORVisClippingVolumesDataComputer* computer, unsigned mode);
  bool TransformCollection(uint32_t index, const QOR4x4Matrix& matrix) override;
  bool RemoveCollection(uint32_t index, const void* key);

  bool HasCollections() const { return !_indices.empty(); }
  // An empty one for an index without a volume.
  const Collection& GetCollection(uint32_t index) const;
  const std::vector<Collection>& GetCollections() const { return _collections; }
  void IterateOnMatrices(MatrixIterator& iterator) const;
  // The volumes that went out of use since the reader last looked.
  const std::set<const void*>& GetReleasedClipVolIDs() const { return _released; }
  void ResetReleasedClipVolIDs() { _released.clear(); }

 private:
  struct Slot {
    int collection = -1;
    QOR4x4Matrix matrix;
  };

  ~VisSGClippingVolumes() override;
  bool HasVolume(uint32_t index) const { return index < _slots.size() && _slots[index].collection >= 0; }
  void Attach(uint32_t index, const void* volumeKey);
  void Detach(uint32_t index);

  std::unordered_map<const void*, uint32_t> _indices;
  std::vector<Slot> _slots;
  std::vector<Collection> _collections;
  std::set<const void*> _released;
  AllocInjection::vCoalescentAllocator _allocator;
};
