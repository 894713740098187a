#include "base/QORVisualizationScheduler.h"

#include <algorithm>
#include <mutex>
#include <thread>
#include <utility>

#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "drawing/QORCacheOfDestroyedElements.h"
#include "textures/QORVisuContextManager.h"

using Cache = QORCacheOfDestroyedElements;
using HostTool = HalvornToVisuFConnectTool;

constinit std::atomic<QORVisualizationScheduler*> QORVisualizationScheduler::_pInstance{nullptr};
constinit std::atomic<Cache*> QORVisualizationScheduler::_s_pCurrentCache{nullptr};
constinit Cache* QORVisualizationScheduler::_s_pReleasingCache = nullptr;
constinit Cache* QORVisualizationScheduler::_s_pFormerCache = nullptr;
constinit std::atomic<QORVisuContextManager*> QORVisualizationScheduler::_pVisuContextManager{nullptr};

constinit QORMutex QORVisualizationScheduler::_s_mutex;

// Held while the caches are used, but only while threads share the scheduler. A cache that destroys its
// objects may come back here on the same thread.
class QORVisualizationScheduler::CacheLock {
 public:
  CacheLock() {
    const QORVisualizationScheduler* const scheduler = GetInstance();
    if (scheduler && scheduler->GetMultithreadFlag() > 0) _lock = std::unique_lock(_s_mutex);
  }

 private:
  std::unique_lock<QORMutex> _lock;
};

struct QORVisualizationScheduler::Frame {
  std::thread::id thread;
  const Cache* cache;  // that was current when the frame began
};

std::vector<QORVisualizationScheduler::Frame>& QORVisualizationScheduler::GetFrames() {
  static auto* const frames = new std::vector<Frame>;
  return *frames;
}

namespace {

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
}

QORVisualizationScheduler::~QORVisualizationScheduler() {
  if (_frameManager) HostTool::DeleteQORFrameManager(_frameManager);
  {
    const CacheLock lock;
    GetFrames().clear();
    EndFormerCache();
    __SetCacheOfDestroyedElements(nullptr);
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

// Asks for the cache under the lock only: while one is released none is current, although a frame may be
// under way.
template <class Object>
int QORVisualizationScheduler::HandOver(Object* object, void (Cache::*add)(Object*)) {
  if (!object) return 0;
  const CacheLock lock;
  Cache* const cache = GetCacheOfDestroyedElements();
  if (!cache) return 0;
  (cache->*add)(object);
  return 1;
}

// Each kind: hand an object over, and ask whether it was.
#define QORSchedulerKind(Name, Type, Add, Query)                 \
  int QORVisualizationScheduler::Destroy##Name(Type* object) {   \
    return HandOver(object, &Cache::Add);                        \
  }                                                              \
  bool QORVisualizationScheduler::IsStored##Name(Type* object) { \
    return Cache::Query(object);                                 \
  }                                                              \
  static_assert(true)

QORSchedulerKind(ACADdata, QORACADdata, AddACADdata, IsStoredInAnyCache);
QORSchedulerKind(DrawDescDeferredDestroyer, vDrawDescDeferredDestroyer, AddDrawDescDeferredDestroyer,
                 IsStoredInAnyCache);
QORSchedulerKind(DrawInformation, vDrawInformation, AddDrawInformation, IsStoredInAnyCache);
QORSchedulerKind(Filter, l_QORVisFilter, AddFilter, IsStoredInAnyCache);
QORSchedulerKind(GP, QORGraphicPrimitive, AddGP, IsStoredInAnyCache);
QORSchedulerKind(IBLParameters, QORMaterialIBLParameters, AddIBLParameters, IsStoredInAnyCache);
QORSchedulerKind(IVisTexture, IVisTexture, AddIVisTexture, IsStoredInAnyCache);
QORSchedulerKind(MallocedFloat, float, AddMallocedFloat, IsStoredInAnyCacheMallocedFloat);
QORSchedulerKind(Material, QORGraphicMaterial, AddMaterial, IsStoredInAnyCache);
QORSchedulerKind(Material, VisMaterial, AddMaterial, IsStoredInAnyCache);
QORSchedulerKind(MaterialApplication, VisMaterialApplication, AddMaterialApplication, IsStoredInAnyCache);
QORSchedulerKind(NewedFloat, float, AddNewedFloat, IsStoredInAnyCacheNewedFloat);
QORSchedulerKind(PrimitiveSet, QORVizPrimitiveSet, AddPrimitiveSet, IsStoredInAnyCache);
QORSchedulerKind(VertexAssembly, vIVertexAssembly, AddVertexAssembly, IsStoredInAnyCache);
QORSchedulerKind(VertexBuffer, QORVizVertexBuffer, AddVertexBuffer, IsStoredInAnyCache);
QORSchedulerKind(VisPrimitive, VisPrimitive, AddVisPrimitive, IsStoredInAnyCache);
QORSchedulerKind(VisRawBuffer, VisRawBuffer, AddRawBuffer, IsStoredInAnyCache);
QORSchedulerKind(VizPrimitive, QORVizPrimitive, AddVizPrimitive, IsStoredInAnyCache);

