#pragma once

#include "System/QORMetaClass.h"

// Root of light counted objects: they know their class but answer no interface. The count starts at 1 and is
// plain; a class whose objects are shared between threads guards AddRef and Release itself.
class QOR_EXPORT QORVizBaseIUnknown {
  QORDeclareRootClass;

  QORVizBaseIUnknown() = default;
  QORVizBaseIUnknown(const QORVizBaseIUnknown&) {}
  QORVizBaseIUnknown& operator=(const QORVizBaseIUnknown&) { return *this; }

  virtual HRESULT QueryInterface(const IID& iid, void** out);
  virtual uint32_t AddRef() { return ++m_cRef; }
  // The last reference destroys the object while its count is still 1.
  virtual uint32_t Release() {
    if (m_cRef != 1) return --m_cRef;
    delete this;
    return 0;
  }
  virtual ~QORVizBaseIUnknown() {
    if (m_cRef != 1) DestroyedWhileHeld();
  }
  virtual int IsNull() const { return 0; }

 protected:
  uint32_t m_cRef = 1;

 private:
  static void DestroyedWhileHeld();
};
