#include "System/QORString.h"

#include "System/QORUnicodeString.h"

QORString::QORString(const QORUnicodeString& text) : _text(text.CastToCharPtr(), text.GetLengthInByte()) {}

QORUnicodeString QORString::ConvertToUnicode() const {
  return QORUnicodeString(std::string_view(_text));
}

int QORString::FindPosition(const QORString& text) const {
  if (text.IsEmpty()) return -1;
  const size_t found = _text.find(text._text);
  return found == std::string::npos ? -1 : static_cast<int>(found);
}

int QORString::ReplaceSubString(const QORString& oldText, const QORString& newText) {
  if (oldText.IsEmpty()) return 0;
  std::string text;
  int count = 0;
  size_t begin = 0;
  for (size_t at; (at = _text.find(oldText._text, begin)) != std::string::npos; ++count) {
    text.append(_text, begin, at - begin).append(newText._text);
    begin = at + oldText._text.size();
  }
  if (count) _text = text.append(_text, begin);
  return count;
}
