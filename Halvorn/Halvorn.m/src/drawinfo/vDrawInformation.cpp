/*
 * Builds, looks up and tears down what the draws of a rep refer to, in one block that holds the
 * object and, right behind it, the vectors of the pools asked for. Create fixes which pools exist
 * and files the index ranges of the maps in one flat vector, with sorted lists that point into it;
 * GetGPMap and GetLODGPMap later search those lists. Destroy and ReplaceDrawDesc first offer their
 * work to the scheduler, and do it at once only if it declines. The vertex assemblies held at the
 * end are destroyed with the object.
 */
#include "drawinfo/vDrawInformation.h"

#include <algorithm>

#include "Engine/VKLMath.h"
#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "System/QORMemoryGuard.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "drawinfo/vIVertexAssembly.h"

namespace {

// FindPool asserts that the vector of each record type has this size, so that pool offsets can be
// plain multiples of it.
constexpr size_t PoolSize = sizeof(QORPermanentVector<vGfxAttribGAS>);
// Has to stay as wide as the id field of GPList.
constexpr uint32_t IdBits = (1u << 25) - 1;

// Whatever a careless caller wrote into it is gone at the next request.
template <class T>
QORPermanentVector<T>& NoPool() {
  // One for each thread, so that threads which ask for absent pools at the same time don't share a
  // vector.
  static thread_local QORPermanentVector<T> empty;
  empty.clear();
  return empty;
}

}  // namespace

void* vDrawInformation::operator new(size_t size) noexcept {
  return QORVizAllocator::PermanentAllocate(size);
}
// Gives back the pools as well, as they lie in the same block as the object.
void vDrawInformation::operator delete(void* block) {
  QORVizAllocator::PermanentDeallocate(block);
}

template <class T>
QORPermanentVector<T>* vDrawInformation::FindPool(int8_t offset) const {
  static_assert(sizeof(QORPermanentVector<T>) == PoolSize);
  // The first byte behind the object is where the first pool starts.
  return offset < 0 ? nullptr
                    : reinterpret_cast<QORPermanentVector<T>*>(reinterpret_cast<char*>(&Self() + 1) + offset);
}

void vDrawInformation::ForEachPool(auto&& action) const {
  if (auto* const pool = FindPool<vGfxAttribGAS>(m_OffsetGASPool)) action(pool);
  if (auto* const pool = FindPool<vGfxAttribMat>(m_OffsetMatPool)) action(pool);
  if (auto* const pool = FindPool<vGfxAttribPoint>(m_OffsetPointPool)) action(pool);
  if (auto* const pool = FindPool<vGfxAttribSGXa>(m_OffsetSGXaPool)) action(pool);
}

vDrawInformation* vDrawInformation::Create(const std::vector<GPIdxMap>& maps, bool withGASPool,
                                           bool withMaterialPool, bool withPointPool, bool withSGXaPool) {
  const size_t pools = withGASPool + withMaterialPool + withPointPool + withSGXaPool;
  // Called directly, since a plain new expression would ask for the size of the object alone and
  // leave no room for the pools.
  void* const block = operator new(sizeof(vDrawInformation) + pools * PoolSize);
  if (!block) return QORMemoryGuard::NoMemory();
  auto* const info = ::new (block) vDrawInformation;
  size_t placed = 0;
  // The count rises only for a pool that is wanted, so no gaps arise: with just the GAS and point
  // pools the offsets are 0, -1, PoolSize and -1. With all four the last is 3 * PoolSize, which
  // must fit into int8_t.
  const auto place = [&](bool wanted) { return static_cast<int8_t>(wanted ? int(PoolSize * placed++) : -1); };
  info->m_OffsetGASPool = place(withGASPool);
  info->m_OffsetMatPool = place(withMaterialPool);
  info->m_OffsetPointPool = place(withPointPool);
  info->m_OffsetSGXaPool = place(withSGXaPool);
  // Works only once the offsets are set, because ForEachPool skips those that are -1. Until here
  // the memory of the pools is raw.
  info->ForEachPool([](auto* pool) { std::construct_at(pool); });
  info->StoreMaps(maps);
  return info;
}

vDrawInformation::vDrawInformation() = default;

vDrawInformation::~vDrawInformation() {
  ClearVertexAssemblies();
  // The pools are not members, so nothing else would run their destructors.
  ForEachPool([](auto* pool) { std::destroy_at(pool); });
}

void vDrawInformation::Destroy() {
  if (!QORVisualizationScheduler::DestroyDrawInformation(this)) ImmediateDestroy();
}

