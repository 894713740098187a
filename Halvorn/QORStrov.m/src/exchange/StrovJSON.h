#pragma once

#include "Engine/VisJSON.h"

// What all writers of a manifest need.
namespace strov {

// A new null element at the end.
inline VisJSONValue& Append(VisJSONValue& array) {
  return array[array.Size()];
}

template <class Range>
VisJSONValue ArrayOf(const Range& values) {
  VisJSONValue array(VisJSONValue::listKind);
  for (const auto& value : values) Append(array) = value;
  return array;
}

inline void WriteIndex(VisJSONValue& entry, const char* key, int32_t index) {
  if (index >= 0) entry[key] = index;
}

}  // namespace strov
