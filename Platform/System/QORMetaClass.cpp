/*
 * Makes the run-time descriptions of classes and finds them again by name, kind and base. Requests
 * go through fct_RetrieveMetaObject to a process-wide registry, which returns the object it has or
 * makes one under its mutex. A base must exist before its derived class, since the constructor
 * takes the depth from it and follows its bases.
 */
#include "System/QORMetaClass.h"

#include <cstring>
#include <mutex>
#include <new>
#include <string_view>
#include <unordered_map>

#include "System/QORClassNames.h"

// Meta-classes serve until the last destructor ran: neither they nor this table are ever destroyed.
struct QORMetaClassRegistry {
  std::mutex mutex;  // innermost: a class asks for its base before it comes here
  std::unordered_multimap<std::string_view, QORMetaClass*> classes;

  static QORMetaClassRegistry& Get() {
    static auto& registry = *new QORMetaClassRegistry;
    return registry;
  }

  QORMetaClass* Retrieve(const char* name, int kind, QORMetaClass* base, const char* extendedType,
                         const char* library, size_t objectSize, const IID& id) {
    const std::lock_guard lock(mutex);
    // Unrelated local classes may share a name.
    const auto [first, last] = classes.equal_range(name);
    for (auto it = first; it != last; ++it) {
      // On a match the size, library, extended type and identifier of this call are ignored: those
      // of the first request stay.
      if (it->second->m_base == base && it->second->m_kind == kind) return it->second;
    }
    auto* const made = new QORMetaClass(name, kind, base, extendedType, library, objectSize, id);
    // The key is a view of the object's own copy of the name, so it doesn't depend on how long the
    // caller's text lives.
    classes.emplace(made->m_name, made);
    return made;
  }
};

namespace {

// The same name gives the same identifier in every process.
IID IdentifierFromName(std::string_view name) {
  IID id;
  for (uint64_t half = 0; half < 2; ++half) {
    // Two hashes of the same bytes, started one apart, fill the 16 bytes of the identifier. Other
    // constants would change the identifier of every class that has none of its own.
    uint64_t hash = 0xCBF29CE484222325u + half;
    for (const char c : name) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001B3u;
    std::memcpy(reinterpret_cast<char*>(&id) + 8 * half, &hash, sizeof(hash));
  }
  return id;
}

const char* Copy(const char* text) {
  const char* const copy = strdup(text);
  return copy ? copy : throw std::bad_alloc();
}

}  // namespace

QORMetaClass::QORMetaClass(const char* name, int kind, QORMetaClass* base, const char* extendedType,
                           const char* library, size_t objectSize, const IID& id)
    : m_depth(base ? base->m_depth + 1 : 0),
      m_kind(kind),
      m_base(base),
      m_name(Copy(name)),
      m_extendedType(Copy(extendedType)),
      m_library(Copy(library)),
      m_objectSize(objectSize),
      m_id(id) {
  m_line = new const QORMetaClass*[m_depth + 1];
  const QORMetaClass* ancestor = this;
  // Filled from the end: at depth 2 this class goes to m_line[2], its base to m_line[1] and the
  // top to m_line[0]. IsAKindOf can then test an ancestor with a single lookup at that ancestor's
  // depth.
  for (uint32_t depth = m_depth + 1; depth-- > 0; ancestor = ancestor->m_base) m_line[depth] = ancestor;
}

// True once a meta-class of this name was requested. The name must not be null.
bool QORIsClassKnown(const char* name) {
  QORMetaClassRegistry& registry = QORMetaClassRegistry::Get();
  const std::lock_guard lock(registry.mutex);
  return registry.classes.contains(name);
}

int QORMetaClass::IsAKindOf(const char* className) const {
  if (!className) return 0;
  for (const QORMetaClass* meta = this; meta; meta = meta->m_base) {
    // Equal pointers spare the comparison of text. By text, unrelated classes that share a name
    // count as the same, unlike in the overload that takes a meta-class.
    if (meta->m_name == className || std::strcmp(meta->m_name, className) == 0) return 1;
  }
  return 0;
}

namespace zmo::internal {

QORMetaClass* fct_RetrieveMetaObject(const char* name, int kind, QORMetaClass* base, const char* extendedType,
                                     const char* library, size_t objectSize) {
  return fct_RetrieveMetaObject(name, kind, base, extendedType, library, objectSize,
                                IdentifierFromName(name));
}

QORMetaClass* fct_RetrieveMetaObject(const char* name, int kind, QORMetaClass* base, const char* extendedType,
                                     const char* library, size_t objectSize, const IID& id) {
  return QORMetaClassRegistry::Get().Retrieve(name, kind, base, extendedType, library, objectSize, id);
}

}  // namespace zmo::internal
