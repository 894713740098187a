/*
 * Manages the contexts of the process and the services of each. Three built-in contexts are made
 * together on first demand; others are registered under a number or an external key, and unknown
 * numbers lead to the default context. A context makes most services when they are first asked
 * for, unless a setter was quicker, and also puts them into the ring _managers, where they are
 * found by trait. Contexts count their references, and TerminateAllContexts drops the registered
 * ones before the built-in ones.
 */
#include "composites/QORSGContext.h"

#include <algorithm>
#include <chrono>
#include <ranges>
#include <shared_mutex>
#include <vector>

#include "base/QORPermanent.h"
#include "composites/QORCompThreadLocalStorage.h"
#include "composites/QORSGCompositeRingManagerImpl.h"
#include "composites/QORSGCompositesFactoryDefaultImpl.h"
#include "composites/QORSGManager.h"
#include "composites/QORSGOptionManager.h"
#include "composites/QORSGPLMHelper.h"
#include "composites/QORSGProfiler.h"
#include "io/QORIOManagerDefaultImpl.h"
#include "io/QORSGResourcesManagerDefaultImpl.h"

namespace {

using Lock = std::lock_guard<QORMutex>;

using Contexts = std::vector<QORSGContext*>;

// Works on contexts and the keys beside them, under their lock.
template <class Key>
struct Associations {
  // Neither this nor Remove touches a reference count. Clear does release each context, so an
  // entry has to stand for a reference that may be given up then.
  void Set(Key key, QORSGContext* context) {
    const std::lock_guard guard(lock);
    const size_t i = Find(key);
    if (i < keys.size()) {
      contexts[i] = context;
    } else {
      keys.push_back(key);
      contexts.push_back(context);
    }
  }

  // Only while the key has this context, unless that is null.
  void Remove(Key key, const QORSGContext* context) {
    const std::lock_guard guard(lock);
    const size_t i = Find(key);
    if (i == keys.size() || (context && contexts[i] != context)) return;
    keys.erase(keys.begin() + i);
    contexts.erase(contexts.begin() + i);
  }

  QORSGContext* Get(Key key) {
    const std::shared_lock guard(lock);
    const size_t i = Find(key);
    return i < keys.size() ? contexts[i] : nullptr;
  }

  // The contexts end outside of the lock.
  void Clear() {
    Contexts former;
    {
      const std::lock_guard guard(lock);
      former.swap(contexts);
      keys.clear();
    }
    // A Release may delete the context, and its destructor calls services. If one of them looked
    // up a context here under the lock, it would wait forever.
    for (QORSGContext* const context : former) {
      if (context) context->Release();
    }
  }

  // Gives keys.size() for an unknown key.
  size_t Find(Key key) const { return std::ranges::find(keys, key) - keys.begin(); }

  // keys[i] belongs to contexts[i], so both vectors must grow and shrink together.
  std::vector<Key>& keys;
  Contexts& contexts;
  QORResourceLock& lock;
};
template <class Key>
Associations(std::vector<Key>&, Contexts&, QORResourceLock&) -> Associations<Key>;

// Other libraries drop their contexts late.
constinit QORPermanent<Contexts> numbered, external;
constinit QORPermanent<std::vector<int>> numbers;
constinit QORPermanent<std::vector<const void*>> viewers;
constinit QORMutex builtInMutex;

// The default one is made first and ends last: the others fall back on it.
constexpr int BuiltInIds[] = {QORSGContext::Default, QORSGContext::RenderEngine, QORSGContext::Other};

}  // namespace

constinit std::atomic<QORSGContext*> QORSGContext::s_default, QORSGContext::s_ovl, QORSGContext::s_other;
// constinit has these references bound before any dynamic initialization, so constructors of
// global objects may already ask for contexts.
constinit Contexts& QORSGContext::s_defaults = numbered.value;
constinit Contexts& QORSGContext::s_defaultsExt = external.value;
constinit std::vector<int>& QORSGContext::s_defaultsIds = numbers.value;
constinit std::vector<const void*>& QORSGContext::s_defaultsExtIds = viewers.value;
constinit QORResourceLock QORSGContext::s_defaults_lock, QORSGContext::s_defaultsExt_lock;
constinit QORSGContext* QORSGContext::s_sharedLDHContext = nullptr;
constinit QORMutex QORSGContext::s_sharedLDHContext_lock;

