/*
 * Turns JSON text into a tree of VisJSONValue by recursive descent: Value looks at one character
 * and hands over to the step for that kind, and the steps share the cursor _next. Children gather
 * on one stack until their container closes. Lists that the caller names, when they stand in the
 * outermost record, are not built but cut into the texts of their elements, which ParseElement
 * reads later one at a time. Records in such a list are only skipped, so their errors show up
 * there and not in Parse.
 */
#include <algorithm>
#include <array>
#include <charconv>
#include <locale.h>
#include <new>
#include <stdlib.h>
#include <utility>

#include "Engine/VisJSON.h"

namespace {

// Exact as doubles, so that one multiplication or division by them rounds correctly.
constexpr double powersOfTen[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                  1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

// True for what ends a run of plain text: the quote, the backslash and control characters.
constexpr auto endsRun = [] {
  // Character 0 counts as a control character, so a run also stops at the terminator.
  std::array<bool, 256> table{};
  for (int c = 0; c < 0x20; ++c) table[c] = true;
  table['"'] = table['\\'] = true;
  return table;
}();

// True for what tells where a record ends, and for the terminator.
constexpr auto isOuter = [] {
  std::array<bool, 256> table{};
  table['{'] = table['}'] = table['"'] = table[0] = true;
  return table;
}();

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

// The first byte tells the length, and the others carry six bits each: 0x1F600 becomes F0 9F 98
// 80.
void AppendUTF8(uint32_t code, std::string& text) {
  const auto byte = [&](uint32_t value) { text += static_cast<char>(value); };
  if (code < 0x80) return byte(code);
  if (code < 0x800) {
    byte(0xC0 | code >> 6);
  } else {
    if (code < 0x10000) {
      byte(0xE0 | code >> 12);
    } else {
      byte(0xF0 | code >> 18);
      byte(0x80 | (code >> 12 & 0x3F));
    }
    byte(0x80 | (code >> 6 & 0x3F));
  }
  byte(0x80 | (code & 0x3F));
}

}  // namespace

// Walks a zero-terminated text: the terminator is no valid character of JSON, so no step needs to ask for the
// end.
class VisJSONParser {
 public:
  using LongLists = std::span<VisJSONReader::LongList>;

  // Keeps pointers into the text, which therefore has to outlive the parser.
  explicit VisJSONParser(const std::string& text, LongLists lists = {})
      : _next(text.c_str()), _end(_next + text.size()), _lists(lists) {}
  // An element of a long list.
  explicit VisJSONParser(std::string_view element)
      : _next(element.data()), _end(_next + element.size()), _depth(2) {}

  bool Document(VisJSONValue& out) {
    if (std::string_view(_next, _end).starts_with("\xEF\xBB\xBF")) _next += 3;
    SkipBlanks();
    if (!Value(out)) return false;
    SkipBlanks();
    // A zero byte inside the text stops the steps as the terminator would, but leaves _next short
    // of _end, so such a text is refused.
    return _next == _end;
  }

  bool Element(VisJSONValue& out) { return Value(out) && _next == _end; }

 private:
  // Each open container is one more level of recursion, so this bounds the call stack. An element
  // starts at 2, for the record and the list around it, and so meets the same limit as if the list
  // had been built with the rest.
  static constexpr int maxDepth = 512;

  void SkipBlanks() {
    while (*_next == ' ' || *_next == '\n' || *_next == '\r' || *_next == '\t') ++_next;
  }

  bool Take(char c) {
    if (*_next != c) return false;
    ++_next;
    return true;
  }

  bool Word(std::string_view word, VisJSONValue value, VisJSONValue& out) {
    // What follows the word is left to the caller: in "truex" the x is neither a comma, a closing
    // bracket nor the end.
    if (!std::string_view(_next, _end).starts_with(word)) return false;
    _next += word.size();
    out = std::move(value);
    return true;
  }