void vDrawInformation::ReplaceDrawDesc(DrawDesc& desc) {
  // The argument is emptied here, but _drawDesc changes only when the record is destroyed. The
  // record holds a bare pointer to this object, which must therefore still exist at that time.
  auto* const change = new vDrawDescDeferredDestroyer([this, next = std::exchange(desc, {})]() mutable {
    if (QORVisBaseEnv::GetCheckLifecycle() == 1)
      QORAssertFatal(QORVisualizationScheduler::GetReleasingCacheOfDestroyedElements() ||
                     !QORVisualizationScheduler::NeedDrawEvent());
    _drawDesc = std::move(next);
  });
  // Deleting the record runs the change, so without the scheduler the new lists hold on return.
  if (!QORVisualizationScheduler::DestroyDrawDescDeferredDestroyer(change)) delete change;
}

QORPermanentVector<vGfxAttribGAS>& vDrawInformation::GetGASPool() {
  return QORCheckTrue(m_OffsetGASPool >= 0) ? *FindPool<vGfxAttribGAS>(m_OffsetGASPool)
                                            : NoPool<vGfxAttribGAS>();
}

QORPermanentVector<vGfxAttribMat>& vDrawInformation::GetMaterialPool() {
  return QORCheckTrue(m_OffsetMatPool >= 0) ? *FindPool<vGfxAttribMat>(m_OffsetMatPool)
                                            : NoPool<vGfxAttribMat>();
}

QORPermanentVector<vGfxAttribPoint>& vDrawInformation::GetGASPointPool() {
  return QORCheckTrue(m_OffsetPointPool >= 0) ? *FindPool<vGfxAttribPoint>(m_OffsetPointPool)
                                              : NoPool<vGfxAttribPoint>();
}

QORPermanentVector<vGfxAttribSGXa>& vDrawInformation::GetSGXaAttribPool() {
  return QORCheckTrue(m_OffsetSGXaPool >= 0) ? *FindPool<vGfxAttribSGXa>(m_OffsetSGXaPool)
                                             : NoPool<vGfxAttribSGXa>();
}

// Goes to FindPool directly, so that an absent pool is not reported as it is by the methods that
// return a pool.
size_t vDrawInformation::GetPoolSize(DrawRecord::Pool pool) const {
  const auto size = [](const auto* found) { return found ? found->size() : 0; };
  switch (pool) {
    case DrawRecord::GASPool:
      return size(FindPool<vGfxAttribGAS>(m_OffsetGASPool));
    case DrawRecord::MaterialPool:
      return size(FindPool<vGfxAttribMat>(m_OffsetMatPool));
    case DrawRecord::PointPool:
      return size(FindPool<vGfxAttribPoint>(m_OffsetPointPool));
    case DrawRecord::SGXaPool:
      return size(FindPool<vGfxAttribSGXa>(m_OffsetSGXaPool));
    default:
      return 0;
  }
}

void vDrawInformation::StoreMaps(const std::vector<GPIdxMap>& maps) {
  const auto total = [](const GPIdxMap& map) {
    return map.m_IdxMap.size() + map.m_LODIdxMap.size() + map.m_SecondIdxMap.size() +
           map.m_SecondLODIdxMap.size();
  };
  size_t rangeCount = 0;
  for (const GPIdxMap& map : maps) rangeCount += total(map);
  // Only an estimate: filling up a short second vector adds ranges, and cutting long ones drops
  // some.
  _ranges.reserve(rangeCount);
  m_GPLists.reserve(std::ranges::count_if(maps, total));

  // A second vector that is too short is filled up with empty ranges.
  const auto store = [&](const std::vector<vIndexBufferRange>& ranges, size_t count) {
    // An empty vector takes no space at all, which is why the list has to record whether there is
    // a second one.
    if (ranges.empty()) return;
    _ranges.insert(_ranges.end(), ranges.data(), ranges.data() + std::min(count, ranges.size()));
    if (count > ranges.size()) _ranges.resize(_ranges.size() + count - ranges.size());
  };
  for (const GPIdxMap& map : maps) {
    if (total(map) == 0) continue;
    const auto count = static_cast<uint32_t>(map.m_IdxMap.size());
    const auto levels = static_cast<uint32_t>(std::min<size_t>(map.m_LODIdxMap.size(), MaxLODRanges));
    // The start is the size of _ranges before anything of this map is stored. The order of the
    // four calls below is what the lookups count on. With 3 ranges, 1 second range and 2 levels,
    // the second vector is filled up to 3, and the levels start at first + 3 * 2 = first + 6.
    m_GPLists.push_back({map.m_GPId & IdBits, levels & MaxLODRanges, !map.m_SecondIdxMap.empty(),
                         !map.m_SecondLODIdxMap.empty(), count, _ranges.size()});
    store(map.m_IdxMap, count);
    store(map.m_SecondIdxMap, count);
    store(map.m_LODIdxMap, levels);
    store(map.m_SecondLODIdxMap, levels);
  }
  const auto before = [](const GPList& a, const GPList& b) { return a.id < b.id; };
  // FindGPList needs this order. Sorting moves only the lists, so their positions in _ranges stay
  // right. Being stable, it keeps lists with the same identifier in the order of the maps, and the
  // first of them is the one found.
  if (!std::ranges::is_sorted(m_GPLists, before)) std::ranges::stable_sort(m_GPLists, before);
}

