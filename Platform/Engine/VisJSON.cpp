/*
 * Stores a JSON value in 16 bytes and hands out its content. Numbers, flags and short texts lie in
 * the value itself; longer texts and children lie on the heap, at the address in `_bits`, which is
 * 0 for a list or record without children. New children come through Append, apart from lists that
 * Adopt fills in one go. Lookups by key go through FindMember, which scans small records and asks
 * a map for large ones, so Append has to keep that map complete.
 */
#include "Engine/VisJSON.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <map>
#include <memory>
#include <new>

constinit const VisJSONValue VisJSONValue::theNULL;

// Length and characters share one allocation, the characters right behind this header and without
// a terminating zero.
struct VisJSONValue::LongText {
  size_t size;
  char* Bytes() { return reinterpret_cast<char*>(this + 1); }
};

// The elements of a list, or the keys and values of a record in turn. They lie behind this object as long as
// they fit, then in further blocks, each as large as all before it, so that none ever moves.
struct VisJSONValue::Children {
  struct Growth {
    std::vector<VisJSONValue*> blocks;
    std::map<std::string_view, uint32_t> places;  // value of each key, once there are many
  };
  static constexpr uint32_t maxSize = std::numeric_limits<uint32_t>::max() - 1;
  static constexpr uint32_t manyValues = 32;

  // The slots stay raw memory until Append or Adopt constructs values in them; `size` tells how
  // many are alive. The capacity must not be 0, because At and Append divide by it.
  static Children* Make(size_t capacity) {
    void* block = operator new(sizeof(Children) + capacity * sizeof(VisJSONValue));
    return new (block) Children{0, static_cast<uint32_t>(capacity), nullptr};
  }

  VisJSONValue* First() { return reinterpret_cast<VisJSONValue*>(this + 1); }

  // Block n starts at index capacity << n and holds as many values. With capacity 4, index 13
  // gives 13 / 4 = 3, a bit width of 2 and so block 1, which starts at 8; the value is at place 5
  // there.
  VisJSONValue& At(uint32_t index) {
    if (index < capacity) return First()[index];
    const int block = std::bit_width(index / capacity) - 1;
    return growth->blocks[block][index - (size_t{capacity} << block)];
  }

  VisJSONValue& Append() {
    // True when the size is the capacity times a power of two, which is when the blocks are full:
    // with capacity 4 at 4, 8 and 16, but not at 5 or 12. The new block doubles the room.
    if (size >= capacity && std::has_single_bit(size / capacity) && size % capacity == 0) {
      if (!growth) growth = new Growth;
      growth->blocks.push_back(static_cast<VisJSONValue*>(operator new(size * sizeof(VisJSONValue))));
    }
    return *new (&At(size++)) VisJSONValue;
  }

  uint32_t size;
  uint32_t capacity;  // of the part behind this object
  Growth* growth;
};

VisJSONValue::VisJSONValue(float value)
    : _bits(std::bit_cast<uint64_t>(double{value})), _single(value), _form(1), _type(floatingKind) {}

VisJSONValue::VisJSONValue(double value)
    : _bits(std::bit_cast<uint64_t>(value)), _single(static_cast<float>(value)), _type(floatingKind) {}

VisJSONValue::VisJSONValue(const char* text) {
  SetText(text ? text : "");
}

VisJSONValue::VisJSONValue(const std::string& text) {
  SetText(text);
}

VisJSONValue::VisJSONValue(const VisJSONValue& other) {
  if (!other.OwnsMemory()) {
    // Nothing is owned, so the bytes are the whole value; a short text also runs across several
    // fields.
    std::memcpy(static_cast<void*>(this), &other, sizeof(*this));
  } else if (other._type == textKind) {
    SetText(other.TextView());
  } else {
    Children* source = other.GetChildren();
    _bits = reinterpret_cast<uint64_t>(Children::Make(std::max(source->size, 1u)));
    // Set before the first Append, which enters keys into the map only if it sees a record.
    _type = other._type;
    for (uint32_t i = 0; i < source->size; ++i) Append() = source->At(i);
  }
}

VisJSONValue& VisJSONValue::operator=(const VisJSONValue& other) {
  // Copied first, because `other` may lie inside this value, whose old content goes with `copy` at
  // the end.
  VisJSONValue copy(other);
  Swap(copy);
  return *this;
}

