#pragma once

#include <compare>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "System/QORExport.h"

class QORUnicodeString;

// Byte string in any 8-bit encoding. Kept apart from QORUnicodeString: operations are overloaded on the two.
// Positions are 0-based and count bytes.
class QOR_EXPORT QORString {
 public:
  QORString() = default;
  QORString(const char* text) : _text(text ? text : "") {}
  explicit QORString(std::string_view text) : _text(text) {}
  // The UTF-8 form.
  explicit QORString(const QORUnicodeString& text);
  QORUnicodeString ConvertToUnicode() const;

  bool IsEmpty() const { return _text.empty(); }
  int GetLength() const { return static_cast<int>(_text.size()); }
  // Terminated, valid while the string is unchanged.
  const char* CastToCharPtr() const { return _text.c_str(); }
  // Byte outside the text: 0.
  char operator[](int index) const { return index >= 0 && index < GetLength() ? _text[index] : '\0'; }

  // First position of `text`, or -1. An empty text is never found.
  int FindPosition(const QORString& text) const;
  // Replaces every occurrence and returns how many there were.
  int ReplaceSubString(const QORString& oldText, const QORString& newText);

  QORString& operator+=(const QORString& other) {
    _text += other._text;
    return *this;
  }
  friend QORString operator+(QORString a, const QORString& b) { return std::move(a += b); }
  friend bool operator==(const QORString& a, const QORString& b) { return a._text == b._text; }
  friend bool operator==(const QORString& a, const char* b) { return a._text == (b ? b : ""); }
  friend std::strong_ordering operator<=>(const QORString& a, const QORString& b) {
    return a._text <=> b._text;
  }

 private:
  std::string _text;
};

template <>
struct std::hash<QORString> {
  size_t operator()(const QORString& text) const noexcept {
    return std::hash<std::string_view>()({text.CastToCharPtr(), static_cast<size_t>(text.GetLength())});
  }
};