QORSGContext::QORSGContext() : _managers(new QORSGCompositeRingManagerImpl(*this)) {}

QORSGContext::~QORSGContext() {
  // Nothing can know of this context before there is a default one.
  QORSGContext* const defaultContext = s_default;
  if (defaultContext && defaultContext != this) {
    if (const auto& resources = defaultContext->GetSGResourcesManager()) resources->ClearForContext(this);
    if (defaultContext->_plmHelper) defaultContext->_plmHelper->ForgetContext(this);
  }
  if (!_sgManager) return;
  // Lives until the end of the destructor. What TakeContextComposite puts here is thus dropped
  // only after EndContextRelease and after the manager has been let go.
  QORCompositeTPtr<QORSGComposite> rest;
  _sgManager->BeginContextRelease();
  _sgManager->TakeContextComposite(rest);
  _sgManager->EndContextRelease(*this);
  _sgManager = nullptr;
}

std::atomic<QORSGContext*>& QORSGContext::BuiltIn(int id) {
  return id == Default ? s_default : id == RenderEngine ? s_ovl : s_other;
}

void QORSGContext::MakeBuiltIn() {
  // Two threads may both find no context in Get. The second one waits here and then finds all
  // three made.
  const Lock lock(builtInMutex);
  for (const int id : BuiltInIds) {
    if (!BuiltIn(id)) BuiltIn(id) = new QORSGContext;
  }
}

QORSGContext& QORSGContext::Get(int id) {
  // Numbers from RenderEngine to Other are built in and never looked up in the table. -2, for
  // example, is looked up and leads to the default context if nobody has registered it.
  if (id < RenderEngine || id > Other) {
    QORSGContext* const context = Associations{s_defaultsIds, s_defaults, s_defaults_lock}.Get(id);
    return context ? *context : Get(Default);
  }
  // The acquire goes with the store in MakeBuiltIn, so a thread that sees the pointer sees a
  // finished context, without a lock. After TerminateAllContexts the pointer is null, and the next
  // call makes new contexts.
  if (QORSGContext* const context = BuiltIn(id).load(std::memory_order_acquire)) return *context;
  MakeBuiltIn();
  return *BuiltIn(id);
}

QORSGContext* QORSGContext::Create() {
  return new QORSGContext;
}

HRESULT QORSGContext::SetAssociation(int id, QORSGContext* context) {
  // The default context needs no entry, since Get falls back on it anyway.
  if (!context || context->IsDefault()) return RemoveAssociation(id);
  Associations{s_defaultsIds, s_defaults, s_defaults_lock}.Set(id, context);
  return S_OK;
}

HRESULT QORSGContext::RemoveAssociation(int id) {
  Associations{s_defaultsIds, s_defaults, s_defaults_lock}.Remove(id, nullptr);
  return S_OK;
}

HRESULT QORSGContext::SetExternalAssociation(const void* key, QORSGContext* context) {
  // Unlike SetAssociation this stores null as well. GetExternalAssociation then fails as it does
  // for an unknown key.
  Associations{s_defaultsExtIds, s_defaultsExt, s_defaultsExt_lock}.Set(key, context);
  return S_OK;
}

HRESULT QORSGContext::RemoveExternalAssociation(const void* key, QORSGContext* context) {
  Associations{s_defaultsExtIds, s_defaultsExt, s_defaultsExt_lock}.Remove(key, context);
  return S_OK;
}

HRESULT QORSGContext::GetExternalAssociation(const void* key, QORSGContext*& context) {
  context = Associations{s_defaultsExtIds, s_defaultsExt, s_defaultsExt_lock}.Get(key);
  return context ? S_OK : E_FAIL;
}