  bool Value(VisJSONValue& out) {
    switch (*_next) {
      case '{':
        return Container(VisJSONValue::recordKind, '}', out);
      case '[':
        return Container(VisJSONValue::listKind, ']', out);
      case '"':
        return Text(out);
      case 't':
        return Word("true", true, out);
      case 'f':
        return Word("false", false, out);
      case 'n':
        return Word("null", {}, out);
      default:
        return Number(out);
    }
  }

  // Collects the children on the common stack, so that they get one block of the right size.
  bool Container(VisJSONValue::ValueType type, char close, VisJSONValue& out) {
    if (++_depth > maxDepth) return false;
    // Nested containers use the same stack above this mark and cut it back to their own, so what
    // lies above the mark at the end is exactly this container's content.
    const size_t first = _stack.size();
    ++_next;
    SkipBlanks();
    if (!Take(close)) {
      do {
        SkipBlanks();
        if (type == VisJSONValue::recordKind && !Key()) return false;
        // Stays null for a long list, so that its key still has a value beside it in the record.
        VisJSONValue child;
        auto* const list = type == VisJSONValue::recordKind && _depth == 1 ? FindLongList() : nullptr;
        if (list ? !Elements(*list) : !Value(child)) return false;
        _stack.push_back(std::move(child));
        SkipBlanks();
      } while (Take(','));
      if (!Take(close)) return false;
    }
    out.Adopt(type, _stack.data() + first, _stack.size() - first);
    // Shrinking keeps the vector's capacity for the containers that follow.
    _stack.resize(first);
    --_depth;
    return true;
  }

  // That of the key on top of the stack, if its value is a list, or not the first one.
  VisJSONReader::LongList* FindLongList() const {
    // Key has just pushed the key, so it is on top. A list already found is returned whatever its
    // value is now, which makes Elements refuse the repeated key.
    const auto found = std::ranges::find(_lists, _stack.back().TextView(), &VisJSONReader::LongList::name);
    return found != _lists.end() && (*_next == '[' || found->isFound) ? &*found : nullptr;
  }

  // False also for a second one, which would take the place of elements that nobody has checked.
  bool Elements(VisJSONReader::LongList& list) {
    if (std::exchange(list.isFound, true)) return false;
    ++_next;
    SkipBlanks();
    if (Take(']')) return true;
    do {
      SkipBlanks();
      const char* const start = _next;
      if (VisJSONValue other; *_next == '{' ? !SkipRecord() : !Value(other)) return false;
      // The piece runs from the element's first character to just behind its last, without blanks
      // or comma, as Element expects.
      list.elements.emplace_back(start, _next);
      SkipBlanks();
    } while (Take(','));
    return Take(']');
  }

  // Only a valid one is sure to end there.
  bool SkipRecord() {
    // Counts braces only, and steps over texts, whose braces mean nothing. In {"a":{"b":1}} the
    // depth goes 1, 2, 1, 0, and the last brace ends the record.
    for (int depth = 0;; ++_next) {
      while (!isOuter[static_cast<unsigned char>(*_next)]) ++_next;
      if (*_next == '{') {
        ++depth;
      } else if (*_next == '}') {
        if (--depth > 0) continue;
        ++_next;
        return true;
      } else if (!Take('"') || !SkipText()) {
        return false;
      }
    }
  }

  // To the closing quote.
  bool SkipText() {
    // The character behind a backslash is stepped over unseen, so that an escaped quote does not
    // end the text. The terminator is not stepped over.
    for (PlainRun(); Take('\\'); PlainRun())
      if (*_next) ++_next;
    return *_next == '"';
  }

  bool Key() {
    VisJSONValue key;
    if (*_next != '"' || !Text(key)) return false;
    // Key and value lie side by side on the stack, so a record hands over twice as many values as
    // it has members.
    _stack.push_back(std::move(key));
    SkipBlanks();
    if (!Take(':')) return false;
    SkipBlanks();
    return true;
  }

