#pragma once

#include <utility>

#include "System/QORSysTypes.h"

// Counted handle: keeps its object alive. Null by default, and ordered by address, so that it can be a key.
// A handle of an interface takes any other handle and asks its object for the interface.
// T may be incomplete wherever the pointer is only read.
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
  // The former object is released last, so that its end may look at this handle.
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
  operator T*() const { return m_object; }

 private:
  T* m_object = nullptr;
};
