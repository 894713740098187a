/*
 * Maps each interface identifier to the classes that answer it and to the function that creates
 * the answer. A module only queues its table when constructed; the next question runs the queued
 * tables through GetComplete, and their functions add entries by way of QORFillDictionary. Two
 * locks share the work: `registration` guards the queue and the running of it, `mutex` the map
 * alone, and Enter takes the second while the first may be held. Lookups pick a creation function
 * under the shared lock and call it after letting go.
 */
#include "System/QOROMModule.h"

#include <atomic>
#include <cstring>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <utility>
#include <vector>

namespace {

struct Dictionary {
  struct Entry {
    const QORMetaClass* implementation;
    QORInterfaceCreation creation;
  };
  struct Interface {
    const char* name = nullptr;
    std::vector<Entry> entries;
  };
  std::shared_mutex mutex;
  std::map<IID, Interface> interfaces;

  std::recursive_mutex registration;  // a question waits until a module's entries are complete
  std::vector<QOROMModuleInfo> modules;
  // Spares questions the `registration` lock when nothing is queued. It stays true while functions
  // run, so that other threads go on to that lock and wait there.
  std::atomic<bool> hasModules{false};

  static Dictionary& Get() {
    // Never deleted, so destructors of globals can still ask it.
    static auto& dictionary = *new Dictionary;
    return dictionary;
  }

  // The dictionary with the entries of all libraries.
  static Dictionary& GetComplete() {
    Dictionary& dictionary = Get();
    if (dictionary.hasModules.load(std::memory_order_acquire)) dictionary.RunRegistrations();
    return dictionary;
  }

  void RunRegistrations() {
    const std::lock_guard lock(registration);
    if (modules.empty()) return;  // done meanwhile, or asked by a registration function
    // The queue is emptied before the functions run: one that asks the dictionary comes back here
    // on the same thread, finds it empty and returns instead of running the tables again.
    for (const QOROMModuleInfo& module : std::exchange(modules, {})) {
      for (const QORRegistration* function = module.start; function != module.end; ++function) {
        if (*function) (*function)();
      }
    }
    // Stays true if a function constructed a further module meanwhile; its table waits for the
    // next question.
    hasModules.store(!modules.empty(), std::memory_order_release);
  }

  void Enter(const IID& iid, const QORMetaClass* interfaceClass, const Entry* entry) {
    const std::unique_lock lock(mutex);
    Interface& known = interfaces[iid];
    known.name = interfaceClass->GetMetaName();
    // Entries are not compared with each other: if two suit the same class, Find answers the one
    // entered first.
    if (entry) known.entries.push_back(*entry);
  }

  // Answers the function instead of calling it, so that a creation may use the dictionary itself
  // without the lock being held.
  template <class F>
  QORInterfaceCreation Find(const IID& iid, F&& suits) {
    const std::shared_lock lock(mutex);
    const auto it = interfaces.find(iid);
    if (it == interfaces.end()) return nullptr;
    for (const Entry& entry : it->second.entries) {
      if (suits(*entry.implementation)) return entry.creation;
    }
    return nullptr;
  }
};

}  // namespace

// Runs nothing yet. Only the two pointers are copied, so the table must stay in place until its
// functions have run.
QOROMModule::QOROMModule(const QOROMModuleInfo& info) {
  Dictionary& dictionary = Dictionary::Get();
  const std::lock_guard lock(dictionary.registration);
  dictionary.modules.push_back(info);
  dictionary.hasModules.store(true, std::memory_order_release);
}

QORFillDictionary::QORFillDictionary(QORMetaClass* implementation, QORMetaClass* interfaceClass,
                                     QORInterfaceCreation creation, void*, int) {
  const Dictionary::Entry entry{implementation, creation};
  Dictionary::Get().Enter(interfaceClass->GetClassId(), interfaceClass, &entry);
}

// Passes no entry: the interface gets its name, but no class that answers it.
QORFillDictionary::QORFillDictionary(const IID& iid, const IID&, QORMetaClass* interfaceClass, void*) {
  Dictionary::Get().Enter(iid, interfaceClass, nullptr);
}

const char* QueryDicoIIDNameByIID(const IID& iid) {
  Dictionary& dictionary = Dictionary::GetComplete();
  const std::shared_lock lock(dictionary.mutex);
  const auto it = dictionary.interfaces.find(iid);
  return it == dictionary.interfaces.end() ? nullptr : it->second.name;
}

HRESULT QueryDicoIIDByName(const char* interfaceName, IID& iid) {
  if (!interfaceName) return E_INVALIDARG;
  Dictionary& dictionary = Dictionary::GetComplete();
  const std::shared_lock lock(dictionary.mutex);
  // Searches by name through the whole map, which is sorted by identifier; if two interfaces share
  // a name, the first in that order is taken.
  for (const auto& [known, interface] : dictionary.interfaces) {
    if (std::strcmp(interface.name, interfaceName) != 0) continue;
    iid = known;
    return S_OK;
  }
  return E_NOINTERFACE;
}

// Climbs from the object's own class to its bases, so an entry for a derived class hides one for
// its base. The first match decides: if its creation answers null, no base is tried.
QORBaseUnknown* QORQueryDictionary(QORBaseUnknown* object, const IID& iid) {
  if (!object) return nullptr;
  Dictionary& dictionary = Dictionary::GetComplete();
  for (const QORMetaClass* meta = object->GetMetaObject(); meta; meta = meta->GetMetaObjectOfBaseClass()) {
    const QORInterfaceCreation creation = dictionary.Find(iid, [&](const QORMetaClass& implementation) {
      // An extension is matched by the name of the type it extends, an implementation by the
      // address of its meta-class.
      return implementation.IsExtension()
                 ? std::strcmp(implementation.GetExtendedType(), meta->GetMetaName()) == 0
                 : &implementation == meta;
    });
    if (creation) return creation(object);
  }
  return nullptr;
}

QORBaseUnknown* QORQueryDictionary(const char* component, const IID& iid) {
  const QORInterfaceCreation creation =
      Dictionary::GetComplete().Find(iid, [&](const QORMetaClass& implementation) {
        return implementation.GetKind() == QORMetaClass::CodeExtension &&
               std::strcmp(implementation.GetExtendedType(), component) == 0;
      });
  return creation ? creation(nullptr) : nullptr;
}