int QORVisualizationScheduler::RegisterGenericDelayedDestructor(std::function<void()> destructor) {
  const CacheLock lock;
  Cache* const cache = GetCacheOfDestroyedElements();
  if (!cache) return 0;
  cache->AddDelayedDestructor(std::move(destructor));
  return 1;
}

// What the cache destroys finds no current one, and goes at once.
uint32_t QORVisualizationScheduler::__ReleaseCacheOfDestroyedElements(Cache* cache) {
  _s_pCurrentCache = nullptr;
  if (!cache) return ~0u;
  _s_pReleasingCache = cache;
  const uint32_t count = cache->Release();
  _s_pReleasingCache = nullptr;
  return count;
}

void QORVisualizationScheduler::__SetCacheOfDestroyedElements(Cache* cache) {
  if (cache) cache->AddRef();
  __ReleaseCacheOfDestroyedElements(GetCacheOfDestroyedElements());
  _s_pCurrentCache = cache;
}

void QORVisualizationScheduler::OpenNewCache() {
  __SetCacheOfDestroyedElements(nullptr);
  _s_pCurrentCache = new Cache;
}

void QORVisualizationScheduler::LockCachedDestructions() {
  if (!GetInstance()) return;
  const CacheLock lock;
  Cache* const cache = GetCacheOfDestroyedElements();
  if (GetFrames().empty()) {
    if (cache) return;  // the host set it, and lets it go
    OpenNewCache();
  } else if (!_s_pFormerCache && cache && !cache->IsEmpty()) {
    _s_pFormerCache = cache;
    _s_pCurrentCache = new Cache;
  }
  GetFrames().push_back({std::this_thread::get_id(), GetCacheOfDestroyedElements()});
}

void QORVisualizationScheduler::UnlockCachedDestructions() {
  if (!GetInstance()) return;
  const CacheLock lock;
  std::vector<Frame>& frames = GetFrames();
  if (frames.empty()) return;
  const auto own =
      std::ranges::find(frames.rbegin(), frames.rend(), std::this_thread::get_id(), &Frame::thread);
  frames.erase(own == frames.rend() ? frames.begin() : std::next(own).base());
  if (!std::ranges::count(frames, _s_pFormerCache, &Frame::cache)) EndFormerCache();
  if (frames.empty()) __SetCacheOfDestroyedElements(nullptr);
}

// Frames under way may still use what it lets go of: that goes to the current one.
void QORVisualizationScheduler::EndFormerCache() {
  if (!_s_pFormerCache) return;
  _s_pReleasingCache = std::exchange(_s_pFormerCache, nullptr);
  _s_pReleasingCache->Release();
  _s_pReleasingCache = nullptr;
}

Cache* QORVisualizationScheduler::RenewCacheOfDestroyedElements() {
  if (!GetInstance()) return nullptr;
  const CacheLock lock;
  if (GetFrames().empty()) OpenNewCache();
  Cache* const cache = GetCacheOfDestroyedElements();
  if (cache) cache->AddRef();
  return cache;
}

void QORVisualizationScheduler::SetCacheOfDestroyedElements(Cache* cache) {
  if (!GetInstance()) return;
  const CacheLock lock;
  if (!GetFrames().empty() || cache == GetCacheOfDestroyedElements()) return;
  __SetCacheOfDestroyedElements(cache);
}

uint32_t QORVisualizationScheduler::ReleaseSafelyCacheOfDestroyedElements(Cache* i_pCache) {
  QORAssertFatal(i_pCache);
  if (!GetInstance()) return ~0u;
  const CacheLock lock;
  Cache* const current = GetCacheOfDestroyedElements();
  const uint32_t count = __ReleaseCacheOfDestroyedElements(i_pCache);
  // The last reference may have been the scheduler's own.
  if (current != i_pCache || count != 0) _s_pCurrentCache = current;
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