void VisJSONValue::Free() {
  if (_type == textKind) {
    operator delete(reinterpret_cast<void*>(_bits));
    return;
  }
  Children* children = GetChildren();
  // The blocks are raw memory, so the values need explicit destruction, and this must precede the
  // release of the growth that At reads. Nested values free themselves in the same way.
  for (uint32_t i = 0; i < children->size; ++i) children->At(i).~VisJSONValue();
  if (children->growth) {
    for (VisJSONValue* block : children->growth->blocks) operator delete(block);
    delete children->growth;
  }
  operator delete(children);
}

void VisJSONValue::SetText(std::string_view text) {
  // Up to 14 bytes fit in front of `_form`, which then holds the length. A text of 15 bytes goes
  // to the heap, and there `_form` is the mark longText.
  if (text.size() <= shortTextSize) {
    std::memcpy(static_cast<void*>(this), text.data(), text.size());
    _form = static_cast<uint8_t>(text.size());
  } else {
    auto* block = static_cast<LongText*>(operator new(sizeof(LongText) + text.size()));
    block->size = text.size();
    std::memcpy(block->Bytes(), text.data(), text.size());
    _bits = reinterpret_cast<uint64_t>(block);
    _form = longText;
  }
  _type = textKind;
}

std::string_view VisJSONValue::TextView() const {
  if (_type != textKind) return {};
  if (_form != longText) return {reinterpret_cast<const char*>(this), _form};
  auto* block = reinterpret_cast<LongText*>(_bits);
  return {block->Bytes(), block->size};
}

// Moves the values out of the array. For a record, `count` includes keys and values in turn. A
// repeated key keeps its first place and takes the last value, so fewer slots may be used than
// were made.
void VisJSONValue::Adopt(ValueType type, VisJSONValue* values, size_t count) {
  _type = type;
  if (count == 0) return;
  if (count > Children::maxSize) throw std::bad_alloc();
  Children* children = Children::Make(count);
  _bits = reinterpret_cast<uint64_t>(children);
  if (type == listKind) {
    for (size_t i = 0; i < count; ++i) new (children->First() + i) VisJSONValue(std::move(values[i]));
    children->size = static_cast<uint32_t>(count);
    return;
  }
  for (size_t i = 0; i < count; i += 2) {
    VisJSONValue* member = FindMember(values[i].TextView());
    if (!member) {
      Append() = std::move(values[i]);
      member = &Append();
    }
    *member = std::move(values[i + 1]);
  }
}

// A new null child behind the last. The second of a record's pair enters the key into the index of large
// records.
VisJSONValue& VisJSONValue::Append() {
  if (!_bits) _bits = reinterpret_cast<uint64_t>(Children::Make(_type == recordKind ? 8 : 4));
  Children* children = GetChildren();
  VisJSONValue& added = children->Append();
  // An even size means that a pair is complete. The map is first built at size 34, the 17th
  // member, from every key so far; later calls add just the newest. Its keys are views into the
  // stored texts, so a key must be written before its value is appended and must never move or
  // change afterwards.
  if (_type == recordKind && children->size % 2 == 0 && children->size > Children::manyValues) {
    if (!children->growth) children->growth = new Children::Growth;
    auto& places = children->growth->places;
    for (uint32_t i = places.empty() ? 0 : children->size - 2; i < children->size; i += 2)
      places.emplace(children->At(i).TextView(), i + 1);
  }
  return added;
}

VisJSONValue* VisJSONValue::FindMember(std::string_view key) const {
  if (_type != recordKind || !_bits) return nullptr;
  Children* children = GetChildren();
  // Relies on complete pairs: between the key and the value of the 17th member the size is 33 and
  // there may be no map yet, so no lookup may run there.
  if (children->size > Children::manyValues) {
    const auto& places = children->growth->places;
    const auto found = places.find(key);
    return found == places.end() ? nullptr : &children->At(found->second);
  }
  for (uint32_t i = 0; i < children->size; i += 2)
    if (children->At(i).TextView() == key) return &children->At(i + 1);
  return nullptr;
}

namespace {

// Takes what is written where nothing can be written.
VisJSONValue& Scratch() {
  static thread_local VisJSONValue scratch;
  // Cleared on each call, so a reference from an earlier call on this thread loses what was
  // written to it.
  return scratch = VisJSONValue();
}

}  // namespace

VisJSONValue& VisJSONValue::operator[](std::string_view key) {
  if (IsNULL()) *this = VisJSONValue(recordKind);
  if (VisJSONValue* member = FindMember(key)) return *member;
  // Size counts members, and each takes two children, hence half of the limit.
  if (_type != recordKind || Size() >= Children::maxSize / 2) return Scratch();
  Append().SetText(key);
  return Append();
}

