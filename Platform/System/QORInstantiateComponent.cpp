/*
 * Creates objects by component name from two sources: factories registered in a locked
 * process-wide map, then the dictionary's creators. QORInstantiateComponent tries both in that
 * order, while QORCreateExternalObject loads a library first and uses only the map.
 */
#include "System/QORInstantiateComponent.h"

#include <map>
#include <mutex>
#include <string>

#include "System/QOROMModule.h"
#include "System/QORSysWeakRef.h"
#include "System/QORThrLibraryManager.h"

QORImplementClass(QORICreateInstance, QORBaseUnknown, QORMetaClass::Interface);

namespace {

struct Factories {
  std::mutex mutex;
  std::map<std::string, QORComponentFactory, std::less<>> byName;
};
Factories& TheFactories() {
  static auto& factories = *new Factories;
  return factories;
}

QORBaseUnknown* MakeRegistered(const char* component) {
  QORComponentFactory factory = nullptr;
  {
    // The lock covers just the lookup. The factory runs after it is released, since it may itself
    // register or create components, and this mutex can't be locked twice by one thread.
    Factories& factories = TheFactories();
    const std::lock_guard lock(factories.mutex);
    if (const auto it = factories.byName.find(component); it != factories.byName.end()) factory = it->second;
  }
  return factory ? factory() : nullptr;
}

QORBaseUnknown* MakeFromDictionary(const char* component) {
  const auto creator = QORHandler<QORICreateInstance>::Adopt(
      static_cast<QORICreateInstance*>(QORQueryDictionary(component, QORICreateInstance::ClassId())));
  void* made = nullptr;
  if (!creator || FAILED(creator->CreateInstance(&made))) return nullptr;
  return static_cast<QORBaseUnknown*>(made);
}

}  // namespace

HRESULT QORInstantiateComponent(const char* component, const IID& iid, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  if (!component) return E_INVALIDARG;
  HRESULT result = E_FAIL;
  // A registered component that lacks the interface does not end the search. If both sources fail,
  // the result is that of the last object asked, or E_FAIL when none was made.
  for (const auto make : {&MakeRegistered, &MakeFromDictionary}) {
    QORBaseUnknown* const made = make(component);
    if (!made) continue;
    result = made->QueryInterface(iid, out);
    // Drops the creation reference; after a success the caller's reference from QueryInterface
    // keeps the object alive.
    made->Release();
    if (SUCCEEDED(result)) break;
  }
  return result;
}

QORBaseUnknown* QORCreateExternalObject(const char* className, const char* interfaceName, const char* library,
                                        void*) {
  if (!className) return nullptr;
  // Must precede the lookup, as loading may register the class. The outcome is ignored: a class
  // registered earlier is found anyway.
  QORThrLibraryManager::Load(library);
  QORBaseUnknown* const made = MakeRegistered(className);
  if (!made || !interfaceName) return made;
  void* const found = made->QueryInterface(interfaceName);
  made->Release();
  return static_cast<QORBaseUnknown*>(found);
}

void QORRegisterComponent(const char* component, QORComponentFactory factory) {
  Factories& factories = TheFactories();
  const std::lock_guard lock(factories.mutex);
  if (factory) {
    factories.byName.insert_or_assign(component, factory);
  } else if (const auto it = factories.byName.find(component); it != factories.byName.end()) {
    factories.byName.erase(it);
  }
}
