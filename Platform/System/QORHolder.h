#pragma once

#include <memory>

// A reference to a counted object that is given back at the end of the scope. It takes over the caller's; for
// one of its own, call AddRef first.
struct QORReleaser {
  template <class T>
  void operator()(T* object) const {
    object->Release();
  }
};
template <class T>
using QORHolder = std::unique_ptr<T, QORReleaser>;
