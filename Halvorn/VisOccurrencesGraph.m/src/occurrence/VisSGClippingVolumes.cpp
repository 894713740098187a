/*
 * Gives each key an index of its own and lets indices that name the same volume share one
 * collection. CreateCollection comes first, then SetupCollection, which attaches the index to a
 * collection or moves it to another, and then TransformCollection, since an index without a volume
 * takes no matrix. Slots refer to collections by position, so one that falls out of use is blanked
 * and used again, not erased. A volume that loses its last index is noted for the reader of the
 * released keys.
 */
#include "occurrence/VisSGClippingVolumes.h"

#include "filters/QORVisClippingVolumesDataComputer.h"

using Volumes = VisSGClippingVolumes;

Volumes::VisSGClippingVolumes() : VisSGClippingStore(VisSGFilterFeature::Volumes) {}

Volumes::~VisSGClippingVolumes() = default;

uint32_t Volumes::CreateCollection(const void* key) {
  const auto [entry, isNew] = _indices.try_emplace(key);
  if (isNew) entry->second = _allocator.Alloc(1);
  return entry->second;
}

bool Volumes::SetupCollection(uint32_t index, const void* volumeKey,
                              const QORVisClippingVolumesDataComputer* computer, unsigned mode) {
  // Detach does nothing for an index that has no volume yet.
  if (GetCollection(index).volumeKey != volumeKey) Detach(index);
  if (computer && !HasVolume(index)) Attach(index, volumeKey);
  if (!HasVolume(index)) return true;
  Collection& collection = _collections[_slots[index].collection];
  collection.computer = computer;
  collection.mode = mode;
  return true;
}

void Volumes::Attach(uint32_t index, const void* volumeKey) {
  auto found = std::ranges::find(_collections, volumeKey, &Collection::volumeKey);
  if (found == _collections.end())
    found = std::ranges::find_if(_collections, [](const Collection& other) { return other.indices.empty(); });
  if (found == _collections.end()) found = _collections.emplace(found);
  if (index >= _slots.size()) _slots.resize(index + 1);
  // The slot starts with a fresh matrix, so the transform has to be set again after each
  // attachment.
  _slots[index] = {static_cast<int>(found - _collections.begin()), {}};
  found->indices.insert(index);
  found->volumeKey = volumeKey;
  _released.erase(volumeKey);
}

void Volumes::Detach(uint32_t index) {
  if (!HasVolume(index)) return;
  Collection& collection = _collections[std::exchange(_slots[index].collection, -1)];
  collection.indices.erase(index);
  // Blanking the entry clears its key too, so a later search by that key cannot find it here.
  if (collection.indices.empty()) _released.insert(std::exchange(collection, {}).volumeKey);
}

bool Volumes::TransformCollection(uint32_t index, const QOR4x4Matrix& matrix) {
  if (HasVolume(index)) _slots[index].matrix = matrix;
  return HasVolume(index);
}

bool Volumes::RemoveCollection(uint32_t index, const void* key) {
  const auto entry = _indices.find(key);
  if (entry == _indices.end() || entry->second != index) return false;
  _indices.erase(entry);
  _allocator.Free(index, 1);
  Detach(index);
  return true;
}

auto Volumes::GetCollection(uint32_t index) const -> const Collection& {
  static const Collection& none = *new Collection;
  return HasVolume(index) ? _collections[_slots[index].collection] : none;
}

void Volumes::IterateOnMatrices(MatrixIterator& iterator) const {
  for (const auto& [key, index] : _indices) {
    if (HasVolume(index)) iterator.VisitMatrix(index, _slots[index].matrix);
  }
}
