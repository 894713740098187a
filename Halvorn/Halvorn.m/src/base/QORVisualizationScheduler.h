#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <vector>

#include "System/QORMutex.h"

class IVisTexture;
class QORACADdata;
class QORCacheOfDestroyedElements;
class QORFrameManager;
class QORGraphicMaterial;
class QORGraphicPrimitive;
class QORGraphicWindow;
class QORMaterialIBLParameters;
class QORSupport;
class QORVizPrimitive;
class QORVizPrimitiveSet;
class QORVizResourcePool;
class QORVizVertexBuffer;
class QORVisuContextManager;
class VisMaterial;
class VisMaterialApplication;
class VisPrimitive;
class VisRawBuffer;
class l_QORVisFilter;
class vDrawDescDeferredDestroyer;
class vIVertexAssembly;
class vDrawInformation;

// Deferred destruction: keeps graphic objects alive that a frame under way may still use, and passes draw
// requests on to the host. Whoever wants to destroy such an object hands it over with its Destroy operation:
// 1 means that the object goes with the current cache, 0 that the caller destroys it now. A cache is open
// while destructions are locked, or while a host has set one. It waits only for frames that began before
// another one followed it.
class QOR_EXPORT QORVisualizationScheduler {
 public:
  static QORVisualizationScheduler* CreateInstance();
  // Null before CreateInstance.
  static QORVisualizationScheduler* GetInstance() { return _pInstance.load(std::memory_order_acquire); }
  // Counted from 0: the last Release deletes it.
  void AddRef() { ++_references; }
  void Release();

  // Above 0, threads share the scheduler.
  int16_t GetMultithreadFlag() const { return _multithread.load(std::memory_order_relaxed); }
  void IncrementMultithreadFlag(int16_t delta);

  static int DestroyACADdata(QORACADdata* object);
  static int DestroyDrawDescDeferredDestroyer(vDrawDescDeferredDestroyer* object);
  static int DestroyDrawInformation(vDrawInformation* object);
  static int DestroyFilter(l_QORVisFilter* object);
  static int DestroyGP(QORGraphicPrimitive* object);
  static int DestroyIBLParameters(QORMaterialIBLParameters* object);
  static int DestroyIVisTexture(IVisTexture* object);
  static int DestroyMallocedFloat(float* array);
  static int DestroyMaterial(QORGraphicMaterial* object);
  static int DestroyMaterial(VisMaterial* object);
  static int DestroyMaterialApplication(VisMaterialApplication* object);
  static int DestroyNewedFloat(float* array);
  static int DestroyPrimitiveSet(QORVizPrimitiveSet* object);
  static int DestroyVertexAssembly(vIVertexAssembly* object);
  static int DestroyVertexBuffer(QORVizVertexBuffer* object);
  static int DestroyVisPrimitive(VisPrimitive* object);
  static int DestroyVisRawBuffer(VisRawBuffer* object);
  static int DestroyVizPrimitive(QORVizPrimitive* object);
  // 1 when the function will run with the cache, 0 when it was dropped.
  static int RegisterGenericDelayedDestructor(std::function<void()> destructor);

  // Whether any cache holds the object.
  static bool IsStoredACADdata(QORACADdata* object);
  static bool IsStoredDrawDescDeferredDestroyer(vDrawDescDeferredDestroyer* object);
  static bool IsStoredDrawInformation(vDrawInformation* object);
  static bool IsStoredFilter(l_QORVisFilter* object);
  static bool IsStoredGP(QORGraphicPrimitive* object);
  static bool IsStoredIBLParameters(QORMaterialIBLParameters* object);
  static bool IsStoredIVisTexture(IVisTexture* object);
  static bool IsStoredMallocedFloat(float* array);
  static bool IsStoredMaterial(QORGraphicMaterial* object);
  static bool IsStoredMaterial(VisMaterial* object);
  static bool IsStoredMaterialApplication(VisMaterialApplication* object);
  static bool IsStoredNewedFloat(float* array);
  static bool IsStoredPrimitiveSet(QORVizPrimitiveSet* object);
  static bool IsStoredVertexAssembly(vIVertexAssembly* object);
  static bool IsStoredVertexBuffer(QORVizVertexBuffer* object);
  static bool IsStoredVisPrimitive(VisPrimitive* object);
  static bool IsStoredVisRawBuffer(VisRawBuffer* object);
  static bool IsStoredVizPrimitive(QORVizPrimitive* object);

