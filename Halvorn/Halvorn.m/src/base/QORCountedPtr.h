#pragma once

#include <utility>

// Holds one reference on an object that has AddRef and Release. T may be incomplete wherever the pointer is
// only read.
template <class T>
class QORCountedPtr {
 public:
  constexpr QORCountedPtr() = default;
  QORCountedPtr(T* object) : _object(object) {
    if (_object) _object->AddRef();
  }
  QORCountedPtr(const QORCountedPtr& other) : QORCountedPtr(other._object) {}
  QORCountedPtr(QORCountedPtr&& other) noexcept : _object(std::exchange(other._object, nullptr)) {}
  ~QORCountedPtr() {
    if (_object) _object->Release();
  }
  // The former object is released last, so that its end may look at this pointer.
  QORCountedPtr& operator=(QORCountedPtr other) noexcept {
    std::swap(_object, other._object);
    return *this;
  }

  // Takes over the caller's reference, such as that of a creation.
  static QORCountedPtr Adopt(T* object) {
    QORCountedPtr pointer;
    pointer._object = object;
    return pointer;
  }

  T* Get() const { return _object; }
  T* operator->() const { return _object; }
  operator T*() const { return _object; }

 private:
  T* _object = nullptr;
};
