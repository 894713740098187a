/*
 * Merges letters with the non-spacing marks behind them into single UTF-16 units, by GLib's
 * Unicode tables. QORJoinMarks works in place and leaves placeholders, so that positions in the
 * text stay valid; QORComposeLetters erases them afterwards.
 */
#include "System/QORLetterMarks.h"

#include <algorithm>
#include <glib.h>

bool QORIsLetterMark(char16_t code) {
  constexpr char16_t first = 0x300;
  return code >= first && g_unichar_type(code) == G_UNICODE_NON_SPACING_MARK;
}

int QORGetMarkClass(char16_t mark) {
  return g_unichar_combining_class(mark);
}

void QORJoinMarks(std::u16string& text,
                  const std::function<bool(char16_t letter, char16_t whole)>& isWanted) {
  size_t letter = 0;
  int lastClass = 0;  // of the marks that stay: those on one side keep their order
  for (size_t i = 1; i < text.size(); ++i) {
    if (!QORIsLetterMark(text[i])) {
      letter = i;
      lastClass = 0;
      continue;
    }
    const int markClass = QORGetMarkClass(text[i]);
    gunichar whole;
    // A mark must have a higher class than the last one that stayed. After a kept mark of class
    // 220, one of 230 may still join the letter, but a second 230 behind a kept 230 may not, and
    // class 0 never does. The limit on whole makes it fit one unit.
    if (markClass > lastClass && g_unichar_compose(text[letter], text[i], &whole) && whole < QORJoinedMark &&
        isWanted(text[letter], static_cast<char16_t>(whole))) {
      text[letter] = static_cast<char16_t>(whole);
      text[i] = QORJoinedMark;
    } else {
      lastClass = markClass;
    }
  }
}

QORUnicodeString QORComposeLetters(const QORUnicodeString& text) {
  const char16_t* const units = text.ConvertToUCChar();
  const char16_t* const end = units + text.GetLengthInChar();
  if (std::none_of(units, end, QORIsLetterMark)) return text;
  std::u16string joined(units, end);
  QORJoinMarks(joined, [](char16_t, char16_t) { return true; });
  std::erase(joined, QORJoinedMark);
  QORUnicodeString composed;
  composed.BuildFromUCChar(joined.data(), static_cast<int>(joined.size()));
  return composed;
}