const VisJSONValue& VisJSONValue::operator[](std::string_view key) const {
  const VisJSONValue* member = FindMember(key);
  return member ? *member : theNULL;
}

// A negative index arrives here as a huge unsigned number, lies beyond the size and ends in the
// scratch value.
VisJSONValue& VisJSONValue::Element(uint64_t index) {
  if (IsNULL() && index == 0) *this = VisJSONValue(listKind);
  if (_type != listKind || index > Size() || index >= Children::maxSize) return Scratch();
  return index == Size() ? Append() : GetChildren()->At(static_cast<uint32_t>(index));
}

const VisJSONValue& VisJSONValue::Element(uint64_t index) const {
  return _type == listKind && index < Size() ? GetChildren()->At(static_cast<uint32_t>(index)) : theNULL;
}

bool VisJSONValue::IsEmpty() const {
  return IsNULL() || (_type >= listKind && Size() == 0);
}

bool VisJSONValue::IsInt() const {
  // The cast keeps the low 32 bits, so the two sides differ if the number does not fit: 4294967297
  // becomes 1.
  return IsLongLong() && AsLongLong() == static_cast<int32_t>(_bits);
}

int VisJSONValue::AsInt() const {
  return static_cast<int>(
      std::clamp<int64_t>(AsLongLong(), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

// Integers above the signed range give the largest value, and texts give 0 here, unlike in
// AsDouble.
int64_t VisJSONValue::AsLongLong() const {
  constexpr int64_t largest = std::numeric_limits<int64_t>::max();
  if (_type == intValue) return _form ? largest : static_cast<int64_t>(_bits);
  if (_type == flagKind) return static_cast<int64_t>(_bits);
  if (_type != floatingKind) return 0;
  const double value = AsDouble();
  // The largest int64_t has no exact double; 2^63 is the first value too big to cast, while -2^63
  // still fits. NaN fails both comparisons and is caught below.
  if (value >= 0x1p63) return largest;
  if (value < -0x1p63) return std::numeric_limits<int64_t>::min();
  return std::isnan(value) ? 0 : static_cast<int64_t>(value);
}

namespace {

template <class T>
T LeadingNumber(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  const size_t sign = text.starts_with('-') ? 1 : 0;
  T value = 0;
  // Keeps out "inf" and "nan", which from_chars would accept. " -2.5mm" gives -2.5; a number out
  // of range leaves 0.
  if (text.size() > sign && (text[sign] == '.' || (text[sign] >= '0' && text[sign] <= '9')))
    std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

}  // namespace

float VisJSONValue::AsFloat() const {
  switch (_type) {
    case floatingKind:
      return _single;
    case intValue:
      // With `_form` set the bits are unsigned; read as signed, 18446744073709551615 would be -1.
      return _form ? static_cast<float>(_bits) : static_cast<float>(static_cast<int64_t>(_bits));
    case textKind:
      return LeadingNumber<float>(TextView());
    default:
      return 0;
  }
}

double VisJSONValue::AsDouble() const {
  switch (_type) {
    case floatingKind:
      return std::bit_cast<double>(_bits);
    case intValue:
      return _form ? static_cast<double>(_bits) : static_cast<double>(static_cast<int64_t>(_bits));
    case textKind:
      return LeadingNumber<double>(TextView());
    default:
      return 0;
  }
}

bool VisJSONValue::AsBool() const {
  // Floating numbers are compared as they are, since truncation would make 0.5 false.
  return _type == floatingKind ? AsDouble() != 0 : AsLongLong() != 0;
}

std::string VisJSONValue::AsString() const {
  return std::string(TextView());
}

unsigned VisJSONValue::Size() const {
  if (_type < listKind || !_bits) return 0;
  return _type == recordKind ? GetChildren()->size / 2 : GetChildren()->size;
}

std::vector<std::string> VisJSONValue::GetMemberNames() const {
  std::vector<std::string> names;
  if (_type != recordKind) return names;
  names.reserve(Size());
  for (unsigned i = 0; i < Size(); ++i) names.emplace_back(KeyAt(i));
  return names;
}

// Unchecked: `member` must be below Size(), and the same holds for `index` in ChildAt.
std::string_view VisJSONValue::KeyAt(unsigned member) const {
  return GetChildren()->At(2 * member).TextView();
}

const VisJSONValue& VisJSONValue::ChildAt(unsigned index) const {
  // Member 3 of a record has its key at child 6 and its value at child 7.
  return GetChildren()->At(_type == recordKind ? 2 * index + 1 : index);
}
