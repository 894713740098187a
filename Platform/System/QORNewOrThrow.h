#pragma once

#include <new>
#include <utility>

// Many classes have an operator new of their own, and creation functions, that answer null when memory runs
// out. Readers take these: what they throw is caught in one place, which refuses the file.
template <class T>
T* QOROrThrow(T* made) {
  return made ? made : throw std::bad_alloc();
}

template <class T, class... Arguments>
T* QORNewOrThrow(Arguments&&... arguments) {
  return QOROrThrow(new T(std::forward<Arguments>(arguments)...));
}
