#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "System/QORBaseUnknown.h"
#include "System/QORFatalError.h"
#include "System/QORGetEntryPoint.h"
#include "System/QORMutex.h"
#include "base/QORVisBaseEnv.h"

class QORMetaClass;
class QORRep;
class vIDrawable;

// Record that a class has an extension, such as the drawable of a rep class. It is no extension itself:
// Retrieve gives that.
class QOR_EXPORT QORVizStaticCodeExtensionBase {
 public:
  // The names are kept, not copied.
  QORVizStaticCodeExtensionBase(const char* className, const char* extensionName)
      : _className(className), _extensionName(extensionName) {}
  virtual ~QORVizStaticCodeExtensionBase() = default;

 protected:
  // The function that makes the extension, from the library that the catalogue names; null when there is
  // none.
  void* FindFactory() const;

 private:
  const char* _className;
  const char* _extensionName;
};

template <class Extension>
class QORVizStaticCodeExtension : public QORVizStaticCodeExtensionBase {
 public:
  using QORVizStaticCodeExtensionBase::QORVizStaticCodeExtensionBase;

  // The one extension of the class, made at the first request.
  std::shared_ptr<Extension> Retrieve() {
    if (_isMade.load(std::memory_order_acquire)) return _extension;
    const std::lock_guard lock(_mutex);
    if (!_extension) {
      if (void* const factory = FindFactory())
        _extension.reset(reinterpret_cast<Extension* (*)()>(factory)());
    }
    _isMade.store(_extension != nullptr, std::memory_order_release);
    return _extension;
  }

 private:
  std::atomic<bool> _isMade = false;  // every part of a scene asks, on all threads
  QORMutex _mutex;
  std::shared_ptr<Extension> _extension;
};

// The records by class and extension. Filled while libraries load, read by any thread afterwards.
class QOR_EXPORT QORVizStaticCodeExtensionDictionary {
 public:
  using Record = std::shared_ptr<QORVizStaticCodeExtensionBase>;

  // The first registration of a pair counts.
  static void RegisterStaticCodeExtension(const Record& record, const QORMetaClass* meta,
                                          const QORMetaClass* extension);
  // Of the class or of the nearest one above that has a record; else empty.
  static Record GetStaticCodeExtension(const QORMetaClass* meta, const QORMetaClass* extension);
  static Record UnregisterStaticCodeExtension(const QORMetaClass* meta, const QORMetaClass* extension);
};

// The drawable of a rep's class; empty for a null rep, for a class without one, and without graphics.
template <class Drawable = vIDrawable, class Rep = QORRep>
void RetrievevIDrawable(std::shared_ptr<Drawable>& out, const Rep* rep) {
  out = nullptr;
  if (!rep) return;
  const auto record = QORVizStaticCodeExtensionDictionary::GetStaticCodeExtension(rep->GetMetaObject(),
                                                                                  Drawable::MetaObject());
  if (record) out = static_cast<QORVizStaticCodeExtension<Drawable>&>(*record).Retrieve();
}
