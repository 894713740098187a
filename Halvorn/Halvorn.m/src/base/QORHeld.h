#pragma once

#include <memory>

// Takes over a reference, and gives it back with Release.
struct QORReleaser {
  void operator()(auto* object) const { object->Release(); }
};
template <class T>
using QORHeld = std::unique_ptr<T, QORReleaser>;

// With a reference of its own; null stays null.
template <class T>
QORHeld<T> QORHold(T* object) {
  if (object) object->AddRef();
  return QORHeld<T>(object);
}
