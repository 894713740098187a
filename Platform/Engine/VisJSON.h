#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "System/QORExport.h"

template <class T>
concept VisJSONInteger = std::integral<T> && !std::same_as<T, bool>;

// A JSON value: null, a number, a flag, a text, a list or a record that keeps the order of its members.
// A number keeps the kind it was made from until it is printed. A reference to an element or member stays
// valid while siblings are added; it ends when its parent is assigned or destroyed.
class QOR_EXPORT VisJSONValue {
 public:
  enum ValueType : uint8_t {
    noneKind = 0,
    intValue = 1,
    floatingKind = 2,
    flagKind = 3,
    textKind = 4,
    listKind = 5,
    recordKind = 6
  };
  static const VisJSONValue theNULL;

  constexpr VisJSONValue() = default;
  VisJSONValue(ValueType type) : _type(type) {}  // 0, 0.0, false, "", [] or {}
  template <VisJSONInteger I>
  VisJSONValue(I value)
      : _bits(static_cast<uint64_t>(value)), _form(value > I{0} && _bits >> 63), _type(intValue) {}
  VisJSONValue(float value);
  VisJSONValue(double value);
  template <std::same_as<bool> B>  // only a bool, never a pointer
  VisJSONValue(B value) : _bits(value), _type(flagKind) {}
  VisJSONValue(const char* text);
  VisJSONValue(const std::string& text);
  VisJSONValue(const VisJSONValue& other);
  VisJSONValue(VisJSONValue&& other) noexcept { Swap(other); }
  VisJSONValue& operator=(const VisJSONValue& other);
  VisJSONValue& operator=(VisJSONValue&& other) noexcept {
    VisJSONValue taken(std::move(other));  // first, because it may lie inside this value
    Swap(taken);
    return *this;
  }
  ~VisJSONValue() {
    if (OwnsMemory()) Free();
  }

  // Writing access makes the missing member, or the element just behind the last, as null; a null value
  // becomes a record or a list. Where the value is of another kind, or the index lies further behind, what is
  // written is lost. Reading access answers theNULL for all that is missing.
  VisJSONValue& operator[](std::string_view key);
  const VisJSONValue& operator[](std::string_view key) const;
  template <VisJSONInteger I>
  VisJSONValue& operator[](I index) {
    return Element(static_cast<uint64_t>(index));
  }
  template <VisJSONInteger I>
  const VisJSONValue& operator[](I index) const {
    return Element(static_cast<uint64_t>(index));
  }

  bool operator!() const { return IsNULL(); }
  bool IsNULL() const { return _type == noneKind; }
  bool IsEmpty() const;  // null, [] or {}
  bool IsInt() const;    // an integer that fits into 32 bits
  bool IsLongLong() const { return _type == intValue && _form == 0; }
  bool IsFloat() const { return IsDouble(); }
  bool IsDouble() const { return _type == intValue || _type == floatingKind; }  // every number
  bool IsBool() const { return _type == flagKind; }
  bool IsString() const { return _type == textKind; }
  bool IsArray() const { return _type == listKind; }
  bool IsObject() const { return _type == recordKind; }
  ValueType GetValueType() const { return _type; }

  // Integers are truncated and clamped. A text gives the floating number that it begins with.
  int AsInt() const;
  int64_t AsLongLong() const;
  float AsFloat() const;
  double AsDouble() const;
  bool AsBool() const;
  std::string AsString() const;  // empty unless a text

  unsigned Size() const;  // elements or members
  std::vector<std::string> GetMemberNames() const;

 private:
  friend class VisJSONParser;
  friend class VisJSONPrinter;
  struct Children;
  struct LongText;

  static constexpr size_t shortTextSize = 14;
  static constexpr uint8_t longText = 15;

  void Swap(VisJSONValue& other) noexcept {
    std::swap(_bits, other._bits);
    std::swap(_single, other._single);
    std::swap(_unused, other._unused);
    std::swap(_form, other._form);
    std::swap(_type, other._type);
  }
  bool OwnsMemory() const {
    return _bits != 0 && (_type >= listKind || (_type == textKind && _form == longText));
  }
  void Free();
  void SetText(std::string_view text);  // on a null value only
  std::string_view TextView() const;
  void Adopt(ValueType type, VisJSONValue* values, size_t count);  // on a null value only
  Children* GetChildren() const { return reinterpret_cast<Children*>(_bits); }
  VisJSONValue& Append();
  std::string_view KeyAt(unsigned member) const;
  const VisJSONValue& ChildAt(unsigned index) const;  // an element, or a member's value
  VisJSONValue* FindMember(std::string_view key) const;
  VisJSONValue& Element(uint64_t index);
  const VisJSONValue& Element(uint64_t index) const;

  // 16 bytes, since documents hold millions of values. `_bits` is an integer, a double, a flag or the address
  // of what the value owns; `_single` is the same number as float. A short text lies in the first 14 bytes.
  uint64_t _bits = 0;
  float _single = 0;
  uint16_t _unused = 0;
  uint8_t _form =
      0;  // text: its length, or longText; integer: 1 above the signed range; number: 1 for a float
  ValueType _type = noneKind;
};

class QOR_EXPORT VisJSONReader {
 public:
  // False, and a null value, unless the whole text is one valid document of at most 512 levels.
  static bool Parse(const std::string& text, VisJSONValue& out);

  // For documents with lists of millions of records, which take many times more memory as values than as
  // text. The lists of these names in the outer record come as the texts of their elements, and are null in
  // the value. The document is only valid if each of them is: ParseElement tells, on any thread. One that
  // names a list twice comes as a value only.
  struct LongList {
    std::string_view name;
    std::vector<std::string_view> elements = {};  // in the text, which must outlive them
    bool isFound = false;
  };
  static bool Parse(const std::string& text, VisJSONValue& out, std::span<LongList> lists);
  static bool ParseElement(std::string_view element, VisJSONValue& out);
};

class QOR_EXPORT VisCompactJSONWriter {
 public:
  static std::string Write(const VisJSONValue& value);  // no blanks
};

class QOR_EXPORT VisFancyJSONWriter {
 public:
  static std::string Write(
      const VisJSONValue& value);  // a line for each value, indented by two blanks a level
  // The same as a part of a larger text, which is at this level.
  static void Append(const VisJSONValue& value, unsigned level, std::string& text);
};