QORSGContext* QORSGContext::GetSharedLDHContext() {
  const Lock lock(s_sharedLDHContext_lock);
  if (s_sharedLDHContext) {
    // Each caller gets a reference and has to release it. The static pointer holds none itself:
    // the last Release sets it to null.
    s_sharedLDHContext->AddRef();
  } else {
    s_sharedLDHContext = new QORSGContext;
  }
  return s_sharedLDHContext;
}

void QORSGContext::TerminateAllContexts() {
  for (const int id : BuiltInIds) {
    QORSGContext* const context = BuiltIn(id);
    if (!context) continue;
    QOROnStackBorrowPtr<QORIOManager> io;
    // Looks in the ring, because GetIOManager would make a manager just to stop it.
    if (SUCCEEDED(context->GetExtraManager(QORIOManager::Trait(), io))) io->StopAsyncProcessing();
  }
  Associations{s_defaultsExtIds, s_defaultsExt, s_defaultsExt_lock}.Clear();
  {
    const Lock lock(s_sharedLDHContext_lock);
    s_sharedLDHContext = nullptr;
  }
  Associations{s_defaultsIds, s_defaults, s_defaults_lock}.Clear();
  // Backwards, so that the default context is still there when the destructors of the other two
  // ask it to forget them. The exchange comes before the Release, so Get can't find a context that
  // is ending.
  for (const int id : BuiltInIds | std::views::reverse) {
    if (QORSGContext* const context = BuiltIn(id).exchange(nullptr)) context->Release();
  }
}

uint32_t QORSGContext::AddRef() {
  // Relaxed is enough: whoever adds a reference already has one, or holds the lock of the shared
  // context.
  return _references.fetch_add(1, std::memory_order_relaxed) + 1;
}

uint32_t QORSGContext::Release() {
  uint32_t left;
  {
    // The shared context must not be handed out once more while it ends.
    const Lock lock(s_sharedLDHContext_lock);
    left = _references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0 && s_sharedLDHContext == this) s_sharedLDHContext = nullptr;
  }
  // Outside of the lock, as the destructor may set off the Release of another context, which takes
  // the same mutex.
  if (left == 0) delete this;
  return left;
}

bool QORSGContext::IsDefault() const {
  return this == s_default;
}

// Puts a service into the ring of all of them, in place of the one before. Services hear of it, and the
// former one may end, which waits for its threads: they may ask this context for anything, so no lock is
// held.
template <class Service>
HRESULT QORSGContext::Replace(QORCompositeTPtr<Service>& current, QORCompositeTPtr<Service> service) {
  QORCompositeTPtr<Service> former;
  {
    const Lock lock(_mutex);
    // If the same service is set again, former stays null and nothing is removed.
    if (!(current == service)) former = std::exchange(current, service);
  }
  // Remains only if there was no service and none is given. When one replaces another, the result
  // of the addition counts, not that of the removal.
  HRESULT result = E_FAIL;
  if (former) result = _managers->RemoveComposite(former, QORRingAnnounce);
  if (service) result = _managers->AddComposite(service, QORRingAnnounce);
  return result;
}

// The service; the first call makes it, unless somebody has set one. What is told of a new service, or asked
// while it is made, may ask for it again.
template <class Default, class Service>
const QORCompositeTPtr<Service>& QORSGContext::Need(std::atomic<bool>& wasAsked,
                                                    QORCompositeTPtr<Service>& service) {
  // Once asked, the member is returned as it is: if a setter has put null there since, no new
  // service is made.
  if (wasAsked.load(std::memory_order_acquire)) return service;
  // Tested twice, since another thread or a setter may come first while the service is made. If
  // two threads make one each, the first to get the lock again stores its own; the other finds
  // wasAsked set, and its service ends on return, after the lock.
  const auto isMissing = [&] { return !wasAsked && !service; };
  bool isOurs;
  {
    const Lock lock(_mutex);
    isOurs = isMissing();
  }
  const QORCompositeTPtr<Service> made = isOurs ? new Default : nullptr;
  {
    const Lock lock(_mutex);
    isOurs = isOurs && isMissing();
    if (isOurs) service = made;
    // Set before the ring hears of the service, so that a listener asking for it returns at the
    // top. Other threads may therefore get a service a moment before GetExtraManager finds it.
    wasAsked.store(true, std::memory_order_release);
  }
  if (isOurs) _managers->AddComposite(made, QORRingAnnounce);
  return service;
}

