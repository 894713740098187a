/*
 * Implements the root class: its end of life, its interface queries and the redirection to another
 * object. The last Release leads to Die, which removes the object from QORObjectTable and deletes
 * it. Requests that concern identity or class go through GetImpl, which yields the extended object
 * where SetImpl has set one. Flags in the object itself tell whether the table has to be asked at
 * all, which spares ordinary objects the lookup.
 */
#include "System/QORBaseUnknown.h"

#include <new>

#include "System/QOROMModule.h"
#include "System/QORObjectTable.h"

QORImplementClassWith(QORBaseUnknown,
                      zmo::internal::fct_RetrieveMetaObject(
                          "QORBaseUnknown", QORMetaClass::Ordinary, nullptr, "QORNull", "Halvorn",
                          sizeof(QORBaseUnknown), QORMakeGuid("{00000000-0000-0000-C000-000000000046}")));

QORBaseUnknown::QORBaseUnknown(QORBaseUnknown* delegate) {
  QORBaseUnknown::SetImpl(delegate);
}

QORBaseUnknown::~QORBaseUnknown() {
  // Covers objects that are destroyed without Die, such as those on the stack.
  if (QORObjectTable::Has(this)) QORObjectTable::Forget(this);
}

// If a destructor calls AddRef and Release, the count goes from 0 to 1 and back to 0 and leads
// here again; the flag, set in one atomic step, ends that second call.
void QORBaseUnknown::Die() {
  // A destructor may lend the object out once more: that doesn't destroy it twice.
  if (m_flags.fetch_or(Dying, std::memory_order_relaxed) & Dying) return;
  if (QORObjectTable::Has(this)) QORObjectTable::Forget(this);
  delete this;
}

bool QORBaseUnknown::AddRefIfAlive() {
  uint32_t count = m_cRef.load(std::memory_order_relaxed);
  while (count != 0 && !(m_flags.load(std::memory_order_relaxed) & Dying)) {
    // A failed exchange reloads the count, and the loop tests it again, so a count that has
    // dropped to 0 is never raised.
    if (m_cRef.compare_exchange_weak(count, count + 1, std::memory_order_relaxed)) return true;
  }
  return false;
}

HRESULT QORBaseUnknown::QueryInterface(const IID& iid, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  // Objects may derive from the interface itself.
  for (const QORMetaClass* meta = GetMetaObject(); meta; meta = meta->GetMetaObjectOfBaseClass()) {
    // The class chain is this object's own, whereas the dictionary below is asked for the object
    // behind it.
    if (meta->GetClassId() == iid) {
      AddRef();
      *out = this;
      return S_OK;
    }
  }
  *out = QORQueryDictionary(GetImpl(0), iid);
  return *out ? S_OK : E_NOINTERFACE;
}

void* QORBaseUnknown::QueryInterface(const char* interfaceName) const {
  IID iid;
  void* found = nullptr;
  if (SUCCEEDED(QueryDicoIIDByName(interfaceName, iid))) {
    const_cast<QORBaseUnknown*>(this)->QueryInterface(iid, &found);
  }
  return found;
}

HRESULT QORBaseUnknown::GetTypeInfoCount(uint32_t*) {
  return E_NOTIMPL;
}
HRESULT QORBaseUnknown::GetTypeInfo(uint32_t, uint32_t, void**) {
  return E_NOTIMPL;
}
HRESULT QORBaseUnknown::GetIDsOfNames(const IID&, char16_t**, uint32_t, uint32_t, int32_t*) {
  return E_NOTIMPL;
}
HRESULT QORBaseUnknown::Invoke(int32_t, const IID&, uint32_t, uint16_t, void*, void*, void*, uint32_t*) {
  return E_NOTIMPL;
}

const char* QORBaseUnknown::IsA() const {
  return GetMetaObject()->GetMetaName();
}
int QORBaseUnknown::IsAKindOf(const char* className) const {
  return GetMetaObject()->IsAKindOf(className);
}

// Adds no reference to the result. Without a living extended object it is this object itself.
QORBaseUnknown* QORBaseUnknown::GetImpl(int) const {
  QORBaseUnknown* extended = nullptr;
  if (m_flags.load(std::memory_order_relaxed) & Extension) {
    extended = QORObjectTable::Change(this, [](const QORObjectTable::Record& record) {
      return record.extended ? record.extended->PeekComponent() : nullptr;
    });
  }
  return extended ? extended : const_cast<QORBaseUnknown*>(this);
}

void QORBaseUnknown::SetImpl(QORBaseUnknown* extended) {
  // Extending itself counts as null, which ends an extension.
  QORSysWeakRef* ref = extended && extended != this ? extended->GetComponentWeakRef() : nullptr;
  if (!ref && !(m_flags.load(std::memory_order_relaxed) & Extension)) return;
  m_flags.fetch_or(Extension, std::memory_order_relaxed);
  // Afterwards ref holds the previous weak reference, which is released only once the table's
  // callback has returned.
  QORObjectTable::Change(this, [&](QORObjectTable::Record& record) { std::swap(record.extended, ref); });
  if (ref) ref->Release();
}

int QORBaseUnknown::IsNull() const {
  return 0;
}
int QORBaseUnknown::IsEqual(const QORBaseUnknown* other) const {
  // An extension therefore equals the object it extends.
  return other && other->GetImpl(0) == GetImpl(0);
}
void QORBaseUnknown::ChangeComponentState(int) {}

void* QORBaseUnknown::operator new(size_t size) noexcept {
  return ::operator new(size, std::nothrow);
}
void QORBaseUnknown::operator delete(void* block) noexcept {
  ::operator delete(block);
}

// Tests and returns the object behind the given one, without a further reference for the caller.
QORBaseUnknown* QORSysDynamicCast(const QORBaseUnknown* object, const char* className) {
  QORBaseUnknown* const impl = object ? object->GetImpl(0) : nullptr;
  return impl && impl->IsAKindOf(className) ? impl : nullptr;
}
