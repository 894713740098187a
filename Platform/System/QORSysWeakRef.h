#pragma once

#include <mutex>
#include <utility>

#include "System/QORBaseUnknown.h"

// Points to an object while it lives, without keeping it alive. One a watched object, shared by all holders;
// got from QORBaseUnknown::GetComponentWeakRef.
class QOR_EXPORT QORSysWeakRef {
 public:
  // The object with one reference for the caller, or null once it died.
  QORBaseUnknown* GetComponent();
  // The object without a reference: for callers who know that somebody else keeps it.
  QORBaseUnknown* PeekComponent() const { return m_object.load(std::memory_order_acquire); }

  uint32_t AddRef();
  uint32_t Release();

 private:
  friend class QORBaseUnknown;
  friend struct QORObjectTable;
  explicit QORSysWeakRef(QORBaseUnknown* object) : m_object(object) {}
  ~QORSysWeakRef() = default;
  void Clear();

  std::mutex m_mutex;  // an object can't die between the look at it and the reference taken on it
  std::atomic<QORBaseUnknown*> m_object;
  std::atomic<uint32_t> m_holders{1};
};

// Counted handle: keeps its object alive. Null by default, and ordered by address, so that it can be a key.
// A handle of an interface takes any other handle and asks its object for the interface.
template <class T>
class QOR_EXPORT QORHandler {
 public:
  QORHandler() = default;
  QORHandler(T* object) : m_object(object) {
    if (m_object) m_object->AddRef();
  }
  QORHandler(const QORHandler& other) : QORHandler(other.m_object) {}
  QORHandler(QORHandler&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
  template <class U>
  explicit QORHandler(const QORHandler<U>& other) {
    void* found = nullptr;
    if (other && SUCCEEDED(other->QueryInterface(T::ClassId(), &found))) m_object = static_cast<T*>(found);
  }
  QORHandler& operator=(QORHandler other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }
  ~QORHandler() {
    if (m_object) m_object->Release();
  }

  // Takes over the caller's reference.
  static QORHandler Adopt(T* object) {
    QORHandler handler;
    handler.m_object = object;
    return handler;
  }

  T* Get() const { return m_object; }
  T* operator->() const { return m_object; }
  T& operator*() const { return *m_object; }
  explicit operator bool() const { return m_object != nullptr; }
  friend bool operator==(const QORHandler& a, const QORHandler& b) { return a.m_object == b.m_object; }
  friend auto operator<=>(const QORHandler& a, const QORHandler& b) {
    return std::compare_three_way{}(a.m_object, b.m_object);
  }

 private:
  T* m_object = nullptr;
};
using QORBaseUnknown_var = QORHandler<QORBaseUnknown>;

// Weak reference as a member: answers null once the object died.
class QOR_EXPORT QORBaseUnknown_WR {
 public:
  QORBaseUnknown_WR() = default;
  QORBaseUnknown_WR(const QORBaseUnknown* object) : m_ref(object ? object->GetComponentWeakRef() : nullptr) {}
  QORBaseUnknown_WR(const QORBaseUnknown_WR& other) : m_ref(other.m_ref) {
    if (m_ref) m_ref->AddRef();
  }
  QORBaseUnknown_WR(QORBaseUnknown_WR&& other) noexcept : m_ref(std::exchange(other.m_ref, nullptr)) {}
  QORBaseUnknown_WR& operator=(QORBaseUnknown_WR other) noexcept {
    std::swap(m_ref, other.m_ref);
    return *this;
  }
  ~QORBaseUnknown_WR() {
    if (m_ref) m_ref->Release();
  }

  // Without a reference: for callers who know that somebody else keeps the object.
  QORBaseUnknown* Get() const { return m_ref ? m_ref->PeekComponent() : nullptr; }
  // With a reference of the handle's own.
  QORBaseUnknown_var Lock() const {
    return QORBaseUnknown_var::Adopt(m_ref ? m_ref->GetComponent() : nullptr);
  }

 private:
  QORSysWeakRef* m_ref = nullptr;
};
