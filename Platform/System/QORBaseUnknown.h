#pragma once

#include <atomic>
#include <cstddef>

#include "System/QORMetaClass.h"

class QORSysWeakRef;

// Root of the objects that are counted, know their class and answer interfaces.
// An object starts with one reference, however it is created; the last Release destroys it, with m_cRef at 0.
// Reps, primitives and matrices exist in millions: the root holds a count and a flag word, and whatever only
// few objects need (weak references, adaptors, extensions) lies in a table that only flagged objects touch.
class QOR_EXPORT QORBaseUnknown {
 public:
  QORBaseUnknown() = default;
  // An extension of the given object, see SetImpl.
  explicit QORBaseUnknown(QORBaseUnknown* delegate);
  // The count and the identity belong to each object: nothing of them is copied.
  QORBaseUnknown(const QORBaseUnknown&) {}
  QORBaseUnknown& operator=(const QORBaseUnknown&) { return *this; }

  // The interface of this identifier, with one reference for the caller.
  virtual HRESULT QueryInterface(const IID& iid, void** out);
  virtual uint32_t AddRef() { return m_cRef.fetch_add(1, std::memory_order_relaxed) + 1; }
  virtual uint32_t Release() {
    const uint32_t count = m_cRef.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (count == 0) Die();
    return count;
  }

  // Automation is not offered: E_NOTIMPL.
  virtual HRESULT GetTypeInfoCount(uint32_t* count);
  virtual HRESULT GetTypeInfo(uint32_t index, uint32_t locale, void** info);
  virtual HRESULT GetIDsOfNames(const IID& iid, char16_t** names, uint32_t count, uint32_t locale,
                                int32_t* ids);
  virtual HRESULT Invoke(int32_t id, const IID& iid, uint32_t locale, uint16_t flags, void* parameters,
                         void* result, void* exception, uint32_t* wrongArgument);

  // The interface of this name, with one reference for the caller, or null.
  virtual void* QueryInterface(const char* interfaceName) const;

  virtual ~QORBaseUnknown();

  static QORMetaClass* MetaObject();
  static const char* ClassName() { return MetaObject()->GetMetaName(); }
  static const IID& ClassId() { return MetaObject()->GetClassId(); }
  static QORBaseUnknown* CreateItself() { return nullptr; }
  virtual QORMetaClass* GetMetaObject() const;
  virtual const char* IsA() const;
  virtual int IsAKindOf(const char* className) const;

  // The object that does the work: the extended object for an extension, the one behind an adaptor, else
  // itself.
  virtual QORBaseUnknown* GetImpl(int = 0) const;
  // Makes this object an extension of another one, which it doesn't keep alive: once that one died, or with
  // null, it is an object of its own again.
  virtual void SetImpl(QORBaseUnknown* extended);

  virtual int IsNull() const;
  // Whether both stand for the same object.
  virtual int IsEqual(const QORBaseUnknown* other) const;
  virtual void ChangeComponentState(int state);

  // The object's weak reference, with one holder more; the caller gives it back with QORSysWeakRef::Release.
  QORSysWeakRef* GetComponentWeakRef() const;

  // Null when there is no memory: `new` then yields null.
  static void* operator new(size_t size) noexcept;
  static void* operator new(size_t, void* place) noexcept { return place; }
  static void operator delete(void* block) noexcept;
  static void operator delete(void*, void*) noexcept {}

 protected:
  std::atomic<uint32_t> m_cRef{1};

 private:
  friend struct QORObjectTable;
  enum Flag : uint32_t { Dying = 1, InTable = 2, Extension = 4 };

  void Die();
  // Takes a reference unless the object is dying.
  bool AddRefIfAlive();

  mutable std::atomic<uint32_t> m_flags{0};
};
static_assert(sizeof(QORBaseUnknown) == 16);

// The object behind the given one when it is of this class or derives from it, else null.
QOR_EXPORT QORBaseUnknown* QORSysDynamicCast(const QORBaseUnknown* object, const char* className);

template <class T>
T* QORSysDynamicCast(const QORBaseUnknown* object) {
  QORBaseUnknown* const impl = object ? object->GetImpl(0) : nullptr;
  return impl && impl->GetMetaObject()->IsAKindOf(T::MetaObject()) ? static_cast<T*>(impl) : nullptr;
}
