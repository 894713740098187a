/*
 * Writes a tree of VisJSONValue as JSON text, compact or indented. Both writers run the same
 * printer, which walks the tree depth first and appends to a string that the caller owns; only the
 * blanks and line breaks differ.
 */
#include <charconv>
#include <cmath>

#include "Engine/VisJSON.h"

class VisJSONPrinter {
 public:
  VisJSONPrinter(bool indented, unsigned level, std::string& out)
      : _indented(indented), _level(level), _out(out) {}

  void Value(const VisJSONValue& value) {
    switch (value.GetValueType()) {
      case VisJSONValue::noneKind:
        _out += "null";
        break;
      case VisJSONValue::intValue:
        // Integers beyond the range of long long are printed from their bits, since the signed way
        // would show them as negative.
        value.IsLongLong() ? Integer(value.AsLongLong()) : Integer(value._bits);
        break;
      case VisJSONValue::floatingKind:
        // A float is printed as a float, because its shortest text is shorter than that of the
        // same number as a double: 0.1 instead of 0.10000000149011612.
        value._form ? Floating(value.AsFloat()) : Floating(value.AsDouble());
        break;
      case VisJSONValue::flagKind:
        _out += value.AsBool() ? "true" : "false";
        break;
      case VisJSONValue::textKind:
        Text(value.TextView());
        break;
      case VisJSONValue::listKind:
      case VisJSONValue::recordKind:
        Container(value);
        break;
    }
  }

 private:
  void Container(const VisJSONValue& value) {
    const bool record = value.IsObject();
    _out += record ? '{' : '[';
    ++_level;
    const unsigned size = value.Size();
    for (unsigned i = 0; i < size; ++i) {
      if (i > 0) _out += ',';
      NewLine();
      if (record) {
        Text(value.KeyAt(i));
        _out += _indented ? ": " : ":";
      }
      Value(value.ChildAt(i));
    }
    --_level;
    // The level is back at that of the opening bracket, so the closing one lines up with its line.
    // An empty container stays on one line, as {} or [].
    if (size > 0) NewLine();
    _out += record ? '}' : ']';
  }

  void NewLine() {
    if (_indented) _out.append(1, '\n').append(2 * _level, ' ');
  }

  template <class T>
  void Integer(T value) {
    // Enough for the longest 64-bit integer, which takes 20 characters with its sign, so to_chars
    // does not run out of room.
    char digits[24];
    _out.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
  }

  // The shortest text that reads back as the same number, always recognisable as no integer.
  template <class T>
  void Floating(T value) {
    // JSON has no infinity and no NaN, so these read back as null and not as numbers.
    if (!std::isfinite(value)) {
      _out += "null";
      return;
    }
    char digits[40];
    const std::string_view text(digits, std::to_chars(digits, std::end(digits), value).ptr);
    _out += text;
    // 1 becomes 1.0, which the parser reads as floating; 1e+22 already shows what it is.
    if (text.find_first_of(".e") == text.npos) _out += ".0";
  }

  void Text(std::string_view text) {
    constexpr std::string_view plain = "\"\\\b\f\n\r\t";
    constexpr std::string_view names = "\"\\bfnrt";
    constexpr std::string_view hex = "0123456789abcdef";
    _out += '"';
    // Everything before this place is already in the output. Plain characters are only passed over
    // and then copied as one run: for a"b, the quote at 1 brings out a and the escape, and the end
    // brings out b.
    size_t written = 0;
    for (size_t i = 0; i < text.size(); ++i) {
      // Unsigned, so that the bytes of UTF-8 characters from 0x80 up do not look like control
      // characters; they are copied unchanged.
      const auto c = static_cast<unsigned char>(text[i]);
      if (c >= 0x20 && c != '"' && c != '\\') continue;
      _out += text.substr(written, i - written);
      written = i + 1;
      const size_t place = plain.find(text[i]);
      if (place == plain.npos) {
        _out += "\\u00";
        _out += hex[c >> 4];
        _out += hex[c & 15];
      } else {
        _out += '\\';
        _out += names[place];
      }
    }
    _out += text.substr(written);
    _out += '"';
  }

  const bool _indented;
  unsigned _level;
  std::string& _out;
};

std::string VisCompactJSONWriter::Write(const VisJSONValue& value) {
  std::string text;
  VisJSONPrinter(false, 0, text).Value(value);
  return text;
}

std::string VisFancyJSONWriter::Write(const VisJSONValue& value) {
  std::string text;
  Append(value, 0, text);
  return text;
}

// Adds to what the text already holds. The level indents the lines after the first, which
// continues where the text ends.
void VisFancyJSONWriter::Append(const VisJSONValue& value, unsigned level, std::string& text) {
  VisJSONPrinter(true, level, text).Value(value);
}
