#include "System/QORLetterMarks.h"

#include <algorithm>
#include <glib.h>
#include <string>

bool QORIsLetterMark(char16_t code) {
  constexpr char16_t first = 0x300;
  return code >= first && g_unichar_type(code) == G_UNICODE_NON_SPACING_MARK;
}

int QORGetMarkClass(char16_t mark) {
  return g_unichar_combining_class(mark);
}

char16_t QORComposeLetter(char16_t letter, char16_t mark) {
  gunichar whole;
  return g_unichar_compose(letter, mark, &whole) && whole <= 0xFFFF ? static_cast<char16_t>(whole) : u'\0';
}

QORUnicodeString QORComposeLetters(const QORUnicodeString& text) {
  const char16_t* const units = text.ConvertToUCChar();
  if (std::none_of(units, units + text.GetLengthInChar(), QORIsLetterMark)) return text;
  std::u16string result;
  size_t letter = 0;
  int lastClass = 0;  // of the marks that stayed behind the letter
  for (int i = 0; i < text.GetLengthInChar(); ++i) {
    const bool isMark = !result.empty() && QORIsLetterMark(units[i]);
    const int markClass = isMark ? QORGetMarkClass(units[i]) : 0;
    const char16_t whole = markClass > lastClass ? QORComposeLetter(result[letter], units[i]) : u'\0';
    if (whole) {
      result[letter] = whole;
      continue;
    }
    if (!isMark) letter = result.size();
    lastClass = markClass;
    result += units[i];
  }
  QORUnicodeString composed;
  composed.BuildFromUCChar(result.data(), static_cast<int>(result.size()));
  return composed;
}
