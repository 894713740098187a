#include "composites/QORSGContext.h"

#include <algorithm>
#include <chrono>
#include <shared_mutex>
#include <vector>

#include "System/QORResourceLock.h"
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

// Contexts by number or by viewer. Each entry owns a reference.
template <class Key>
class Associations {
 public:
  void Set(Key key, QORSGContext* context) {
    const std::lock_guard lock(_lock);
    const auto entry = std::ranges::find(Entries(), key, &Entry::key);
    if (entry != Entries().end()) {
      entry->context = context;
    } else {
      Entries().push_back({key, context});
    }
  }
  // Only while it has this context, unless that is null.
  void Remove(Key key, const QORSGContext* context) {
    const std::lock_guard lock(_lock);
    const auto entry = std::ranges::find_if(Entries(), [&](const Entry& known) {
      return known.key == key && (!context || known.context == context);
    });
    if (entry != Entries().end()) Entries().erase(entry);
  }
  QORSGContext* Get(Key key) {
    const std::shared_lock lock(_lock);
    const auto entry = std::ranges::find(Entries(), key, &Entry::key);
    return entry != Entries().end() ? entry->context : nullptr;
  }
  void Clear() {
    std::vector<Entry> entries;
    {
      const std::lock_guard lock(_lock);
      entries.swap(Entries());
    }
    for (const Entry& entry : entries) {
      if (entry.context) entry.context->Release();
    }
  }

 private:
  struct Entry {
    Key key;
    QORSGContext* context;
  };

  // Never destroyed: other libraries drop their contexts late.
  std::vector<Entry>& Entries() {
    static auto& entries = *new std::vector<Entry>;
    return entries;
  }

  QORResourceLock _lock;
};

constinit Associations<int> numbered;
constinit Associations<const void*> external;

constinit QORMutex builtInMutex;
constinit std::atomic<QORSGContext*> builtIn[3]{};  // -1, 0 and 1
std::atomic<QORSGContext*>& BuiltIn(int id) {
  return builtIn[id - QORSGContext::RenderEngine];
}

constinit QORMutex sharedMutex;
constinit QORSGContext* shared = nullptr;  // without a reference

}  // namespace

QORSGContext::QORSGContext() : _managers(new QORSGCompositeRingManagerImpl(*this)) {}

QORSGContext::~QORSGContext() {
  // Nothing can know of this context before there is a default one.
  QORSGContext* const defaultContext = BuiltIn(Default);
  if (defaultContext && defaultContext != this) {
    defaultContext->GetSGResourcesManager()->ClearForContext(this);
    if (defaultContext->_plmHelper) defaultContext->_plmHelper->ForgetContext(this);
  }
  if (!_sgManager) return;
  QORCompositeTPtr<QORSGComposite> rest;
  _sgManager->BeginContextRelease();
  _sgManager->TakeContextComposite(rest);
  _sgManager->EndContextRelease(*this);
  _sgManager = nullptr;
}

void QORSGContext::MakeBuiltIn() {
  const Lock lock(builtInMutex);
  if (BuiltIn(Default)) return;
  for (const int id : {RenderEngine, Other, Default}) BuiltIn(id).store(new QORSGContext);
}

QORSGContext& QORSGContext::Get(int id) {
  if (id < RenderEngine || id > Other) {
    QORSGContext* const context = numbered.Get(id);
    return context ? *context : Get(Default);
  }
  if (QORSGContext* const context = BuiltIn(id).load(std::memory_order_acquire)) return *context;
  MakeBuiltIn();
  return *BuiltIn(id);
}

QORSGContext* QORSGContext::Create() {
  return new QORSGContext;
}

HRESULT QORSGContext::SetAssociation(int id, QORSGContext* context) {
  if (!context || context->IsDefault()) return RemoveAssociation(id);
  numbered.Set(id, context);
  return S_OK;
}

HRESULT QORSGContext::RemoveAssociation(int id) {
  numbered.Remove(id, nullptr);
  return S_OK;
}

HRESULT QORSGContext::SetExternalAssociation(const void* key, QORSGContext* context) {
  external.Set(key, context);
  return S_OK;
}

