/*
 * Builds and compares parameter descriptions and translates their types to and from text. Both
 * conversions go through one table, in which a name's position is the enum's value.
 */
#include "materials/VisMaterialParameter.h"

#include <algorithm>

#include "System/QORCheck.h"

namespace {

// Must keep the order of the Type enum: "Texture" at index 3 is eTexture.
constexpr std::string_view TypeNames[] = {"Invalid", "Float", "FloatParam", "Texture", "Int"};
constexpr int TypeBits = 0xF;

}  // namespace

// eFloat with a count of 0 gets 1 element, while eInvalid keeps its 0.
VisMaterialParameter::VisMaterialParameter(const QORUnicodeString& name, Type type, int elementCount,
                                           unsigned char gammaCorrection, unsigned char madSupported)
    : _name(name),
      _elementCount(type != eInvalid && elementCount == 0 ? 1 : elementCount),
      _type(type & TypeBits),
      _gammaCorrection(gammaCorrection & 1),
      _madSupported(madSupported & 1) {}

bool VisMaterialParameter::operator==(const VisMaterialParameter& other) const {
  return _name == other._name && _type == other._type && _elementCount == other._elementCount &&
         _gammaCorrection == other._gammaCorrection;
}

VisMaterialParameter::Type VisMaterialParameter::Convert(const char* iStr) {
  if (!QORCheckPointer(iStr)) return eInvalid;
  const auto found = std::ranges::find(TypeNames, iStr);
  return found == std::end(TypeNames) ? eInvalid : static_cast<Type>(found - TypeNames);
}

const char* VisMaterialParameter::Convert(Type type) {
  // data() ends in a null character here, because each view covers a whole literal.
  return type >= 0 && type < std::ssize(TypeNames) ? TypeNames[type].data() : "";
}
