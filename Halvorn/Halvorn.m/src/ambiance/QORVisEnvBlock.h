#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <variant>
#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORString.h"
#include "ambiance/QORVisColor.h"

class IVisTexturePtr;
class QOR4x4Matrix;
class QORVisParameters;

// One member of one block, and how it is compared, offered as a parameter, stored and dumped.
struct QOR_EXPORT QORVisField {
  using Pointer = std::variant<uint32_t*, int32_t*, bool*, float*, QORString*, QORVisColor*, QORVisColorf*,
                               QORMathDirectionf*, QORMathVectorf*, QORMathPoint*, QOR4x4Matrix*,
                               QORVisParameters*, IVisTexturePtr*>;
  enum Trait : unsigned {
    NotCompared = 1,
    ComparedAsIdentity = 2,  // of a matrix only counts whether it is the identity
    NotDumped = 4,
    NotRead = 8,
    OtherSign = 16,  // an integer that is stored with a sign if it has none, and the other way round
    Switch = 32,     // an integer that is a boolean parameter
  };
  struct Bounds {
    float lower, upper, step;
  };
  // A value of an enumeration, its stored form and its source text.
  struct Code {
    uint32_t value, stored;
    const char* text;
  };

  QORVisField(const char* member, Pointer value, const char* key = nullptr)
      : member(member), value(value), key(key) {}
  QORVisField& With(unsigned more) { return traits |= more, *this; }
  QORVisField& Ignored() { return With(NotCompared); }
  QORVisField& ComparedIf(bool condition) { return condition ? *this : Ignored(); }
  QORVisField& Range(float lower, float upper, float step = 0) {
    return bounds = {lower, upper, step}, *this;
  }
  QORVisField& States(const char* names) { return states = names, *this; }
  // What is none of the codes becomes `other`, or else is written as it is and not read.
  QORVisField& Coded(std::span<const Code> all, const Code* other = nullptr) {
    return codes = all, otherCode = other, *this;
  }
  QORVisField& IfAbsent(float stored) { return absent = stored, *this; }

  const char* member;  // as source text names it
  Pointer value;
  // The name as a parameter, or the stored key with dots between its levels. Null: neither. A bag with the
  // empty key lies at the level of its block.
  const char* key;
  unsigned traits = 0;
  std::optional<Bounds> bounds;
  const char* states = nullptr;
  std::span<const Code> codes;
  const Code* otherCode = nullptr;
  std::optional<float> absent;  // the number that a missing key reads as
};
using QORVisFields = std::vector<QORVisField>;

#define QORVisFieldOf(member, ...) QORVisField(#member, &member __VA_OPT__(, ) __VA_ARGS__)

// Base of the values that an environment is made of. A block lists its members once, in Fields, in the order
// in which they are stored; all that deals with blocks in general walks that list.
class QOR_EXPORT QORVisEnvBlock {
 public:
  QORVisEnvBlock() = default;
  QORVisEnvBlock(const QORVisEnvBlock&) = default;
  QORVisEnvBlock& operator=(const QORVisEnvBlock&) = default;
  virtual ~QORVisEnvBlock();

  // They point into this block.
  virtual QORVisFields Fields() { return {}; }

  static QORVisFields Join(std::initializer_list<QORVisFields> lists);
  static bool AreEqual(const QORVisFields& a, const QORVisFields& b);
  // The fields that have a key. Those that a bag lacks stay as they are.
  static void ToParameters(const QORVisFields& fields, QORVisParameters& parameters);
  static void FromParameters(const QORVisFields& fields, const QORVisParameters& parameters);

 protected:
  // For those who only read through them.
  QORVisFields ConstFields() const { return const_cast<QORVisEnvBlock*>(this)->Fields(); }
};

// By the fields of the class that the two are seen as. Numbers are compared exactly.
template <std::derived_from<QORVisEnvBlock> Block>
bool operator==(const Block& a, const Block& b) {
  return QORVisEnvBlock::AreEqual(const_cast<Block&>(a).Block::Fields(),
                                  const_cast<Block&>(b).Block::Fields());
}

// Holds at most one of several variants of a block. Each has its number as `Type`; that of none is 0.
// Like a pointer, a constant slot hands out a block that can be changed.
template <class Base, class... Variants>
class QORVisSlot {
 public:
  template <class Variant>
  void Set(const Variant& block) {
    _held = block;
  }
  void Remove() { _held = std::monostate(); }

  template <class Variant>
  Variant* Get() const {
    return std::get_if<Variant>(&_held);
  }
  Base* GetAny() const {
    Base* block = nullptr;
    (void)((block = Get<Variants>()) || ...);
    return block;
  }
  auto GetType() const {
    using Type = std::common_type_t<decltype(Variants::Type)...>;
    constexpr Type types[] = {Type{}, Variants::Type...};
    return types[_held.index()];
  }

 private:
  mutable std::variant<std::monostate, Variants...> _held;
};
