#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "drawinfo/vDrawDesc.h"
#include "drawinfo/vGfxAttrib.h"

class vIVertexAssembly;
namespace VKL {
class vBoxVolume;
}

// What the render engine draws of a rep: vertex assemblies, the lists of draws over them, the looks that the
// draws refer to, and where the indices of each primitive lie. A drawable builds it on one thread; from then
// on renders only read it. It shares one block of memory with the vectors of the pools that it has.
class QOR_EXPORT vDrawInformation {
 public:
  using DrawDesc = vDrawDesc;
  using DrawRecord = ::DrawRecord;
  using DrawListHeader = ::DrawListHeader;
  using LODListHeader = ::LODListHeader;
  using ViewModeKey = ::ViewModeKey;
  enum LODMode : int {
    DefaultLODMode = 0,  // one level is drawn
    // All are: each holds other parts, of which the largest has the threshold for its radius. An engine may
    // leave out those that are too small to be seen.
    SizeClasses = 1
  };
  static constexpr unsigned MaxLODRanges = 15;
  static constexpr uint32_t NoShaderOption = 0xFFFFFFFF;

  // The ranges of one primitive, or of all elements of one semantic. A second vector, unless it is empty,
  // runs beside the first.
  struct GPIdxMap {
    uint32_t m_GPId = 0;
    std::vector<vIndexBufferRange> m_IdxMap, m_LODIdxMap, m_SecondIdxMap, m_SecondLODIdxMap;
  };

  // Null without memory.
  static vDrawInformation* Create(const std::vector<GPIdxMap>& maps, bool withGASPool, bool withMaterialPool,
                                  bool withPointPool, bool withSGXaPool);
  vDrawInformation(const vDrawInformation&) = delete;
  vDrawInformation& operator=(const vDrawInformation&) = delete;
  // Ends it, or leaves that to the scheduler while a frame may still draw it.
  void Destroy();

  // Draws.
  const DrawDesc& GetDrawDesc() const { return _drawDesc; }
  const QORPermanentVector<uint32_t>& GetDrawDescPool() const { return _drawDesc.GetDrawDescPool(); }
  std::pair<float, float> GetLevelRange(float value) const {
    return _lodMode == SizeClasses ? DrawDesc().GetLevelRange(value) : _drawDesc.GetLevelRange(value);
  }
  LODListHeader* AddDraws(ViewModeKey key, unsigned lodCount, const unsigned* drawCounts) {
    return _drawDesc.AddDraws(key, lodCount, drawCounts);
  }
  DrawListHeader* AddDraw(ViewModeKey key, unsigned drawCount) { return _drawDesc.AddDraw(key, drawCount); }
  const LODListHeader* NextDraw(unsigned& cursor, uint32_t viewMode) const {
    return _drawDesc.NextDraw(cursor, viewMode);
  }
  const LODListHeader* NextDraw(unsigned& cursor, ViewModeKey& key) const {
    return _drawDesc.NextDraw(cursor, key);
  }
  // The first swaps at once. The second empties its argument, but frames under way finish with the old lists.
  void AdoptDrawDesc(DrawDesc& desc) { std::swap(_drawDesc, desc); }
  void ReplaceDrawDesc(DrawDesc& desc);

  // Pools. Asking for one that was not wanted at creation is reported, and gives an empty vector.
  QORPermanentVector<vGfxAttribGAS>& GetGASPool();
  QORPermanentVector<vGfxAttribMat>& GetMaterialPool();
  QORPermanentVector<vGfxAttribPoint>& GetGASPointPool();
  QORPermanentVector<vGfxAttribSGXa>& GetSGXaAttribPool();
  const QORPermanentVector<vGfxAttribGAS>& GetGASPool() const { return Self().GetGASPool(); }
  const QORPermanentVector<vGfxAttribMat>& GetMaterialPool() const { return Self().GetMaterialPool(); }
  const QORPermanentVector<vGfxAttribPoint>& GetGASPointPool() const { return Self().GetGASPointPool(); }
  const QORPermanentVector<vGfxAttribSGXa>& GetSGXaAttribPool() const { return Self().GetSGXaAttribPool(); }
  // 0 for a pool that is absent. The four below don't check their index.
  size_t GetPoolSize(DrawRecord::Pool pool) const;
  vGfxAttribGAS GetGAS(unsigned index) const { return GetGASPool()[index]; }
  const vGfxAttribMat* GetMatAttrib(unsigned index) const { return &GetMaterialPool()[index]; }
  vGfxAttribPoint GetPointAttrib(unsigned index) const { return GetGASPointPool()[index]; }
  const vGfxAttribSGXa* GetSGXaAttrib(unsigned index) const { return &GetSGXaAttribPool()[index]; }

