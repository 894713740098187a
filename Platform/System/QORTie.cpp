/*
 * Connects objects with the adaptors and extensions that serve their interfaces, through the lists
 * in each object's table record. Tie_Construct enters an adaptor, Tie_Link finds it again and
 * Tie_Unlink removes it, while QORMakeExtension looks for a kept extension before it makes one.
 */
#include "System/QORTie.h"

#include <algorithm>
#include <string>

#include "System/QORMemoryGuard.h"
#include "System/QORObjectTable.h"

QORBaseUnknown* Tie_Link(const QORBaseUnknown* object, const IID& iid) {
  if (!object || !QORObjectTable::Has(object)) return nullptr;
  return QORObjectTable::Change(object, [&](const QORObjectTable::Record& record) -> QORBaseUnknown* {
    for (const auto& [known, adaptor] : record.adaptors) {
      // An adaptor whose last reference is gone stays listed until its destructor calls
      // Tie_Unlink; it is passed over here.
      if (known == iid && QORObjectTable::AddRefIfAlive(adaptor)) return adaptor;
    }
    return nullptr;
  });
}

void Tie_Construct(QORBaseUnknown* adaptor, QORBaseUnknown* object, const IID& iid) {
  object->AddRef();
  QORObjectTable::Change(object, [&](QORObjectTable::Record& record) {
    record.adaptors.push_back({iid, adaptor});
  });
}

void Tie_Unlink(QORBaseUnknown* adaptor, QORBaseUnknown* object) {
  QORObjectTable::Change(object, [&](QORObjectTable::Record& record) {
    std::erase_if(record.adaptors, [&](const auto& entry) { return entry.adaptor == adaptor; });
  });
  // Comes last because it may destroy the object whose record was just changed.
  object->Release();
}

QORMetaClass* Tie_InitMetaObject(const IID& iid, const char* interfaceName, QORMetaClass* interfaceClass,
                                 QORMetaClass* implementation, int kind) {
  const std::string name = std::string("TIE") + interfaceName + implementation->GetMetaName();
  return zmo::internal::fct_RetrieveMetaObject(name.c_str(), kind, interfaceClass,
                                               implementation->GetMetaName(), "Halvorn", 0, iid);
}

QORBaseUnknown* QORMakeExtension(QORBaseUnknown* object, QORMetaClass* extensionClass,
                                 QORBaseUnknown* (*make)()) {
  const bool kept = object && extensionClass->GetKind() == QORMetaClass::DataExtension;
  const auto find = [&](const QORObjectTable::Record& record) -> QORBaseUnknown* {
    // Compares the exact meta-class, so an extension of a derived class doesn't match.
    const auto it =
        std::find_if(record.extensions.begin(), record.extensions.end(),
                     [&](const QORBaseUnknown* e) { return e->GetMetaObject() == extensionClass; });
    if (it == record.extensions.end()) return nullptr;
    (*it)->AddRef();
    return *it;
  };
  if (kept && QORObjectTable::Has(object)) {
    if (QORBaseUnknown* const known = QORObjectTable::Change(object, find)) return known;
  }
  QORBaseUnknown* const made = make();
  if (!made) return QORMemoryGuard::NoMemory();
  if (!object) return made;
  // Set before the extension enters the record, where other threads can find it.
  made->SetImpl(object);
  if (!kept) return made;
  // Another thread may have been faster: the object keeps one.
  QORBaseUnknown* const first = QORObjectTable::Change(object, [&](QORObjectTable::Record& record) {
    QORBaseUnknown* known = find(record);
    if (!known) {
      // This reference belongs to the record; the one from make goes to the caller.
      made->AddRef();
      record.extensions.push_back(made);
    }
    return known;
  });
  // Null means that the record took ours; otherwise ours is dropped and the earlier one, already
  // counted by find, is returned.
  if (!first) return made;
  made->Release();
  return first;
}
