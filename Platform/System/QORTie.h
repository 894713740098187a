#pragma once

#include <type_traits>

#include "System/QOROMModule.h"

// Adaptors: small objects that answer an interface and forward its operations to an object of another class.

// The object's adaptor for this interface with a new reference, or null.
QOR_EXPORT QORBaseUnknown* Tie_Link(const QORBaseUnknown* object, const IID& iid);
// Binds a new adaptor to the object, which it keeps alive, and makes it known to Tie_Link.
QOR_EXPORT void Tie_Construct(QORBaseUnknown* adaptor, QORBaseUnknown* object, const IID& iid);
// Undoes Tie_Construct when the adaptor dies.
QOR_EXPORT void Tie_Unlink(QORBaseUnknown* adaptor, QORBaseUnknown* object);
// The meta-class "TIE" + interface + implementation, of kind 6 or 7.
QOR_EXPORT QORMetaClass* Tie_InitMetaObject(const IID& iid, const char* interfaceName,
                                            QORMetaClass* interfaceClass, QORMetaClass* implementation,
                                            int kind);

// The object's extension of this class with one reference for the caller: a data extension is made once and
// kept by the object, any other is made anew. Without an object the extension stands alone.
QOR_EXPORT QORBaseUnknown* QORMakeExtension(QORBaseUnknown* object, QORMetaClass* extensionClass,
                                            QORBaseUnknown* (*make)());

// What all adaptors share. A class derives from it and forwards each operation of the interface:
//     class TIEQORIVisRootNodeQOR2DViewpoint final : public QORTie<QORIVisRootNode, QOR2DViewpoint> {
//      public:
//       using QORTie::QORTie;
//       void RemoveAll() override { Implementation()->RemoveAll(); }
//     };
// and is registered with QORCreateTie<TIEQORIVisRootNodeQOR2DViewpoint> as the creation function.
template <class Interface, class Class>
class QORTie : public Interface {
 public:
  using TiedInterface = Interface;
  using TiedClass = Class;

  explicit QORTie(Class* object) : m_object(object) { Tie_Construct(this, m_object, Interface::ClassId()); }
  QORTie(const QORTie&) = delete;
  QORTie& operator=(const QORTie&) = delete;
  ~QORTie() override { Tie_Unlink(this, m_object); }

  static QORMetaClass* MetaObject() {
    static QORMetaClass* const meta = Tie_InitMetaObject(
        Interface::ClassId(), Interface::ClassName(), Interface::MetaObject(), Class::MetaObject(),
        Class::MetaObject()->GetKind() == QORMetaClass::CodeExtension ? QORMetaClass::CreationAdaptor
                                                                      : QORMetaClass::ObjectAdaptor);
    return meta;
  }
  QORMetaClass* GetMetaObject() const override { return MetaObject(); }

  HRESULT QueryInterface(const IID& iid, void** out) override { return m_object->QueryInterface(iid, out); }
  void* QueryInterface(const char* interfaceName) const override {
    return m_object->QueryInterface(interfaceName);
  }
  QORBaseUnknown* GetImpl(int which = 0) const override { return m_object->GetImpl(which); }

 protected:
  Class* Implementation() const { return m_object; }

 private:
  Class* const m_object;
};

// Creation function of an interface that an adaptor answers.
template <class Tie>
QORBaseUnknown* QORCreateTie(QORBaseUnknown* object) {
  using Class = typename Tie::TiedClass;
  QORBaseUnknown* implementation = object;
  if (!Class::MetaObject()->IsExtension()) {
    if (object) object->AddRef();
  } else if constexpr (std::is_default_constructible_v<Class>) {
    implementation =
        QORMakeExtension(object, Class::MetaObject(), [] { return static_cast<QORBaseUnknown*>(new Class); });
  }
  if (!implementation) return nullptr;
  QORBaseUnknown* adaptor = Tie_Link(implementation, Tie::TiedInterface::ClassId());
  if (!adaptor) adaptor = new Tie(static_cast<Class*>(implementation));
  implementation->Release();
  return adaptor;
}

// Creation function of an interface from which the extension itself derives.
template <class Extension>
QORBaseUnknown* QORCreateBOA(QORBaseUnknown* object) {
  return QORMakeExtension(object, Extension::MetaObject(),
                          [] { return static_cast<QORBaseUnknown*>(new Extension); });
}
