#pragma once

#include <atomic>

#include "System/QORMetaClass.h"

class QORUnicodeString;
using QORSysTSUnicodeString = QORUnicodeString;

// Small root of interfaces that belong to the threads library: counted, with a class, without adaptors.
class QOR_EXPORT QORSysTSBaseUnknown {
 public:
  explicit QORSysTSBaseUnknown(unsigned char = 0) {}
  QORSysTSBaseUnknown(const QORSysTSBaseUnknown&) {}
  QORSysTSBaseUnknown& operator=(const QORSysTSBaseUnknown&) { return *this; }

  static QORMetaClass* MetaObject();

  // Answers the identifiers of the object's class and of its bases.
  virtual HRESULT QueryInterface(const IID& iid, void** out);
  virtual uint32_t AddRef();
  virtual uint32_t Release();
  virtual QORMetaClass* GetMetaObject() const;
  virtual ~QORSysTSBaseUnknown();

 protected:
  std::atomic<uint32_t> m_cRef{1};
};

// Here kind 3 means an interface.
QOR_EXPORT QORMetaClass* QORSysTSFindOrCreateMetaObject(const char* name, int kind, const IID& iid,
                                                        QORMetaClass* parent);

class QOR_EXPORT QORSysTSFillDictionary {
 public:
  // Declares the interface in the dictionary.
  static void InitMetaClasses(QORMetaClass* interfaceClass, void*);
};

// No class is registered with the threads library: fails with null, and callers take their own
// implementation.
QOR_EXPORT HRESULT QORSysTSCreateInstance(const IID& classId, const IID& interfaceId, void** out);