  std::string_view PlainRun() {
    const char* start = _next;
    while (!endsRun[static_cast<unsigned char>(*_next)]) ++_next;
    return {start, _next};
  }

  bool Text(VisJSONValue& out) {
    ++_next;
    const std::string_view run = PlainRun();
    if (Take('"')) {
      out.SetText(run);
      return true;
    }
    // The text has an escape, so it is put together here from runs and decoded characters. The
    // buffer is shared: the next such text overwrites it.
    _text = run;
    while (!Take('"')) {
      if (!Take('\\') || !Escape()) return false;
      _text += PlainRun();
    }
    out.SetText(_text);
    return true;
  }

  bool Escape() {
    constexpr std::string_view names = "\"\\/bfnrt";
    constexpr std::string_view meanings = "\"\\/\b\f\n\r\t";
    if (Take('u')) return UnicodeEscape();
    // Both strings keep the same order: n is at place 5 in the one, and the line feed at place 5
    // in the other.
    const size_t place = names.find(*_next);
    if (place == names.npos) return false;
    _text += meanings[place];
    ++_next;
    return true;
  }

  bool UnicodeEscape() {
    uint32_t code = 0, low = 0;
    if (!FourHexDigits(code)) return false;
    // The second half of a surrogate pair means nothing without the first.
    if (code >= 0xDC00 && code < 0xE000) return false;
    if (code >= 0xD800 && code < 0xDC00) {
      if (!Take('\\') || !Take('u') || !FourHexDigits(low) || low < 0xDC00 || low >= 0xE000) return false;
      // Each half brings ten bits: D83D and DE00 give 0x10000 + 0xF400 + 0x200 = 0x1F600.
      code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
    }
    AppendUTF8(code, _text);
    return true;
  }

  bool FourHexDigits(uint32_t& code) {
    if (_end - _next < 4) return false;
    const auto result = std::from_chars(_next, _next + 4, code, 16);
    // from_chars stops at the first character that is no hex digit, so anything short of four
    // digits is refused here.
    if (result.ptr != _next + 4) return false;
    _next += 4;
    return true;
  }

  bool Number(VisJSONValue& out) {
    const char* start = _next;
    const bool negative = Take('-');
    uint64_t digits = 0;  // of the number without its point
    const char* first = _next;
    const auto takeDigits = [&] {
      const char* from = _next;
      // May wrap around for long numbers. The sum is used only after a check that there are at
      // most 18 or 19 digits, which always fit.
      for (; IsDigit(*_next); ++_next) digits = digits * 10 + static_cast<uint64_t>(*_next - '0');
      return _next - from;
    };
    const auto whole = takeDigits();
    // Refuses a missing whole part, as in "-" or ".5", and a leading zero, as in "01".
    if (whole == 0 || (whole > 1 && *first == '0')) return false;
    if (*_next != '.' && *_next != 'e' && *_next != 'E') return Integer(start, negative, digits, whole, out);

    ptrdiff_t places = 0;
    if (Take('.') && (places = takeDigits()) == 0) return false;
    int exponent = 0;
    if (Take('e') || Take('E')) {
      const bool down = *_next == '-';
      if (down || *_next == '+') ++_next;
      if (!IsDigit(*_next)) return false;
      // Further digits are still consumed, but the value stops growing below 100000, so it cannot
      // overflow. It is then far outside what the short way below accepts.
      for (; IsDigit(*_next); ++_next)
        if (exponent < 10000) exponent = exponent * 10 + (*_next - '0');
      if (down) exponent = -exponent;
    }

    const ptrdiff_t power = exponent - places;
    double value;
    // The short way: digits and power of ten are both exact doubles, so the single operation
    // rounds once. 12.5 is 125 with power -1, hence 125 / 10; 1.5e3 is 15 with power 2, hence 15 *
    // 100.
    if (whole + places <= 19 && digits <= 1ull << 53 && power >= -22 && power <= 22) {
      value = static_cast<double>(digits);
      value = power < 0 ? value / powersOfTen[-power] : value * powersOfTen[power];
      if (negative) value = -value;
    } else {
      value = Parsed<double>(start);
    }
    Floating(start, value, out);
    return true;
  }

