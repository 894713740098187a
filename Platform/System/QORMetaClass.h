#pragma once

#include <cstddef>

#include "System/QORSysTypes.h"

class QORBaseUnknown;

// What a class knows about itself: name, base, identifier. There is one object a class; it is never
// destroyed, so its address serves for comparisons at any time, also while libraries load and unload.
class QOR_EXPORT QORMetaClass {
 public:
  enum Kind {
    Interface = 0,
    Ordinary = 1,
    DataExtension = 2,     // one an object, kept as long as the object lives
    CodeExtension = 3,     // made anew at every request
    FurtherExtension = 4,  // likewise
    CreationAdaptor = 6,   // adaptor of an extension that creates components
    ObjectAdaptor = 7
  };

  // Whether this is the given class or derives from it; null is no class.
  int IsAKindOf(const QORMetaClass* other) const {
    return other && other->m_depth <= m_depth && m_line[other->m_depth] == other;
  }
  int IsAKindOf(const char* className) const;

  // Null at the top of a hierarchy.
  QORMetaClass* GetMetaObjectOfBaseClass() const { return m_base; }
  const char* GetMetaName() const { return m_name; }
  const IID& GetClassId() const { return m_id; }
  int GetKind() const { return m_kind; }
  bool IsExtension() const { return m_kind >= DataExtension && m_kind <= FurtherExtension; }
  // The class that an extension extends, "QORNull" for none.
  const char* GetExtendedType() const { return m_extendedType; }
  const char* GetLibrary() const { return m_library; }
  size_t GetObjectSize() const { return m_objectSize; }

 private:
  friend struct QORMetaClassRegistry;
  QORMetaClass(const char* name, int kind, QORMetaClass* base, const char* extendedType, const char* library,
               size_t objectSize, const IID& id);
  QORMetaClass(const QORMetaClass&) = delete;
  QORMetaClass& operator=(const QORMetaClass&) = delete;
  ~QORMetaClass() = delete;

  const QORMetaClass** m_line;  // the classes from the top of the hierarchy down to this one
  uint32_t m_depth;             // place of this class in its line
  int m_kind;
  QORMetaClass* m_base;
  const char* m_name;
  const char* m_extendedType;
  const char* m_library;
  size_t m_objectSize;
  IID m_id;
};

namespace zmo::internal {

// The meta-class of this name, kind and base; made at the first request. Without an identifier it gets one
// that follows from its name.
QOR_EXPORT QORMetaClass* fct_RetrieveMetaObject(const char* name, int kind, QORMetaClass* base,
                                                const char* extendedType, const char* library,
                                                size_t objectSize);
QOR_EXPORT QORMetaClass* fct_RetrieveMetaObject(const char* name, int kind, QORMetaClass* base,
                                                const char* extendedType, const char* library,
                                                size_t objectSize, const IID& id);

// What the macros below call.
inline QORMetaClass* MakeMetaObject(const char* name, size_t objectSize, QORMetaClass* base,
                                    int kind = QORMetaClass::Ordinary, const char* extendedType = "QORNull") {
  return fct_RetrieveMetaObject(name, kind, base, extendedType, "Halvorn", objectSize);
}

}  // namespace zmo::internal
namespace zmo_internal = zmo::internal;

// The class macros write the identity operations of a class: MetaObject, ClassName, ClassId, CreateItself and
// GetMetaObject.
//
// An ordinary class: the first macro opens the class body (and leaves it public), the second stands in the
// source.
//     class QOR_EXPORT QORThing : public QORBaseUnknown {
//       QORDeclareClass;
//     };
//     QORImplementClass(QORThing, QORBaseUnknown);
// An extension names its kind and what it extends:
//     QORImplementClass(QORThingExt, QORBaseUnknown, QORMetaClass::DataExtension, "QORThing");
// An interface has a fixed identifier:
//     QORImplementInterface(QORIThing, "{AC11BADA-DE63-4878-B4E3-C86E35A133E0}");
// The top of a hierarchy that does not derive from QORBaseUnknown; the classes below it are ordinary ones:
//     class QORRoot { QORDeclareRootClass; };
//     QORImplementRootClass(QORRoot);
// An event that exists only as a meta-class over QORNotification. The class declares
// `static const char* THING_CHANGED();`, which answers "QORThingTHING_CHANGEDEvt", the name to subscribe to:
//     QORImplementEvent(QORThing, THING_CHANGED);
//
// IsA and IsAKindOf(const char*) come from the top of the hierarchy. A class that adds further overloads of
// IsAKindOf (primitives and iterators have their light meta-classes) writes `using Base::IsAKindOf;` beside
// them; the classes below it need nothing.
#define QORDeclareClassStatics            \
 public:                                  \
  static QORMetaClass* MetaObject();      \
  static const char* ClassName() {        \
    return MetaObject()->GetMetaName();   \
  }                                       \
  static const IID& ClassId() {           \
    return MetaObject()->GetClassId();    \
  }                                       \
  static QORBaseUnknown* CreateItself() { \
    return nullptr;                       \
  }                                       \
  static_assert(true)

#define QORDeclareClass   \
  QORDeclareClassStatics; \
  QORMetaClass* GetMetaObject() const override

#define QORDeclareRootClass                            \
  QORDeclareClassStatics;                              \
  virtual QORMetaClass* GetMetaObject() const;         \
  virtual const char* IsA() const {                    \
    return GetMetaObject()->GetMetaName();             \
  }                                                    \
  virtual int IsAKindOf(const char* className) const { \
    return GetMetaObject()->IsAKindOf(className);      \
  }                                                    \
  static_assert(true)

#define QORImplementClassWith(Class, ...)          \
  QORMetaClass* Class::MetaObject() {              \
    static QORMetaClass* const meta = __VA_ARGS__; \
    return meta;                                   \
  }                                                \
  QORMetaClass* Class::GetMetaObject() const {     \
    return Class::MetaObject();                    \
  }                                                \
  static_assert(true)

#define QORImplementClass(Class, Base, ...)                                         \
  QORImplementClassWith(Class, zmo::internal::MakeMetaObject(#Class, sizeof(Class), \
                                                             Base::MetaObject() __VA_OPT__(, ) __VA_ARGS__))

#define QORImplementRootClass(Class) \
  QORImplementClassWith(Class, zmo::internal::MakeMetaObject(#Class, sizeof(Class), nullptr))

#define QORImplementInterface(Class, identifier)                                                             \
  QORImplementClassWith(Class, zmo::internal::fct_RetrieveMetaObject(                                        \
                                   #Class, QORMetaClass::Interface, QORBaseUnknown::MetaObject(), "QORNull", \
                                   "Halvorn", sizeof(Class), QORMakeGuid(identifier)))

#define QORImplementEvent(Class, Event)                                                                      \
  const char* Class::Event() {                                                                               \
    static const char* const name =                                                                          \
        zmo::internal::MakeMetaObject(#Class #Event "Evt", 0, QORNotification::MetaObject())->GetMetaName(); \
    return name;                                                                                             \
  }                                                                                                          \
  static_assert(true)
