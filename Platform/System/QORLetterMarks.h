#pragma once

#include "System/QORExport.h"
#include "System/QORUnicodeString.h"

// Accents and points that stand as characters of their own behind their letter.

QOR_EXPORT bool QORIsLetterMark(char16_t code);
// Marks of one class lie on the same side of the letter; a text has the classes in rising order.
QOR_EXPORT int QORGetMarkClass(char16_t mark);
// The one character that a letter and a mark are, or 0.
QOR_EXPORT char16_t QORComposeLetter(char16_t letter, char16_t mark);
// A text in which letters with marks are one character where there is such a one: for fonts that place no
// marks.
QOR_EXPORT QORUnicodeString QORComposeLetters(const QORUnicodeString& text);
