#pragma once

#include <atomic>
#include <mutex>

#include "System/QORMutex.h"
#include "System/QORResourceLock.h"
#include "composites/QORSGComposite.h"

class QORCompThreadLocalStorage;
class QORIOManager;
class QORSGCompositeRing;
class QORSGCompositesFactory;
class QORSGManager;
class QORSGOptionManager;
class QORSGPLMHelper;
class QORSGProfiler;
class QORSGResourcesManager;
class QORUnicodeString;

// The services of one use of the scene graph. Composite rings belong to a context, so that a rep carries
// different composites in different ones. Three contexts always exist and are found by number: -1 for what
// the render engine keeps on reps, 0 for everything by default, 1 for what must not mix with the latter.
// Others are made by hosts and may be given a number or be tied to a viewer. What they need to load data
// tells QORSGResourcesManager.
class QOR_EXPORT QORSGContext {
 public:
  static constexpr int RenderEngine = -1;
  static constexpr int Default = 0;
  static constexpr int Other = 1;

  // Context 0 for numbers without a context. Free of locks for the three built-in ones.
  static QORSGContext& Get(int id);
  // With one reference, which is the caller's.
  static QORSGContext* Create();
  // Both associations take over the caller's reference. Removing one, or replacing a context, doesn't release
  // the old one: it goes back to whoever asked for it.
  static HRESULT SetAssociation(int id, QORSGContext* context);
  static HRESULT RemoveAssociation(int id);
  static HRESULT SetExternalAssociation(const void* key, QORSGContext* context);
  static HRESULT RemoveExternalAssociation(const void* key, QORSGContext* context);
  static HRESULT GetExternalAssociation(const void* key, QORSGContext*& context);
  // The one that large models share, for as long as somebody holds it. With a reference for the caller.
  static QORSGContext* GetSharedLDHContext();
  // For the end of the process: stops the IO of the built-in contexts, whose jobs may ask for any context,
  // and drops all contexts, those that others hold aside.
  static void TerminateAllContexts();

  uint32_t AddRef();
  uint32_t Release();
  bool IsDefault() const;

  // Services that the context makes when they are first asked for.
  const QORCompositeTPtr<QORSGResourcesManager>& GetSGResourcesManager();
  const QORCompositeTPtr<QORSGCompositesFactory>& GetSGCompositesFactory();
  const QORCompositeTPtr<QORIOManager>& GetIOManager();
  const QORCompositeTPtr<QORCompThreadLocalStorage>& GetThreadLocalStorage();
  const QORCompositeTPtr<QORSGOptionManager>& GetSGOptionManager();
  const QORCompositeTPtr<QORSGProfiler>& GetSGProfiler();
  // Services of the host; null until it sets them.
  const QORCompositeTPtr<QORSGManager>& GetSGManager() const { return _sgManager; }
  const QORCompositeTPtr<QORSGPLMHelper>& GetSGPLMHelper() const { return _plmHelper; }

  // Null removes the service; E_FAIL when there was none.
  HRESULT SetSGResourcesManager(QORCompositeTPtr<QORSGResourcesManager> manager);
  HRESULT SetIOManager(QORCompositeTPtr<QORIOManager> manager);
  HRESULT SetThreadLocalStorage(QORCompositeTPtr<QORCompThreadLocalStorage> storage);
  HRESULT SetSGOptionManager(QORCompositeTPtr<QORSGOptionManager> manager);
  HRESULT SetSGProfiler(QORCompositeTPtr<QORSGProfiler> profiler);
  HRESULT SetSGManager(QORCompositeTPtr<QORSGManager> manager);
  HRESULT SetSGPLMHelper(QORCompositeTPtr<QORSGPLMHelper> helper);
  // Always E_FAIL: the factory can't be replaced.
  HRESULT SetSGCompositesFactory(QORCompositeTPtr<QORSGCompositesFactory> factory);

  // Any other service, found by its trait.
  HRESULT AddExtraManager(QORCompositeTPtr<QORSGComposite> manager);
  HRESULT GetExtraManager(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& manager);

  // Milliseconds of a clock that never goes back.
  int64_t GetTimeStamp() const;
  // Kept for older callers; nothing is logged.
  HRESULT LogError(const auto&...) { return S_FALSE; }

 private:
  QORSGContext();
  ~QORSGContext();
  QORSGContext(const QORSGContext&) = delete;
  QORSGContext& operator=(const QORSGContext&) = delete;

  static std::atomic<QORSGContext*>& BuiltIn(int id);
  static void MakeBuiltIn();
  template <class Service>
  HRESULT Replace(QORCompositeTPtr<Service>& current, QORCompositeTPtr<Service> service);
  template <class Default, class Service>
  const QORCompositeTPtr<Service>& Need(std::atomic<bool>& wasAsked, QORCompositeTPtr<Service>& service);

  // The built-in contexts, each with a reference. They come back when they are asked for after their end.
  static std::atomic<QORSGContext*> s_default, s_ovl, s_other;
  // Contexts by number and by viewer, each with a reference, beside their keys.
  static std::vector<QORSGContext*>&s_defaults, &s_defaultsExt;
  static std::vector<int>& s_defaultsIds;
  static std::vector<const void*>& s_defaultsExtIds;
  static QORResourceLock s_defaults_lock, s_defaultsExt_lock;
  static QORSGContext* s_sharedLDHContext;  // without a reference
  static QORMutex s_sharedLDHContext_lock;

  std::atomic<uint32_t> _references{1};
  QORCompositeTPtr<QORSGCompositeRing> _managers;
  QORCompositeTPtr<QORSGResourcesManager> _resourcesManager;
  QORCompositeTPtr<QORSGCompositesFactory> _factory;
  QORCompositeTPtr<QORIOManager> _ioManager;
  QORCompositeTPtr<QORCompThreadLocalStorage> _threadLocalStorage;
  QORCompositeTPtr<QORSGPLMHelper> _plmHelper;
  QORCompositeTPtr<QORSGOptionManager> _optionManager;
  QORCompositeTPtr<QORSGProfiler> _profiler;
  QORCompositeTPtr<QORSGManager> _sgManager;
  std::once_flag _factoryOnce, _storageOnce;
  std::atomic<bool> _resourcesAsked{false}, _ioAsked{false}, _optionsAsked{false}, _profilerAsked{false};
  QORMutex _mutex;  // for the pointers above, never while a service is called
};
