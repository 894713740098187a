/*
 * Keeps typed records in a map by name, beside a list of the names in the order they were added.
 * Obtain finds or creates the record a setter fills, and SetNumbers tells that setter whether
 * anything changed.
 */
#include "ambiance/l_QORVisParameters.h"

#include <algorithm>

#include "textures/IVisTexture.h"

l_QORVisParameters::Record::Record(Type type, unsigned flags) : type(type), flags(flags) {
  if (type == Type::Value) numbers = {0, 0, 1, 0.01f};
  if (type == Type::State) numbers = {0, 0, 100};
}

// Takes at most five values; numbers beyond those given keep their content. A NaN counts as a
// change each time.
bool l_QORVisParameters::Record::SetNumbers(std::initializer_list<double> values) {
  if (std::equal(values.begin(), values.end(), numbers.begin())) return false;
  std::ranges::copy(values, numbers.begin());
  return true;
}

// Flags are ignored, and Value and State compare by the first number alone: {2, 0, 1} matches {2,
// 0, 100}.
bool l_QORVisParameters::Record::HasValueOf(const Record& other) const {
  if (type != other.type) return false;
  switch (type) {
    case Type::Value:
    case Type::State:
      return numbers[0] == other.numbers[0];
    case Type::TextureName:
    case Type::String:
      return text == other.text;
    case Type::Texture:
      return texture == other.texture;
    case Type::Matrix:
      return matrix && other.matrix ? matrix->IsEqualTo(*other.matrix) != 0 : !matrix && !other.matrix;
    default:
      return numbers == other.numbers;
  }
}

const l_QORVisParameters::Record* l_QORVisParameters::Find(const char* name, Type type) const {
  const auto found = name ? records.find(name) : records.end();
  return found != records.end() && found->second.type == type ? &found->second : nullptr;
}

l_QORVisParameters::Record* l_QORVisParameters::Obtain(const char* name, Type type, unsigned flags) {
  if (!name) return nullptr;
  const auto found = records.find(name);
  Record* const record = found == records.end() ? nullptr : &found->second;
  // In this mode nothing is added or retyped, and differing flags stay as they were.
  if (mode == QORVisParameters::ModifyOnly) return record && record->type == type ? record : nullptr;
  if (!record) return &records.try_emplace(order.emplace_back(name), type, flags).first->second;
  // Resets the contents to the type's defaults, but the name keeps its place in the order.
  if (record->type != type || record->flags != flags) *record = Record(type, flags);
  return record;
}
