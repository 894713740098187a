#include "System/QORSysTSBaseUnknown.h"

#include "System/QOROMModule.h"

QORMetaClass* QORSysTSBaseUnknown::MetaObject() {
  static QORMetaClass* const meta = zmo::internal::fct_RetrieveMetaObject(
      "QORSysTSBaseUnknown", QORMetaClass::Ordinary, nullptr, "QORNull", "Halvorn",
      sizeof(QORSysTSBaseUnknown), QORMakeGuid("{00000000-0000-0000-C000-000000000046}"));
  return meta;
}

HRESULT QORSysTSBaseUnknown::QueryInterface(const IID& iid, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  for (const QORMetaClass* meta = GetMetaObject(); meta; meta = meta->GetMetaObjectOfBaseClass()) {
    if (meta->GetClassId() != iid) continue;
    AddRef();
    *out = this;
    return S_OK;
  }
  return E_NOINTERFACE;
}

uint32_t QORSysTSBaseUnknown::AddRef() {
  return m_cRef.fetch_add(1, std::memory_order_relaxed) + 1;
}

uint32_t QORSysTSBaseUnknown::Release() {
  const uint32_t count = m_cRef.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (count == 0) delete this;
  return count;
}

QORMetaClass* QORSysTSBaseUnknown::GetMetaObject() const {
  return MetaObject();
}
QORSysTSBaseUnknown::~QORSysTSBaseUnknown() = default;

QORMetaClass* QORSysTSFindOrCreateMetaObject(const char* name, int kind, const IID& iid,
                                             QORMetaClass* parent) {
  constexpr int interfaceKind = 3;
  return zmo::internal::fct_RetrieveMetaObject(
      name, kind == interfaceKind ? QORMetaClass::Interface : QORMetaClass::Ordinary, parent, "QORNull",
      "Halvorn", 0, iid);
}

void QORSysTSFillDictionary::InitMetaClasses(QORMetaClass* interfaceClass, void*) {
  if (interfaceClass) QORFillDictionary(interfaceClass->GetClassId(), CLSID_QORMetaClass, interfaceClass);
}

HRESULT QORSysTSCreateInstance(const IID&, const IID&, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  return E_FAIL;
}
