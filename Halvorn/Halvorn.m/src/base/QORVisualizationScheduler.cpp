/*
 * Defers the destruction of graphic objects while frames run, and passes draw requests on to the
 * host's tool. LockCachedDestructions opens a frame and provides a current cache, the Destroy
 * methods put objects into it, and UnlockCachedDestructions closes the frame and releases what no
 * frame needs any more. Besides the current cache there may be a former one, on which older frames
 * still rely. A host can set a cache of its own while no frame is open. Frames and hand-overs
 * share one lock.
 */
#include "base/QORVisualizationScheduler.h"

#include <algorithm>
#include <mutex>
#include <new>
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
constinit Cache* QORVisualizationScheduler::_s_pFormerCache = nullptr;
constinit std::atomic<QORVisuContextManager*> QORVisualizationScheduler::_pVisuContextManager{nullptr};

// Held while the caches are used. A cache that a host lets go may come back here on the same thread.
constinit QORMutex QORVisualizationScheduler::_s_mutex;

using Lock = std::lock_guard<QORMutex>;

struct QORVisualizationScheduler::Frame {
  std::thread::id thread;
  const Cache* cache;  // that was current when the frame began
};

// Callers hold _s_mutex. The vector is not deleted, so it stays usable while static objects are
// destroyed.
std::vector<QORVisualizationScheduler::Frame>& QORVisualizationScheduler::GetFrames() {
  static auto* const frames = new std::vector<Frame>;
  return *frames;
}

namespace {

constinit thread_local Cache* releasing = nullptr;
constinit thread_local bool destroysAtOnce = false;  // whatever that one leads to

}  // namespace

Cache* QORVisualizationScheduler::GetCacheOfDestroyedElements() {
  return destroysAtOnce ? nullptr : _s_pCurrentCache.load(std::memory_order_acquire);
}

Cache* QORVisualizationScheduler::GetReleasingCacheOfDestroyedElements() {
  return releasing;
}

namespace {

// The order of the tests sets the priority: MulProcModOn wins even in a recorded or replayed
// session, which otherwise gets 0 whatever the hardware.
int16_t ReadMultithreadFlag() {
  if (QORGetEnv("MulProcModOn")) return 1;
  const QORRecord* const record = QORRecord::GetMain();
  const bool recording = record && (record->IsCapture() || record->IsReplay());
  return !recording && !QORGetEnv("MulProcModOff") && std::thread::hardware_concurrency() > 1;
}

}  // namespace

// The instance is looked up again under the lock, so two threads that call together get one
// scheduler. It is stored only once its constructor has finished.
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

// The caches are taken in the same lock, as a frame that begins meanwhile must not rely on one that goes.
// They end without it: destructors of a host may wait for threads that let go of something, too. What they
// lead to goes with the current cache, if a frame has begun.
template <class End>
void QORVisualizationScheduler::EndFrames(End end) {
  Cache *former = nullptr, *current = nullptr;
  {
    const Lock lock(_s_mutex);
    std::vector<Frame>& frames = GetFrames();
    if (!end(frames)) return;
    // Example: frame A begins with cache 1 and fills it, then frame B begins, which makes cache 1
    // the former and cache 2 the current one. When A ends, no frame names cache 1, and it goes
    // while B still runs. If it changes drawings, it waits until B has ended too.
    const bool isInUse = std::ranges::count(frames, _s_pFormerCache, &Frame::cache) != 0;
    if (_s_pFormerCache && !isInUse && (frames.empty() || !_s_pFormerCache->ChangesDrawings()))
      former = std::exchange(_s_pFormerCache, nullptr);
    // With no frame left, the Destroy methods return 0 until a frame begins or a host provides a
    // cache.
    if (frames.empty()) current = _s_pCurrentCache.exchange(nullptr);
  }
  __ReleaseCacheOfDestroyedElements(former);
  __ReleaseCacheOfDestroyedElements(current);
}

