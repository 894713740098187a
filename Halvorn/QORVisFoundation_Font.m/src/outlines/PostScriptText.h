#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <string_view>
#include <vector>

// Words, lines and numbers of PostScript fonts and their metrics. "." is the decimal point in every locale.

inline constexpr std::string_view PostScriptBlanks = {" \t\r\n\f\0", 6};

// Takes the next word off a text; empty at its end.
inline std::string_view TakeWord(std::string_view& rest, std::string_view separators = PostScriptBlanks) {
  rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
  const std::string_view word = rest.substr(0, rest.find_first_of(separators));
  rest.remove_prefix(word.size());
  return word;
}

// Takes the next line that is not empty; false at the end of the text.
inline bool TakeLine(std::string_view& rest, std::string_view& line) {
  const auto isBreak = [](char c) { return c == '\n' || c == '\r'; };
  const auto begin = std::find_if_not(rest.begin(), rest.end(), isBreak);
  const auto end = std::find_if(begin, rest.end(), isBreak);
  line = {begin, end};
  rest = {end, rest.end()};
  return !line.empty();
}

// What stands between the first `open` and the next `close`; false without an opening sign.
inline bool FindBetween(std::string_view text, char open, char close, std::string_view& found) {
  const size_t begin = text.find(open);
  if (begin == text.npos) return false;
  found = text.substr(begin + 1);
  found = found.substr(0, found.find(close));
  return true;
}

// The number that a text starts with, 0 without one.
inline int ToInteger(std::string_view text) {
  int value = 0;
  text.remove_prefix(std::min(text.find_first_not_of(" \t+"), text.size()));
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}
inline double ToNumber(std::string_view text) {
  double value = 0;
  text.remove_prefix(std::min(text.find_first_not_of(" \t+"), text.size()));
  std::from_chars(text.data(), text.data() + text.size(), value);
  return std::isfinite(value) ? value : 0;
}

// The numbers in brackets or braces; false without an opening sign.
inline bool FindNumbers(std::string_view text, std::vector<double>& numbers) {
  std::string_view list;
  if (!FindBetween(text, '[', ']', list) && !FindBetween(text, '{', '}', list)) return false;
  for (auto word = TakeWord(list); !word.empty(); word = TakeWord(list)) numbers.push_back(ToNumber(word));
  return true;
}

// A number in font units, which have 16 bits.
inline int16_t ToFontUnits(double value) {
  return static_cast<int16_t>(std::clamp(value, double{INT16_MIN}, double{INT16_MAX}));
}

// The rest of the first line that starts with a key; false without one.
inline bool FindValue(std::string_view text, std::string_view key, std::string_view& value) {
  while (TakeLine(text, value)) {
    value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
    if (!value.starts_with(key)) continue;
    value.remove_prefix(key.size());
    return true;
  }
  return false;
}
