#include "base/QORVisualizationScheduler.h"

#include <mutex>
#include <thread>

#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "base/QORCacheOfDestroyedElements.h"
#include "textures/QORVisuContextManager.h"
#include "twod/HalvornToVisuFConnectTool.h"

using Cache = QORCacheOfDestroyedElements;
using HostTool = HalvornToVisuFConnectTool;

constinit std::atomic<QORVisualizationScheduler*> QORVisualizationScheduler::_pInstance{nullptr};
constinit std::atomic<Cache*> QORVisualizationScheduler::_s_pCurrentCache{nullptr};
constinit Cache* QORVisualizationScheduler::_s_pReleasingCache = nullptr;
constinit int16_t QORVisualizationScheduler::_s_cacheManuallyLocked = 0;
constinit std::atomic<QORVisuContextManager*> QORVisualizationScheduler::_pVisuContextManager{nullptr};

namespace {

constinit QORMutex cacheMutex;

// Held while the caches are used, but only while threads share the scheduler. A cache that destroys its
// objects may come back here on the same thread.
class CacheLock {
 public:
  CacheLock() {
    const QORVisualizationScheduler* const scheduler = QORVisualizationScheduler::GetInstance();
    if (scheduler && scheduler->GetMultithreadFlag() > 0) _lock = std::unique_lock(cacheMutex);
  }

 private:
  std::unique_lock<QORMutex> _lock;
};

int HandOver(Cache::Kind kind, void* object) {
  if (!object || !QORVisualizationScheduler::GetCacheOfDestroyedElements() || !Cache::CanKeep(kind)) return 0;
  const CacheLock lock;
  Cache* const cache = QORVisualizationScheduler::GetCacheOfDestroyedElements();
  if (!cache) return 0;
  cache->Add(kind, object);
  return 1;
}

bool IsStored(Cache::Kind kind, const void* object) {
  const CacheLock lock;
  return Cache::IsStoredInAnyCache(kind, object);
}

int16_t ReadMultithreadFlag() {
  if (QORGetEnv("MulProcModOn")) return 1;
  const QORRecord* const record = QORRecord::GetMain();
  const bool recording = record && (record->IsCapture() || record->IsReplay());
  return !recording && !QORGetEnv("MulProcModOff") && std::thread::hardware_concurrency() > 1;
}

}  // namespace

QORVisualizationScheduler* QORVisualizationScheduler::CreateInstance() {
  static constinit QORMutex creation;
  const std::lock_guard lock(creation);
  QORVisualizationScheduler* scheduler = GetInstance();
  if (!scheduler) {
    scheduler = new QORVisualizationScheduler;
    _pInstance.store(scheduler, std::memory_order_release);
  }
  return scheduler;
}

QORVisuContextManager* QORVisualizationScheduler::GetContextManager() {
  if (!GetInstance()) return nullptr;
  static QORVisuContextManager* const manager = _pVisuContextManager = new QORVisuContextManager;
  return manager;
}

QORVisualizationScheduler::QORVisualizationScheduler() : _multithread(ReadMultithreadFlag()) {
  HostTool::CreateQORFrameManager(_frameManager);
  _s_cacheManuallyLocked = 0;
}

QORVisualizationScheduler::~QORVisualizationScheduler() {
  if (_frameManager) HostTool::DeleteQORFrameManager(_frameManager);
  {
    const CacheLock lock;
    SetCurrentCache(nullptr);
    _s_cacheManuallyLocked = 0;
  }
  _pInstance = nullptr;
  HostTool::DeleteInstance_QORVisuIdleListener();
}

void QORVisualizationScheduler::Release() {
  if (--_references == 0) delete this;
}

void QORVisualizationScheduler::IncrementMultithreadFlag(int16_t delta) {
  const std::lock_guard lock(_mutex);
  _multithread = static_cast<int16_t>(_multithread + delta);
}

// Each kind: hand an object over, and ask whether it was.
#define QORSchedulerKind(Name, Type, Kind)                       \
  int QORVisualizationScheduler::Destroy##Name(Type* object) {   \
    return HandOver(Cache::Kind, object);                        \
  }                                                              \
  bool QORVisualizationScheduler::IsStored##Name(Type* object) { \
    return IsStored(Cache::Kind, object);                        \
  }                                                              \
  static_assert(true)

QORSchedulerKind(ACADdata, QORACADdata, ACADdata);
QORSchedulerKind(DrawDescDeferredDestroyer, vDrawDescDeferredDestroyer, DrawDescDeferredDestroyer);
QORSchedulerKind(DrawInformation, vDrawInformation, DrawInformation);
QORSchedulerKind(Filter, l_QORVisFilter, Filter);
QORSchedulerKind(GP, QORGraphicPrimitive, GP);
QORSchedulerKind(IBLParameters, QORMaterialIBLParameters, IBLParameters);
QORSchedulerKind(IVisTexture, IVisTexture, Texture);
QORSchedulerKind(MallocedFloat, float, MallocedFloat);
QORSchedulerKind(Material, QORGraphicMaterial, Material);
QORSchedulerKind(Material, VisMaterial, NewMaterial);
QORSchedulerKind(MaterialApplication, VisMaterialApplication, MaterialApplication);
QORSchedulerKind(NewedFloat, float, NewedFloat);
QORSchedulerKind(PrimitiveSet, QORVizPrimitiveSet, PrimitiveSet);
QORSchedulerKind(VertexAssembly, vIVertexAssembly, VertexAssembly);
QORSchedulerKind(VertexBuffer, QORVizVertexBuffer, VertexBuffer);
QORSchedulerKind(VisPrimitive, VisPrimitive, NewPrimitive);
QORSchedulerKind(VisRawBuffer, VisRawBuffer, RawBuffer);
QORSchedulerKind(VizPrimitive, QORVizPrimitive, VizPrimitive);

