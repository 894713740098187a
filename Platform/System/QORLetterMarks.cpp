#include "System/QORLetterMarks.h"

#include <glib.h>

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