  // Frames bracket their work with these; pairs may nest. What was handed over goes with the last frame that
  // may know it.
  static void LockCachedDestructions();
  static void UnlockCachedDestructions();
  // For a host that decides itself when a filled cache is let go. The first answers a cache with a reference
  // for the caller. None of them replaces a locked cache.
  static QORCacheOfDestroyedElements* RenewCacheOfDestroyedElements();
  static void SetCacheOfDestroyedElements(QORCacheOfDestroyedElements* cache);
  static uint32_t ReleaseSafelyCacheOfDestroyedElements(QORCacheOfDestroyedElements* cache);
  // None is current for a thread that destroys by the last of them. The second is what this thread destroys.
  static QORCacheOfDestroyedElements* GetCacheOfDestroyedElements();
  static QORCacheOfDestroyedElements* GetReleasingCacheOfDestroyedElements();

  // Requests to the host's frame manager.
  static void DrawRequest(QORGraphicWindow* window);
  static void DrawDeferredRequest(QORGraphicWindow* window);
  static void DoDrawJob();
  static bool NeedDrawEvent();
  static void SetNewAlgoOnGW(QORGraphicWindow* window);
  // While locked, draw requests are dropped.
  static void LockDrawRequest(int locked);
  static int IsDrawLocked();
  static QORFrameManager* GetFrameManager();
  void Draw(QORSupport*) {}

  // Created when first asked for; null before CreateInstance.
  static QORVisuContextManager* GetContextManager();
  static QORVisuContextManager* GetVisuContextManager() { return GetContextManager(); }
  // Creates none.
  static QORVisuContextManager* IsThereAContextManager() { return _pVisuContextManager; }
  QORVizResourcePool* GetResourcePool() { return nullptr; }

 private:
  QORVisualizationScheduler();
  virtual ~QORVisualizationScheduler();

  static std::atomic<QORVisualizationScheduler*> _pInstance;
  // Holds a reference.
  static std::atomic<QORCacheOfDestroyedElements*> _s_pCurrentCache;
  // The one before, with a reference, as long as a frame needs it.
  static QORCacheOfDestroyedElements* _s_pFormerCache;
  static std::atomic<QORVisuContextManager*> _pVisuContextManager;
  static QORMutex _s_mutex;
  struct Frame;
  // Those under way.
  static std::vector<Frame>& GetFrames();

  // These take no lock, and don't ask whether the current cache is locked.
  static void __SetCacheOfDestroyedElements(QORCacheOfDestroyedElements* cache);
  static uint32_t __ReleaseCacheOfDestroyedElements(QORCacheOfDestroyedElements* cache);
  // Ends frames, and the caches that no other one needs. False from `end` for none.
  template <class End>
  static void EndFrames(End end);
  template <class Object>
  static int HandOver(Object* object, void (QORCacheOfDestroyedElements::*add)(Object*));

  QORFrameManager* _frameManager = nullptr;
  QORMutex _mutex;  // guards changes of the flag below
  std::atomic<int16_t> _multithread{0};
  int32_t _references = 0;
  int32_t _drawLock = 0;
};

// One such pair around a scope. The first one creates the scheduler.
class QOR_EXPORT QORFrameScope {
 public:
  QORFrameScope() {
    QORVisualizationScheduler::CreateInstance();
    QORVisualizationScheduler::LockCachedDestructions();
  }
  QORFrameScope(const QORFrameScope&) = delete;
  QORFrameScope& operator=(const QORFrameScope&) = delete;
  ~QORFrameScope() { QORVisualizationScheduler::UnlockCachedDestructions(); }
};
