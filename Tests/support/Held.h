#pragma once

#include <memory>

// Objects that end with Release.
template <class T>
struct Releaser {
  void operator()(T* object) const { object->Release(); }
};
template <class T>
using Held = std::unique_ptr<T, Releaser<T>>;