auto vDrawInformation::FindGPList(uint32_t id) const -> const GPList* {
  const auto found =
      std::ranges::partition_point(m_GPLists, [&](const GPList& each) { return each.id < id; });
  return found != m_GPLists.end() && found->id == id ? &*found : nullptr;
}

unsigned vDrawInformation::GetGPMap(uint32_t id, const vIndexBufferRange*& ranges,
                                    const vIndexBufferRange*& second) const {
  ranges = second = nullptr;
  const GPList* const found = FindGPList(id);
  // The count is 0 for a primitive that has only levels of detail.
  if (!found || found->count == 0) return 0;
  ranges = &_ranges[found->first];
  if (found->hasSecond) second = ranges + found->count;
  return found->count;
}

unsigned vDrawInformation::GetLODGPMap(uint32_t id, const vIndexBufferRange*& ranges,
                                       const vIndexBufferRange*& second) const {
  ranges = second = nullptr;
  const GPList* const found = FindGPList(id);
  if (!found || found->lodCount == 0) return 0;
  // Skips the plain ranges, and the second ones if they were stored.
  ranges = &_ranges[found->first + size_t{found->count} * (found->hasSecond ? 2 : 1)];
  if (found->hasSecondLOD) second = ranges + found->lodCount;
  return found->lodCount;
}

// Ignores null and an index beyond the end. The old assembly is overwritten without being
// destroyed, so the caller must fetch it beforehand.
void vDrawInformation::SetVertexAssembly(unsigned index, vIVertexAssembly* assembly) {
  if (assembly && index < _assemblies.size()) _assemblies[index] = assembly;
}

void vDrawInformation::ClearVertexAssemblies() {
  // The member is emptied first, so whatever Destroy calls back finds no assemblies that are being
  // destroyed.
  for (vIVertexAssembly* const assembly : std::exchange(_assemblies, {})) {
    if (assembly) assembly->Destroy();
  }
}

uint32_t vDrawInformation::GetShaderOption(unsigned index) const {
  const vIVertexAssembly* const assembly = GetVertexAssembly(index);
  return assembly ? assembly->GetShaderOptionsFlags() : NoShaderOption;
}

void vDrawInformation::PreserveGeometry() {
  for (unsigned i = 0; i < _assemblies.size(); ++i) {
    if (_assemblies[i]) _assemblies[i]->PreserveGeometry(this, i);
  }
}

void vDrawInformation::PreserveTouchedGeometry() {
  for (unsigned i = 0; i < _assemblies.size(); ++i) {
    if (_assemblies[i] && _assemblies[i]->IsTouched()) _assemblies[i]->PreserveGeometry(this, i);
  }
}

void vDrawInformation::UnloadVertexAssembliesFromGPU() {
  for (vIVertexAssembly* const assembly : _assemblies) {
    if (assembly) assembly->UnloadFromGPU();
  }
  // Reset only after the last assembly, so that IsSetToUnload gives the task to nobody else while
  // the loop runs.
  _unloading = false;
}

void vDrawInformation::SetOSBoundingBox(VKL::vBoxVolume* const& box) {
  // Resetting to the box already held would delete it and keep a dangling pointer.
  if (box != _box.get()) _box.reset(box);
}

uint64_t vDrawInformation::GetSizeInBytes() const {
  uint64_t size = sizeof(*this) + _drawDesc.GetSizeInBytes() + m_GPLists.size() * sizeof(GPList) +
                  _ranges.size() * sizeof(vIndexBufferRange) + _assemblies.size() * sizeof(void*);
  vIVertexAssembly::CountedBuffers counted;
  for (const vIVertexAssembly* const assembly : _assemblies) {
    if (assembly) size += assembly->GetSizeInBytes(counted);
  }
  // The vectors themselves are added because sizeof(*this) doesn't reach behind the object. The
  // front element is not evaluated inside sizeof, so an empty pool is fine.
  ForEachPool([&](const auto* pool) { size += PoolSize + pool->size() * sizeof(pool->front()); });
  return size;
}