// Clearing the frames makes EndFrames take both caches, whichever threads still have frames open.
// _pInstance is reset only after their release.
QORVisualizationScheduler::~QORVisualizationScheduler() {
  if (_frameManager) HostTool::DeleteQORFrameManager(_frameManager);
  EndFrames([](std::vector<Frame>& frames) {
    frames.clear();
    return true;
  });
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

// Destructors hand things over. What finds no memory then is never destroyed.
static int Add(auto add) {
  try {
    add();
  } catch (const std::bad_alloc&) {
  }
  return 1;
}

// Answers 0 when there is no object or no current cache, and then has kept nothing. The lock spans
// both the look at the cache and the adding, as EndFrames could otherwise take that cache out and
// release it in between.
template <class Object>
int QORVisualizationScheduler::HandOver(Object* object, void (Cache::*add)(Object*)) {
  if (!object) return 0;
  const Lock lock(_s_mutex);
  Cache* const cache = GetCacheOfDestroyedElements();
  if (!cache) return 0;
  return Add([&] { (cache->*add)(object); });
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
// NewedFloat takes float pointers too, so the type can't choose the query and each of the two
// names its own.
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
  const Lock lock(_s_mutex);
  Cache* const cache = GetCacheOfDestroyedElements();
  if (!cache) return 0;
  return Add([&] { cache->AddDelayedDestructor(std::move(destructor)); });
}

// The previous value of releasing is put back because one release can lead to another on the same
// thread. ~0u means that there was no cache, unlike 0, which means that the last reference went.
uint32_t QORVisualizationScheduler::__ReleaseCacheOfDestroyedElements(Cache* cache) {
  if (!cache) return ~0u;
  Cache* const outer = std::exchange(releasing, cache);
  const uint32_t count = cache->Release();
  releasing = outer;
  return count;
}

void QORVisualizationScheduler::__SetCacheOfDestroyedElements(Cache* cache) {
  // The new reference comes before the old one goes, as setting the current cache again could
  // otherwise drop its last reference.
  if (cache) cache->AddRef();
  __ReleaseCacheOfDestroyedElements(_s_pCurrentCache.exchange(cache));
}

void QORVisualizationScheduler::LockCachedDestructions() {
  if (!GetInstance()) return;
  const Lock lock(_s_mutex);
  Cache* const cache = _s_pCurrentCache;
  if (cache && GetFrames().empty()) return;  // the host set it, and lets it go
  // A current cache that already holds something moves to the former place, so that it can go when
  // the older frames end. With that place taken, or the current cache still empty, the new frame
  // shares the current cache.
  const bool isFull = cache && !_s_pFormerCache && !cache->IsEmpty();
  if (isFull) _s_pFormerCache = cache;
  if (isFull || !cache) _s_pCurrentCache = new Cache;
  GetFrames().push_back({std::this_thread::get_id(), _s_pCurrentCache});
}

void QORVisualizationScheduler::UnlockCachedDestructions() {
  if (!GetInstance()) return;
  EndFrames([](std::vector<Frame>& frames) {
    if (frames.empty()) return false;
    // Picks the latest frame of this thread. With frames of threads A, B, A, B, a call on A finds
    // the third; a reverse iterator's base lies one past its element, so next(own).base() points
    // at that frame, and A, B, B remain.
    const auto own =
        std::ranges::find(frames.rbegin(), frames.rend(), std::this_thread::get_id(), &Frame::thread);
    // Of those of other threads, the last one to begin has the least to lose.
    frames.erase(own == frames.rend() ? std::prev(frames.end()) : std::next(own).base());
    return true;
  });
}

// The caller gets a reference of its own and must release it. While frames are open, the current
// cache is not replaced, as they rely on it, and the caller shares it.
Cache* QORVisualizationScheduler::RenewCacheOfDestroyedElements() {
  if (!GetInstance()) return nullptr;
  const Lock lock(_s_mutex);
  if (GetFrames().empty()) __ReleaseCacheOfDestroyedElements(_s_pCurrentCache.exchange(new Cache));
  Cache* const cache = _s_pCurrentCache;
  if (cache) cache->AddRef();
  return cache;
}

void QORVisualizationScheduler::SetCacheOfDestroyedElements(Cache* cache) {
  if (!GetInstance()) return;
  const Lock lock(_s_mutex);
  // Ignored while frames are open, and for the cache that is already current, which gets no
  // further reference.
  if (GetFrames().empty() && cache != _s_pCurrentCache) __SetCacheOfDestroyedElements(cache);
}

uint32_t QORVisualizationScheduler::ReleaseSafelyCacheOfDestroyedElements(Cache* i_pCache) {
  QORAssertFatal(i_pCache);
  if (!GetInstance()) return ~0u;
  const Lock lock(_s_mutex);
  // Only this thread sees no current cache now, so what the destructors hand over is answered with
  // 0 instead of going into the cache of a running frame.
  const bool outer = std::exchange(destroysAtOnce, true);
  const uint32_t count = __ReleaseCacheOfDestroyedElements(i_pCache);
  destroysAtOnce = outer;
  // The last reference may have been the scheduler's own.
  if (count == 0 && _s_pCurrentCache == i_pCache) _s_pCurrentCache = nullptr;
  return count;
}

// The deferred scheduler, if the host has one, hears of the request before the frame manager. A
// request made while drawing is locked is dropped, not kept for later.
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

// The value replaces the former one and is not counted, so a single 0 lifts the lock however often
// it was set.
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