const QORCompositeTPtr<QORSGResourcesManager>& QORSGContext::GetSGResourcesManager() {
  // This and the similar getters return a reference to the member, so a later setter changes what
  // the caller sees.
  return Need<QORSGResourcesManagerDefaultImpl>(_resourcesAsked, _resourcesManager);
}

const QORCompositeTPtr<QORSGOptionManager>& QORSGContext::GetSGOptionManager() {
  return Need<QORSGOptionManagerDefaultImpl>(_optionsAsked, _optionManager);
}

const QORCompositeTPtr<QORSGProfiler>& QORSGContext::GetSGProfiler() {
  return Need<QORSGProfilerDefaultImpl>(_profilerAsked, _profiler);
}

const QORCompositeTPtr<QORCompThreadLocalStorage>& QORSGContext::GetThreadLocalStorage() {
  std::call_once(_storageOnce, [this] {
    // A storage that was set before the first call is kept. Afterwards the default one is never
    // made, even if null is set.
    if (!_threadLocalStorage) _threadLocalStorage = new QORCompThreadLocalStorageDefaultImpl;
  });
  return _threadLocalStorage;
}

const QORCompositeTPtr<QORSGCompositesFactory>& QORSGContext::GetSGCompositesFactory() {
  std::call_once(_factoryOnce, [this] { _factory = new QORSGCompositesFactoryDefaultImpl; });
  return _factory;
}

const QORCompositeTPtr<QORIOManager>& QORSGContext::GetIOManager() {
  return Need<QORIOManagerDefaultImpl>(_ioAsked, _ioManager);
}

HRESULT QORSGContext::SetSGResourcesManager(QORCompositeTPtr<QORSGResourcesManager> manager) {
  return Replace(_resourcesManager, std::move(manager));
}

HRESULT QORSGContext::SetSGOptionManager(QORCompositeTPtr<QORSGOptionManager> manager) {
  return Replace(_optionManager, std::move(manager));
}

HRESULT QORSGContext::SetSGProfiler(QORCompositeTPtr<QORSGProfiler> profiler) {
  return Replace(_profiler, std::move(profiler));
}

HRESULT QORSGContext::SetIOManager(QORCompositeTPtr<QORIOManager> manager) {
  return Replace(_ioManager, std::move(manager));
}

HRESULT QORSGContext::SetSGManager(QORCompositeTPtr<QORSGManager> manager) {
  return Replace(_sgManager, std::move(manager));
}

HRESULT QORSGContext::SetSGPLMHelper(QORCompositeTPtr<QORSGPLMHelper> helper) {
  return Replace(_plmHelper, std::move(helper));
}

HRESULT QORSGContext::SetThreadLocalStorage(QORCompositeTPtr<QORCompThreadLocalStorage> storage) {
  // No lock is taken and the ring isn't told, so this belongs before the time when other threads
  // use the context.
  _threadLocalStorage = std::move(storage);
  return S_OK;
}

HRESULT QORSGContext::SetSGCompositesFactory(QORCompositeTPtr<QORSGCompositesFactory>) {
  // The factory can't be exchanged: the context always uses its own.
  return E_FAIL;
}

HRESULT QORSGContext::AddExtraManager(QORCompositeTPtr<QORSGComposite> manager) {
  // Goes into the ring only. An I/O manager added this way isn't what GetIOManager returns.
  return _managers->AddComposite(std::move(manager), QORRingAnnounce);
}

HRESULT QORSGContext::GetExtraManager(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& manager) {
  return _managers->BorrowView(trait, manager);
}

int64_t QORSGContext::GetTimeStamp() const {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  // Whole milliseconds, rounded down: 1,999,999 nanoseconds give 1. The steady clock has no fixed
  // starting point, so only differences between two stamps mean something.
  return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
}