HRESULT QORSGContext::RemoveExternalAssociation(const void* key, QORSGContext* context) {
  external.Remove(key, context);
  return S_OK;
}

HRESULT QORSGContext::GetExternalAssociation(const void* key, QORSGContext*& context) {
  context = external.Get(key);
  return context ? S_OK : E_FAIL;
}

QORSGContext* QORSGContext::GetSharedLDHContext() {
  const Lock lock(sharedMutex);
  if (shared) {
    shared->AddRef();
  } else {
    shared = new QORSGContext;
  }
  return shared;
}

void QORSGContext::TerminateAllContexts() {
  external.Clear();
  numbered.Clear();
  for (const int id : {RenderEngine, Other, Default}) {
    if (QORSGContext* const context = BuiltIn(id).exchange(nullptr)) context->Release();
  }
}

uint32_t QORSGContext::AddRef() {
  return _references.fetch_add(1, std::memory_order_relaxed) + 1;
}

uint32_t QORSGContext::Release() {
  uint32_t left;
  {
    // The shared context must not be handed out once more while it ends.
    const Lock lock(sharedMutex);
    left = _references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0 && shared == this) shared = nullptr;
  }
  if (left == 0) delete this;
  return left;
}

bool QORSGContext::IsDefault() const {
  return this == BuiltIn(Default);
}

// Puts a service into the ring of all of them, in place of the one before.
template <class Service>
HRESULT QORSGContext::Replace(QORCompositeTPtr<Service>& current, QORCompositeTPtr<Service> service) {
  HRESULT result = E_FAIL;
  if (current && !(current == service)) {
    result = _managers->RemoveComposite(current, QORRingAnnounce);
    current = nullptr;
  }
  if (service) {
    current = service;
    result = _managers->AddComposite(service, QORRingAnnounce);
  }
  return result;
}

const QORCompositeTPtr<QORSGResourcesManager>& QORSGContext::GetSGResourcesManager() {
  std::call_once(_resourcesOnce, [this] {
    if (!_resourcesManager) SetSGResourcesManager(new QORSGResourcesManagerDefaultImpl);
  });
  return _resourcesManager;
}

const QORCompositeTPtr<QORSGOptionManager>& QORSGContext::GetSGOptionManager() {
  std::call_once(_optionsOnce, [this] {
    if (!_optionManager) SetSGOptionManager(new QORSGOptionManagerDefaultImpl);
  });
  return _optionManager;
}

const QORCompositeTPtr<QORSGProfiler>& QORSGContext::GetSGProfiler() {
  std::call_once(_profilerOnce, [this] {
    if (!_profiler) SetSGProfiler(new QORSGProfilerDefaultImpl);
  });
  return _profiler;
}

const QORCompositeTPtr<QORCompThreadLocalStorage>& QORSGContext::GetThreadLocalStorage() {
  std::call_once(_storageOnce, [this] {
    if (!_threadLocalStorage) _threadLocalStorage = new QORCompThreadLocalStorageDefaultImpl;
  });
  return _threadLocalStorage;
}

const QORCompositeTPtr<QORSGCompositesFactory>& QORSGContext::GetSGCompositesFactory() {
  std::call_once(_factoryOnce, [this] { _factory = new QORSGCompositesFactoryDefaultImpl; });
  return _factory;
}

const QORCompositeTPtr<QORIOManager>& QORSGContext::GetIOManager() {
  std::call_once(_ioOnce, [this] {
    if (!_ioManager) SetIOManager(new QORIOManagerDefaultImpl);
  });
  return _ioManager;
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
  _threadLocalStorage = std::move(storage);
  return S_OK;
}

HRESULT QORSGContext::SetSGCompositesFactory(QORCompositeTPtr<QORSGCompositesFactory>) {
  return E_FAIL;
}

HRESULT QORSGContext::AddExtraManager(QORCompositeTPtr<QORSGComposite> manager) {
  const Lock lock(_mutex);
  return _managers->AddComposite(std::move(manager), QORRingAnnounce);
}

HRESULT QORSGContext::GetExtraManager(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& manager) {
  const Lock lock(_mutex);
  return _managers->BorrowView(trait, manager);
}

int64_t QORSGContext::GetTimeStamp() const {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
}
