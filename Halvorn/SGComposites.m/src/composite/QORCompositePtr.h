#pragma once

#include <concepts>
#include <cstddef>
#include <utility>

#include "System/QORSysTypes.h"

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
class QOROnStackBorrowBasePtr {
 public:
  virtual ~QOROnStackBorrowBasePtr() = default;
  virtual bool IsTraitSupported(const GUID&) const { return false; }
  void* PtrAsVoid() const { return _composite; }
  bool IsValid() const { return _composite != nullptr; }
  // The pointer must have the type that the borrower asked for.
  void Lend(void* composite) { _composite = composite; }

 protected:
  void* _composite = nullptr;
};

template <class T>
class QOROnStackBorrowPtr : public QOROnStackBorrowBasePtr {
 public:
  bool IsTraitSupported(const GUID& trait) const override {
    return IsValid() && Ptr()->IsTraitSupported(trait);
  }
  T* Ptr() const { return static_cast<T*>(_composite); }
  T* operator->() const { return Ptr(); }
};
