#pragma once

#include <mutex>
#include <utility>

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"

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