int QORVisualizationScheduler::RegisterGenericDelayedDestructor(std::function<void()> destructor) {
  const CacheLock lock;
  Cache* const cache = GetCacheOfDestroyedElements();
  if (!cache) return 0;
  cache->AddDelayedDestructor(std::move(destructor));
  return 1;
}

// Takes over a reference on the new cache and drops the current one. What that destroys finds no cache, and
// goes at once.
void QORVisualizationScheduler::SetCurrentCache(Cache* cache) {
  if (Cache* const former = _s_pCurrentCache.exchange(nullptr)) {
    _s_pReleasingCache = former;
    former->Release();
    _s_pReleasingCache = nullptr;
  }
  _s_pCurrentCache = cache;
}

void QORVisualizationScheduler::LockCachedDestructions() {
  if (!GetInstance()) return;
  const CacheLock lock;
  const bool isLocked = _s_cacheManuallyLocked != 0;
  if (GetCacheOfDestroyedElements()) {
    if (!isLocked) return;  // the host set it, and lets it go
  } else if (!isLocked) {
    SetCurrentCache(new Cache);
  }
  ++_s_cacheManuallyLocked;
}

void QORVisualizationScheduler::UnlockCachedDestructions() {
  if (!GetInstance()) return;
  const CacheLock lock;
  if (_s_cacheManuallyLocked > 0 && --_s_cacheManuallyLocked == 0) SetCurrentCache(nullptr);
}

Cache* QORVisualizationScheduler::RenewCacheOfDestroyedElements() {
  if (!GetInstance()) return nullptr;
  const CacheLock lock;
  if (_s_cacheManuallyLocked == 0) SetCurrentCache(new Cache);
  Cache* const cache = GetCacheOfDestroyedElements();
  if (cache) cache->AddRef();
  return cache;
}

void QORVisualizationScheduler::SetCacheOfDestroyedElements(Cache* cache) {
  if (!GetInstance()) return;
  const CacheLock lock;
  if (_s_cacheManuallyLocked != 0 || cache == GetCacheOfDestroyedElements()) return;
  if (cache) cache->AddRef();
  SetCurrentCache(cache);
}

uint32_t QORVisualizationScheduler::ReleaseSafelyCacheOfDestroyedElements(Cache* i_pCache) {
  QORAssertFatal(i_pCache);
  if (!GetInstance()) return ~0u;
  const CacheLock lock;
  Cache* const current = _s_pCurrentCache.exchange(nullptr);
  _s_pReleasingCache = i_pCache;
  const uint32_t count = i_pCache->Release();
  _s_pReleasingCache = nullptr;
  _s_pCurrentCache = current;
  return count;
}

void QORVisualizationScheduler::DrawRequest(QORGraphicWindow* window) {
  QORFrameManager* const manager = GetFrameManager();
  if (!manager || IsDrawLocked()) return;
  QORVisualizationDeferredScheduler* deferred = nullptr;
  HostTool::Get_QORVisualizationDeferredScheduler(deferred);
  if (deferred) HostTool::DrawRequest(deferred, window);
  HostTool::DrawRequest(manager, window);
}

void QORVisualizationScheduler::DrawDeferredRequest(QORGraphicWindow* window) {
  if (!GetInstance() || IsDrawLocked()) return;
  QORVisualizationDeferredScheduler* deferred = nullptr;
  HostTool::Get_QORVisualizationDeferredScheduler(deferred);
  if (deferred) HostTool::DrawDeferredRequest(deferred, window);
}

void QORVisualizationScheduler::DoDrawJob() {
  if (GetInstance()) HostTool::DoDrawJob(GetFrameManager());
}

bool QORVisualizationScheduler::NeedDrawEvent() {
  int needed = 0;
  if (GetInstance()) HostTool::NeedDrawEvent(GetFrameManager(), needed);
  return needed != 0;
}

void QORVisualizationScheduler::SetNewAlgoOnGW(QORGraphicWindow* window) {
  if (GetInstance()) HostTool::SetNewAlgoOnGW(GetFrameManager(), window);
}

void QORVisualizationScheduler::LockDrawRequest(int locked) {
  if (QORVisualizationScheduler* const scheduler = GetInstance()) scheduler->_drawLock = locked;
}

int QORVisualizationScheduler::IsDrawLocked() {
  const QORVisualizationScheduler* const scheduler = GetInstance();
  return scheduler ? scheduler->_drawLock : 0;
}

QORFrameManager* QORVisualizationScheduler::GetFrameManager() {
  const QORVisualizationScheduler* const scheduler = GetInstance();
  return scheduler ? scheduler->_frameManager : nullptr;
}
