#pragma once

#include <new>
#include <utility>

// An object of a class whose own operator new answers null when memory runs out. Readers take it: what they
// throw is caught in one place, which refuses the file.
template <class T, class... Arguments>
T* QORNewOrThrow(Arguments&&... arguments) {
  T* const made = new T(std::forward<Arguments>(arguments)...);
  return made ? made : throw std::bad_alloc();
}
