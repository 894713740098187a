#pragma once

#include <memory>

// A reference to a counted object that is given back at the end of the scope. It takes over the caller's; for
// one of its own, use QORHold.
struct QORReleaser {
  template <class T>
  void operator()(T* object) const {
    object->Release();
  }
};
template <class T>
using QORHolder = std::unique_ptr<T, QORReleaser>;

// Null stays null.
template <class T>
QORHolder<T> QORHold(T* object) {
  if (object) object->AddRef();
  return QORHolder<T>(object);
}