  bool Integer(const char* start, bool negative, uint64_t digits, ptrdiff_t count, VisJSONValue& out) {
    // Up to 18 digits stay below 10^18 and fit with either sign, so the sum made by Number serves
    // as it is.
    if (count <= 18) {
      const auto value = static_cast<int64_t>(digits);
      out = negative ? -value : value;
      return true;
    }
    int64_t value;
    uint64_t large;
    // From 19 digits on, the narrowest fit wins: 9223372036854775808 is one too large for int64_t
    // and becomes unsigned, while 18446744073709551616 fits neither and becomes a double.
    if (std::from_chars(start, _next, value).ec == std::errc()) {
      out = value;
    } else if (!negative && std::from_chars(start, _next, large).ec == std::errc()) {
      out = large;
    } else {
      Floating(start, Parsed<double>(start), out);
    }
    return true;
  }

  // Rounding the double again gives the nearest float too, unless it lies half-way between two floats or
  // below their normal range: then the text decides.
  void Floating(const char* start, double value, VisJSONValue& out) {
    out = value;
    // A double has 29 more bits of fraction than a float, and half-way means that only the highest
    // of them is set. A text just above 1 + 2^-24 can round to that very double, which would then
    // round to 1, although 1 + 2^-23 is the nearer float.
    const bool halfWay = (out._bits & 0x1FFFFFFF) == 0x10000000;
    if (halfWay || (value != 0 && value < 0x1p-126 && value > -0x1p-126)) out._single = Parsed<float>(start);
  }

  template <class T>
  T Parsed(const char* start) const {
    T value = 0;
    if (std::from_chars(start, _next, value).ec == std::errc()) return value;
    // Too large or too small: infinity or zero, which from_chars does not tell apart.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    // strtod_l needs a terminator right behind the number, hence the copy. The fixed locale keeps
    // the point as decimal sign whatever the program has set.
    const std::string token(start, _next);
    return static_cast<T>(strtod_l(token.c_str(), nullptr, plain));
  }

  const char* _next;
  const char* _end;
  const LongLists _lists;
  int _depth = 0;
  std::string _text;
  std::vector<VisJSONValue> _stack;
};

namespace {

// Parses into a value of its own and replaces out only at the end: by the result, or by an empty
// value after an error or when memory runs out. Other exceptions pass through.
bool Read(VisJSONValue& out, auto&& parse) {
  VisJSONValue read;
  bool valid = false;
  try {
    valid = parse(read);
  } catch (const std::bad_alloc&) {
  }
  out = valid ? std::move(read) : VisJSONValue();
  return valid;
}

}  // namespace

bool VisJSONReader::Parse(const std::string& text, VisJSONValue& out) {
  return Parse(text, out, {});
}

bool VisJSONReader::Parse(const std::string& text, VisJSONValue& out, std::span<LongList> lists) {
  if (Read(out, [&](VisJSONValue& read) { return VisJSONParser(text, lists).Document(read); })) return true;
  // The attempt may have failed just because of the long lists, for example through a name that
  // occurs twice. If one was found, the lists are reset to their bare names and the whole text is
  // parsed the plain way. The call can thus succeed with isFound false and the list inside out.
  if (std::ranges::none_of(lists, &LongList::isFound)) return false;
  for (LongList& list : lists) list = {list.name};
  return Parse(text, out);
}

// Reading a number looks at the character behind it, so a number needs one there that ends it, as
// the comma or bracket does in the full text.
bool VisJSONReader::ParseElement(std::string_view element, VisJSONValue& out) {
  return Read(out, [&](VisJSONValue& read) { return VisJSONParser(element).Element(read); });
}
