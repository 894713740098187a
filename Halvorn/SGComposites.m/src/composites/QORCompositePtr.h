#pragma once

#include <concepts>
#include <cstddef>
#include <utility>

#include "System/QORSysTypes.h"

class QORSGComposite;

// Keeps a composite alive. A new composite has no reference: put it into one of these at once.
template <class T>
class QORCompositeTPtr {
 public:
  constexpr QORCompositeTPtr(std::nullptr_t = nullptr) {}
  QORCompositeTPtr(T* composite) : _composite(composite) {
    if (_composite) _composite->AddRef();
  }
  QORCompositeTPtr(const QORCompositeTPtr& other) : QORCompositeTPtr(other._composite) {}
  QORCompositeTPtr(QORCompositeTPtr&& other) noexcept
      : _composite(std::exchange(other._composite, nullptr)) {}
  template <std::derived_from<T> U>
  QORCompositeTPtr(const QORCompositeTPtr<U>& other) : QORCompositeTPtr(other.Get()) {}
  ~QORCompositeTPtr() {
    if (_composite) _composite->Release();
  }
  QORCompositeTPtr& operator=(QORCompositeTPtr other) noexcept {
    std::swap(_composite, other._composite);
    return *this;
  }

  T* Get() const { return _composite; }
  T* operator->() const { return _composite; }
  T& operator*() const { return *_composite; }
  explicit operator bool() const { return _composite != nullptr; }
  friend bool operator==(const QORCompositeTPtr& a, const QORCompositeTPtr& b) {
    return a._composite == b._composite;
  }

 private:
  T* _composite = nullptr;
};

// Link from a composite to its owner, which it doesn't keep alive.
template <class T>
using QORCompositeTWeakPtr = T*;

// A composite for the time of one call, without a reference: valid as long as the ring that lent it keeps it.
// Lookups of the drawing go through these, because counting references costs more than the lookup.
class QOROnStackBorrowBasePtr {
 public:
  constexpr QOROnStackBorrowBasePtr(QORSGComposite* composite = nullptr) : _composite(composite) {}

  void* PtrAsVoid() const { return _composite; }
  bool IsValid() const { return _composite != nullptr; }
  explicit operator bool() const { return IsValid(); }
  // The composite must be of the kind that the borrower asked for.
  HRESULT Lend(QORSGComposite* composite) {
    _composite = composite;
    return composite ? S_OK : E_FAIL;
  }
  friend bool operator==(const QOROnStackBorrowBasePtr&, const QOROnStackBorrowBasePtr&) = default;

 protected:
  QORSGComposite* _composite;
};

template <class T>
class QOROnStackBorrowPtr : public QOROnStackBorrowBasePtr {
 public:
  using QOROnStackBorrowBasePtr::QOROnStackBorrowBasePtr;
  template <std::derived_from<T> U>
  QOROnStackBorrowPtr(const QORCompositeTPtr<U>& lender) : QOROnStackBorrowBasePtr(lender.Get()) {}
  static QOROnStackBorrowPtr NaTValue() { return {}; }

  bool IsTraitSupported(const GUID& trait) const { return IsValid() && Ptr()->IsTraitSupported(trait); }
  T* Ptr() const { return static_cast<T*>(_composite); }
  const T* ConstPtr() const { return Ptr(); }
  T* operator->() const { return Ptr(); }
};

// Visitors of composites or rings; false stops the walk.
template <class Element>
class QORSGTraverse {
 public:
  virtual ~QORSGTraverse() = default;
  virtual bool operator()(Element& element) = 0;
};
template <class Element>
class QORSGConstTraverse {
 public:
  virtual ~QORSGConstTraverse() = default;
  virtual bool operator()(const Element& element) = 0;
};
