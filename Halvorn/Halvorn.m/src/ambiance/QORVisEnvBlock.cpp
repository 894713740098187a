/*
 * Compares blocks of settings and moves them to and from a QORVisParameters, without knowing their
 * classes. Each block lists its settings as fields; a field carries a pointer to the member in a
 * variant, with a key, traits and bounds, and std::visit picks the code by the type of the
 * pointer. As fields point into the block, a list is good only while its block lives. Writer and
 * reader are a pair: a type added to one needs its counterpart in the other.
 */
#include "ambiance/QORVisEnvBlock.h"

#include <algorithm>

#include "ambiance/QORVisParameters.h"
#include "geometry/QOR4x4Matrix.h"
#include "textures/IVisTexturePtr.h"

namespace {

// A matrix marked ComparedAsIdentity counts only as identity or not, so two different rotations
// are equal. Types other than matrices go by !=, for which a NaN differs even from itself.
template <class T>
bool IsEqual(const QORVisField& field, const T& a, const T& b) {
  if constexpr (std::same_as<T, QOR4x4Matrix>)
    return field.traits & QORVisField::ComparedAsIdentity ? !a.IsIdentity() == !b.IsIdentity()
                                                          : a.IsEqualTo(b);
  else
    return !(a != b);
}

struct ParameterWriter {
  void operator()(const float* value) const {
    if (const auto& b = field.bounds)
      bag.SetParamValue(field.key, *value, b->lower, b->upper, b->step);
    else
      bag.SetParamValue(field.key, *value);
  }
  void operator()(uint32_t* value) const { SetInteger(static_cast<int>(*value)); }
  void operator()(int32_t* value) const { SetInteger(*value); }
  void operator()(const bool* value) const { bag.SetParamBool(field.key, *value); }
  void operator()(const QORString* value) const { bag.SetParamTexture(field.key, *value); }
  void operator()(const QORVisColorf* value) const { bag.SetParamColorRGB(field.key, *value); }
  void operator()(const QORMathVectorf* value) const { bag.SetParamVector(field.key, *value); }
  void operator()(const QORMathPoint* value) const { bag.SetParamPosition(field.key, *value); }
  void operator()(const QOR4x4Matrix* value) const { bag.SetParamMatrix(field.key, *value); }
  void operator()(const QORMathDirectionf* value) const { bag.SetParamDirection(field.key, *value); }
  void operator()(const IVisTexturePtr* value) const { bag.SetParamTexture(field.key, *value); }
  // Takes the types that have no overload above, such as a nested QORVisParameters, and writes
  // nothing for them.
  void operator()(const void*) const {}

  // The first match wins: a switch goes out as a boolean, then come named states, then a range,
  // then a bare number. A range loses its step and the fractions of its bounds.
  void SetInteger(int value) const {
    if (field.traits & QORVisField::Switch)
      bag.SetParamBool(field.key, value != 0);
    else if (field.states)
      bag.SetParamState(field.key, value, QORUnicodeString(field.states));
    else if (const auto& b = field.bounds)
      bag.SetParamState(field.key, value, static_cast<int>(b->lower), static_cast<int>(b->upper));
    else
      bag.SetParamState(field.key, value);
  }

  const QORVisField& field;
  QORVisParameters& bag;
};

struct ParameterReader {
  void operator()(float* value) const { bag.GetParamValue(field.key, *value); }
  void operator()(uint32_t* value) const { *value = GetInteger(static_cast<int>(*value)); }
  void operator()(int32_t* value) const { *value = GetInteger(*value); }
  void operator()(bool* value) const { bag.GetParamBool(field.key, *value); }
  void operator()(QORString* value) const { bag.GetParamTexture(field.key, *value); }
  void operator()(QORVisColorf* value) const { bag.GetParamColor(field.key, *value); }
  void operator()(QORMathVectorf* value) const {
    // Read into a local first, so the member keeps its value if the query fails.
    if (QORMathVectorf found; SUCCEEDED(bag.GetParamVector(field.key, found))) *value = found;
  }
  void operator()(QORMathPoint* value) const { bag.GetParamPosition(field.key, *value); }
  void operator()(QOR4x4Matrix* value) const { bag.GetParamMatrix(field.key, *value); }
  void operator()(QORMathDirectionf* value) const { bag.GetParamDirection(field.key, *value); }
  void operator()(IVisTexturePtr* value) const {
    if (IVisTexturePtr found; SUCCEEDED(bag.GetParamTexture(field.key, found))) *value = found;
  }
  void operator()(void*) const {}

  int GetInteger(int value) const {
    // The local on has no value until the query succeeds, so it is read after that test.
    if (bool on; field.traits & QORVisField::Switch)
      return SUCCEEDED(bag.GetParamBool(field.key, on)) ? on : value;
    // Here value holds the member's present number, which comes back if the query doesn't set it.
    bag.GetParamState(field.key, value);
    return value;
  }

  const QORVisField& field;
  const QORVisParameters& bag;
};

}  // namespace

QORVisEnvBlock::~QORVisEnvBlock() = default;

QORVisFields QORVisEnvBlock::Join(std::initializer_list<QORVisFields> lists) {
  QORVisFields all;
  for (const QORVisFields& fields : lists) all.insert(all.end(), fields.begin(), fields.end());
  return all;
}

// Lists of different length are unequal. std::get throws if the fields at one place point to
// different types, so both lists should come from the same class.
bool QORVisEnvBlock::AreEqual(const QORVisFields& a, const QORVisFields& b) {
  return std::ranges::equal(a, b, [](const QORVisField& x, const QORVisField& y) {
    // Both fields must carry the trait to be skipped; with one alone they are compared.
    if (x.traits & y.traits & QORVisField::NotCompared) return true;
    return std::visit([&]<class T>(T* value) { return IsEqual(x, *value, *std::get<T*>(y.value)); }, x.value);
  });
}

void QORVisEnvBlock::ToParameters(const QORVisFields& fields, QORVisParameters& parameters) {
  for (const QORVisField& field : fields) {
    if (field.key) std::visit(ParameterWriter{field, parameters}, field.value);
  }
}

// The list is const, but its pointers lead into the block, and that is what changes. Fields
// without a key keep their values.
void QORVisEnvBlock::FromParameters(const QORVisFields& fields, const QORVisParameters& parameters) {
  for (const QORVisField& field : fields) {
    if (field.key) std::visit(ParameterReader{field, parameters}, field.value);
  }
}
