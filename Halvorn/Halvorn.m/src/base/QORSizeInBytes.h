#pragma once

#include <cstddef>

// The answer to GetSizeInBytes, which each class of a hierarchy builds on the one of its base. Mode 3 is the
// object alone, 2 the arrays that it holds, 0 these and the objects that it owns, any other everything.
inline unsigned QORSizeInBytes(int mode, size_t object, size_t arrays, size_t owned, auto&& base) {
  if (mode == 3) return static_cast<unsigned>(object);
  if (mode == 2) return static_cast<unsigned>(base(2) + arrays);
  return static_cast<unsigned>(base(0) + arrays + owned + (mode == 0 ? 0 : object));
}