  // The number of ranges of a primitive, or of its levels of detail, and where they lie; null where there are
  // none.
  unsigned GetGPMap(uint32_t id, const vIndexBufferRange*& ranges, const vIndexBufferRange*& second) const;
  unsigned GetLODGPMap(uint32_t id, const vIndexBufferRange*& ranges, const vIndexBufferRange*& second) const;
  // The largest identifier that has ranges; 0 without any.
  uint32_t GetMaxSemantic() const { return m_GPLists.empty() ? 0 : m_GPLists.back().id; }

  // Vertex assemblies, which it takes over. One that is replaced goes back to the caller.
  unsigned GetNumVertexAssembly() const { return static_cast<unsigned>(_assemblies.size()); }
  // Null beyond the last one.
  vIVertexAssembly* GetVertexAssembly(unsigned index) const {
    return index < _assemblies.size() ? _assemblies[index] : nullptr;
  }
  void SetVertexAssembly(unsigned index, vIVertexAssembly* assembly);
  void PushVertexAssembly(vIVertexAssembly* assembly) { _assemblies.push_back(assembly); }
  void ClearVertexAssemblies();
  uint32_t GetShaderOption(unsigned index) const;
  // The rep is about to change: whoever still needs its geometry copies it now.
  void PreserveGeometry();
  // The same, but only of what a recorded frame may still have to draw.
  void PreserveTouchedGeometry();
  // The one who gets false has the task of unloading.
  bool IsSetToUnload() { return _unloading.exchange(true); }
  void UnloadVertexAssembliesFromGPU();

  LODMode GetLODMode() const { return _lodMode; }
  void SetLODMode(LODMode mode) { _lodMode = mode; }
  // In the frame of the rep; null for none. The box is taken over.
  const VKL::vBoxVolume* GetOSBoudingBox() const { return _box.get(); }
  void SetOSBoundingBox(VKL::vBoxVolume* const& box);
  bool GetUseDefaultVertexLayout() const { return _useDefaultVertexLayout; }
  void SetUseDefaultVertexLayout(bool use) { _useDefaultVertexLayout = use; }
  // A buffer that assemblies share counts once.
  uint64_t GetSizeInBytes() const;

  static void* operator new(size_t size) noexcept;
  static void operator delete(void* block);

 protected:
  friend class QORCacheOfDestroyedElements;
  vDrawInformation();
  virtual ~vDrawInformation();
  void ImmediateDestroy() { delete this; }

 private:
  // Its ranges, the second ones, and both again for the levels of detail follow one another.
  struct GPList {
    uint32_t id : 25, lodCount : 4, hasSecond : 1, hasSecondLOD : 1;
    uint32_t count;
    size_t first;  // in _ranges
  };

  vDrawInformation& Self() const { return const_cast<vDrawInformation&>(*this); }
  template <class T>
  QORPermanentVector<T>* FindPool(int8_t offset) const;
  void ForEachPool(auto&& action) const;
  void StoreMaps(const std::vector<GPIdxMap>& maps);
  const GPList* FindGPList(uint32_t id) const;

  DrawDesc _drawDesc;
  std::unique_ptr<VKL::vBoxVolume> _box;
  QORPermanentVector<vIVertexAssembly*> _assemblies;
  QORPermanentVector<GPList> m_GPLists;  // by rising identifier
  QORPermanentVector<vIndexBufferRange> _ranges;
  LODMode _lodMode = DefaultLODMode;
  bool _useDefaultVertexLayout = true;
  std::atomic<bool> _unloading{false};
  // In bytes behind the object; -1 for a pool that is absent.
  int8_t m_OffsetGASPool = -1, m_OffsetMatPool = -1, m_OffsetPointPool = -1, m_OffsetSGXaPool = -1;
};
using GPIdxMap = vDrawInformation::GPIdxMap;

// A change of what draw information draws, which waits for the end of the frames that draw the old state: it
// is made when the record is destroyed.
class vDrawDescDeferredDestroyer {
 public:
  explicit vDrawDescDeferredDestroyer(std::function<void()> replace) : _replace(std::move(replace)) {}
  vDrawDescDeferredDestroyer(const vDrawDescDeferredDestroyer&) = delete;
  vDrawDescDeferredDestroyer& operator=(const vDrawDescDeferredDestroyer&) = delete;
  ~vDrawDescDeferredDestroyer() { _replace(); }

 private:
  std::function<void()> _replace;
};
